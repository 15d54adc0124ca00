/*
 * Converts between the XML of 1C and records, and asks the register for what the records report.
 * Input passes XMLToInputParameters and PaperFor; output is gathered by readState or
 * ReadDocumentOutputParameters and written through the field tables by parametersIn. Answers lie
 * in the driver's shared properties, so they are read before the next question replaces them.
 * Questions settles whether a failed question ends the call or leaves its fields as they were. For
 * cloud documents the state is made from the clock and the document from the service's answer.
 */
#include "onec/documents/Documents3.h"

#include <stdexcept>

#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"
#include "onec/device/FiscalDocument.h"
#include "onec/documents/Xml1C.h"
#include "onec/documents/XmlFields.h"
#include "onec/shifts/Shifts17.h"
#include "platform/Date.h"
#include "platform/Machine.h"

namespace talvex::standard3 {

namespace {

using Input = TInputParametersRec;
// The attribute CashierINN fills CashierVATIN; the name in the XML and that of the field differ.
constexpr XmlField<Input> inputParameters[] = {
    {"CashierName", &Input::CashierName, Presence::Required},
    {"CashierINN", &Input::CashierVATIN},
    {"SaleAddress", &Input::SaleAddress},
    {"SaleLocation", &Input::SaleLocation},
    {"PrintRequired", &Input::PrintRequired},
};

using Output = TOutputParametersRec;
// DATE is only another name for double, so the type of a member cannot tell a time from a number;
// TimeField marks it.
constexpr XmlField<Output> outputParameters[] = {
    {"ShiftNumber", &Output::ShiftNumber},
    {"CheckNumber", &Output::CheckNumber},
    {"ShiftClosingCheckNumber", &Output::ShiftClosingCheckNumber},
    {"DateTime", TimeField{&Output::DateTime}},
    {"ShiftState", &Output::ShiftState},
    {"CashBalance", &Output::CashBalance},
    {"BacklogDocumentsCounter", &Output::BacklogDocumentsCounter},
    {"BacklogDocumentFirstNumber", &Output::BacklogDocumentFirstNumber},
    {"BacklogDocumentFirstDateTime", TimeField{&Output::BacklogDocumentFirstDateTime}},
    {"FNError", &Output::FNError},
    {"FNOverflow", &Output::FNOverflow},
    {"FNFail", &Output::FNFail},
    {"FNValidityDate", TimeField{&Output::FNValidityDate}},
};

using Document = TDocumentOutputParametersRec;
constexpr XmlField<Document> documentOutputParameters[] = {
    {"ShiftNumber", &Document::ShiftNumber},
    {"CheckNumber", &Document::CheckNumber},
    {"ShiftClosingCheckNumber", &Document::ShiftClosingCheckNumber},
    {"AddressSiteInspections", &Document::AddressSiteInspections},
    {"FiscalSign", &Document::FiscalSign},
    {"DateTime", TimeField{&Document::DateTime}},
    {"PrintError", &Document::PrintError},
};

// The table and the record share one template parameter, so a table cannot be used with a record
// of another type.
template <class Record, std::size_t count>
std::string parametersIn(const char* root, const XmlField<Record> (&fields)[count],
                         const Record& record) {
    pugi::xml_document document;
    SaveFields(document.append_child(root).append_child("Parameters"), fields, record);
    return XmlText1C(document);
}

// A DATE has days before the point and the time of day behind it, so the sum is the moment: 45000
// and 0.5 give noon of day 45000. Both properties must come from the same answer.
DATE timeOf(const TMainObject& driver) {
    return driver.get(&ITalvex49::Get_Date) + driver.get(&ITalvex49::Get_Time);
}

// Questions to a register, which either fail or are left open; then nothing more is asked of a
// register that has gone away.
class Questions {
  public:
    // With mayFail a failure goes to the device's Check; without it, ask returns false and the
    // caller skips the fields concerned.
    Questions(TDevice1C& device, bool mayFail) : device_(device), mayFail_(mayFail) {}

    // A pointer to an inherited method has the type of the interface that declares it, so the
    // interface is deduced.
    template <class Interface>
    bool ask(HRESULT (Interface::*question)(LONG*)) {
        return ask([&] { return device_.Driver().run(question); });
    }
    bool ask(FunctionRef<int()> question) {
        if (mayFail_) {
            device_.Check(question());
            return true;
        }
        if (isGone_) return false;
        const bool answered = LearnAfterwards(device_, question);
        // A negative code is taken to mean that the register is gone, and later questions return
        // false without being put. After any other failure the next question is still asked.
        isGone_ = !answered && device_.Driver().get(&ITalvex49::Get_ResultCode) < 0;
        return answered;
    }

  private:
    TDevice1C& device_;
    bool mayFail_, isGone_ = false;
};

// The order matters: the status comes first, because it brings the mode and the software version
// by which IsASPDModel decides which later questions are put. shiftState is what stays when the
// status gets no answer.
TOutputParametersRec readState(TDevice1C& device, bool mayFail, int shiftState) {
    constexpr int cashInDrawer = 241;
    const TMainObject& driver = device.Driver();
    Questions questions(device, mayFail);
    TOutputParametersRec state;
    state.ShiftState = shiftState;
    device.SetAdminPassword();
    bool isASPD = false;
    if (questions.ask(&ITalvex49::GetECRStatus)) {
        state.ShiftState = standard17::StateOfShift(driver.get(&ITalvex49::Get_ECRMode));
        isASPD = IsASPDModel(device);
        if (isASPD) state.DateTime = timeOf(driver);
    }
    if (questions.ask(&ITalvex49::FNGetCurrentSessionParams)) {
        state.ShiftNumber = driver.get(&ITalvex49::Get_SessionNumber);
        state.ShiftClosingCheckNumber = driver.get(&ITalvex49::Get_ReceiptNumber);
    }
    if (questions.ask(&ITalvex49::FNGetStatus)) {
        state.CheckNumber = driver.get(&ITalvex49::Get_DocumentNumber);
        const bool canFind = state.CheckNumber != 0 && !isASPD;  // a new storage has none
        // The search uses the DocumentNumber that FNGetStatus has just left in the driver, so
        // nothing may set that property in between. An ASPD model already has its time from the
        // status.
        if (canFind && questions.ask(&ITalvex49::FNFindDocument)) state.DateTime = timeOf(driver);
    }
    // Such a model is not asked about the exchange: the counter and the first number keep their
    // initial values, and the date repeats that of the state.
    if (isASPD) {
        state.BacklogDocumentFirstDateTime = state.DateTime;
    } else if (questions.ask(&ITalvex49::FNGetInfoExchangeStatus)) {
        state.BacklogDocumentsCounter = driver.get(&ITalvex49::Get_MessageCount);
        state.BacklogDocumentFirstNumber = driver.get(&ITalvex49::Get_DocumentNumber);
        state.BacklogDocumentFirstDateTime = timeOf(driver);
    }
    if (questions.ask(&ITalvex49::FNGetExpirationTime))
        state.FNValidityDate = driver.get(&ITalvex49::Get_Date);
    // GetCashReg reads the register whose number is set here, so this goes first.
    driver.set(&ITalvex49::Set_RegisterNumber, cashInDrawer);
    if (questions.ask(&ITalvex49::GetCashReg))
        state.CashBalance = driver.get(&ITalvex49::Get_ContentsOfCashRegister);
    return state;
}

// What is no number is logged and becomes 0, so that one bad field does not lose the rest of the
// answer.
std::int32_t numberIn(const std::string& text, const TLogger& logger) {
    const auto number = textToInteger(text);
    if (!number) logger.Error("The cloud service's answer has no number: {}", text);
    return static_cast<std::int32_t>(number.value_or(0));
}

}  // namespace

TInputParametersRec XMLToInputParameters(std::string_view xml) {
    const pugi::xml_document document = ParseXml(xml);
    const pugi::xml_node parameters = document.child("InputParameters").child("Parameters");
    // A child of a null node is null again, so this one check covers a wrong root as well as
    // missing parameters.
    if (!parameters) throw std::runtime_error("Wrong XML input parameters Table");
    TInputParametersRec input;
    LoadFields(parameters, inputParameters, input);
    // The value alone does not tell whether the attribute was sent, so its presence is kept apart.
    input.PrintRequiredPresented = HasAttribute(parameters, "PrintRequired");
    return input;
}

// A request in the input goes before the setting; DisablePrintReports counts only when no print
// was required.
Paper PaperFor(const TDevice1C& device, const TInputParametersRec& input) {
    if (input.PrintRequired) return Paper::Wanted;
    return device.Params.DisablePrintReports ? Paper::Spared : Paper::AsSet;
}

std::string OutputParametersToXML(const TOutputParametersRec& state) {
    return parametersIn("OutputParameters", outputParameters, state);
}

std::string DocumentOutputParametersToXML(const TDocumentOutputParametersRec& document) {
    return parametersIn("DocumentOutputParameters", documentOutputParameters, document);
}

TOutputParametersRec ReadOutputParameters(TDevice1C& device) { return readState(device, true, 0); }
// For when an operation is already done: unanswered questions leave gaps, and the caller's shift
// state stands in for the register's.
TOutputParametersRec LearnOutputParameters(TDevice1C& device, int shiftState) {
    return readState(device, false, shiftState);
}

// No register is asked, so the numbers and the shift state are fixed and the times come from the
// local clock.
TOutputParametersRec ReadOutputParametersOD() {
    const talvex::DateTime now = localNow().time;
    TOutputParametersRec state;
    state.ShiftNumber = state.CheckNumber = state.ShiftClosingCheckNumber = 1;
    state.ShiftState = 2;
    state.DateTime = state.BacklogDocumentFirstDateTime = toDate(now).value_or(noTime);
    state.FNValidityDate =
        toDate({.year = now.year + 1, .month = now.month, .day = 1}).value_or(noTime);
    return state;
}

// To be called right after the document was made: its number and fiscal sign are still in the
// driver's properties and are taken before any question can replace them.
TDocumentOutputParametersRec ReadDocumentOutputParameters(TDevice1C& device, bool printed) {
    const TMainObject& driver = device.Driver();
    TDocumentOutputParametersRec document;
    document.CheckNumber = driver.get(&ITalvex49::Get_DocumentNumber);
    document.FiscalSign = driver.get(&ITalvex49::Get_FiscalSignAsString);
    document.PrintError = !printed;

    // The document exists already, so a failed question must not turn it into a failure; its
    // fields are just left out.
    Questions questions(device, false);
    questions.ask([&] {
        document.AddressSiteInspections = device.ReadTableStr(table::Storage, 1, 13);
        return result::Success;
    });
    // The version is looked at only after the status was answered, since it is read from the
    // driver's properties. Without an answer the register is treated as an ordinary one.
    const bool isASPD = questions.ask(&ITalvex49::GetECRStatus) && IsASPDModel(device);
    if (isASPD) document.DateTime = timeOf(driver);
    if (questions.ask(&ITalvex49::FNGetCurrentSessionParams)) {
        document.ShiftNumber = driver.get(&ITalvex49::Get_SessionNumber);
        document.ShiftClosingCheckNumber = driver.get(&ITalvex49::Get_ReceiptNumber);
    }
    if (isASPD) return document;
    // Set again, because the questions in between may have changed the property that
    // FNFindDocument searches by.
    driver.set(&ITalvex49::Set_DocumentNumber, document.CheckNumber);
    if (questions.ask(&ITalvex49::FNFindDocument)) document.DateTime = timeOf(driver);
    return document;
}

// The service has the document, so what cannot be read of its answer is left out.
std::string DocStatusToDocumentOutputParameters(const TODDocStatus& status, const TLogger& logger) {
    // The service's documentNumber becomes CheckNumber, and its documentIndex becomes
    // ShiftClosingCheckNumber.
    return DocumentOutputParametersToXML({
        .ShiftNumber = numberIn(status.shiftNumber, logger),
        .CheckNumber = numberIn(status.documentNumber, logger),
        .ShiftClosingCheckNumber = numberIn(status.documentIndex, logger),
        .AddressSiteInspections = status.fnsWebsite,
        .FiscalSign = status.fp,
        .DateTime = JSToDateTime(status.processedAt),
        .PrintError = false,
    });
}

// Reads by fixed positions, as in 2024-03-05T14:30:00; the separators are not checked and a zone
// at the end is ignored. A part that is absent or no number takes its default, so 2024-03-05 alone
// gives 01:01:01 on that day. Parts that make no valid date give noTime.
DATE JSToDateTime(std::string_view text) {
    const auto number = [&](std::size_t at, std::size_t size, int otherwise) {
        // substr raises when it starts beyond the end, so the position is checked first.
        return static_cast<int>(at < text.size()
                                    ? textToInteger(text.substr(at, size)).value_or(otherwise)
                                    : otherwise);
    };
    return toDate({.year = number(0, 4, 1900),
                   .month = number(5, 2, 1),
                   .day = number(8, 2, 1),
                   .hour = number(11, 2, 1),
                   .minute = number(14, 2, 1),
                   .second = number(17, 2, 1)})
        .value_or(noTime);
}

// Asks nothing itself: the version is the one the driver holds, so callers put GetECRStatus first.
// Apart from surrounding spaces it has to match exactly.
bool IsASPDModel(TDevice1C& device) {
    const std::string version = device.Driver().get(&ITalvex49::Get_ECRSoftVersion);
    return trim(version) == "B.3" || trim(version) == "D.2";
}

}  // namespace talvex::standard3
