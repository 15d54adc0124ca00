#include "onec/shifts/Shifts22.h"

#include <stdexcept>

#include "foundation/Texts.h"
#include "onec/Texts1C.h"
#include "onec/device/FiscalDocument.h"
#include "onec/device/Printing1C.h"
#include "onec/documents/Xml1C.h"
#include "onec/receipts/Receipts1C.h"
#include "onec/shifts/Shifts17.h"

namespace talvex::standard22 {

namespace {

using standard17::Backlog;

struct TCloseSessionOutputParamsRec {
    int NumberOfChecks = 0, NumberOfDocuments = 0;
    Backlog backlog;
    bool OFDTimeout = false;
};

template <class Fill>
std::string outputParameters(bool OFDTimeout, Fill fill) {
    pugi::xml_document document;
    auto parameters = document.append_child("OutputParameters").append_child("Parameters");
    fill(parameters);
    parameters.append_attribute("OFDtimeout") = OFDTimeout;
    return XmlText1C(document);
}

std::string EncodeOutputParametersOpenSession22(bool OFDTimeout) {
    return outputParameters(OFDTimeout, [](pugi::xml_node) {});
}

std::string EncodeOutputParametersCloseSession22(const TCloseSessionOutputParamsRec& rec) {
    return outputParameters(rec.OFDTimeout, [&](pugi::xml_node parameters) {
        parameters.append_attribute("NumberOfChecks") = rec.NumberOfChecks;
        parameters.append_attribute("NumberOfDocuments") = rec.NumberOfDocuments;
        standard17::AddBacklog(parameters, rec.backlog);
    });
}

// Ahead of a report a refusal ends the call. One that an earlier call has made stands.
TCloseSessionOutputParamsRec readShift(TDevice1C& device, bool isMade, int& SessionNumber) {
    const TMainObject& driver = device.Driver();
    const auto ask = [&](auto question) {
        if (isMade) return LearnAfterwards(device, question);
        device.Do(question);
        return true;
    };
    TCloseSessionOutputParamsRec rec;
    if (ask(&ITalvex49::FNGetCurrentSessionParams)) {
        SessionNumber = driver.get(&ITalvex49::Get_SessionNumber);
        rec.NumberOfChecks = driver.get(&ITalvex49::Get_ReceiptNumber);
        rec.NumberOfDocuments = rec.NumberOfChecks + 1;
    }
    if (ask(&ITalvex49::FNGetInfoExchangeStatus)) rec.backlog = standard17::BacklogOf(driver);
    return rec;
}

// Whether the operator has kept the register waiting too long.
bool learnOutcome(TDevice1C& device, int& DocumentNumber) {
    constexpr int operatorTimeout = 1 << 3;
    const TMainObject& driver = device.Driver();
    device.WaitForPrinting();
    if (!LearnAfterwards(device, &ITalvex49::FNGetStatus)) return false;
    DocumentNumber = driver.get(&ITalvex49::Get_DocumentNumber);
    return driver.get(&ITalvex49::Get_FNWarningFlags) & operatorTimeout;
}

// One that tells of the shift.
void makeReport(TDevice1C& device, int type, std::string_view name,
                FunctionRef<void(FiscalDocument&, const TInputParametersRec&)> make,
                std::string_view InputParameters, std::string& OutputParameters, int& SessionNumber,
                int& DocumentNumber) {
    const TInputParametersRec input = ParseInputParameters(InputParameters);
    const TDevice1C::PortLock lock(device);
    FiscalDocument report(device, {{type}}, name, InputParameters);
    const bool isMade = report.Exists();
    if (!isMade) device.SetCashierPassword(input.CashierName);
    TCloseSessionOutputParamsRec rec = readShift(device, isMade, SessionNumber);
    if (!isMade) make(report, input);
    rec.OFDTimeout = learnOutcome(device, DocumentNumber);
    OutputParameters = EncodeOutputParametersCloseSession22(rec);
}

}  // namespace

void OpenShift(TDevice1C& device, std::string_view InputParameters, std::string& OutputParameters,
               int& SessionNumber, int& DocumentNumber) {
    if (device.IsElsewhere("OpenShiftFN22")) {
        if (device.Params.KgKKTEnabled) return;
        SessionNumber = DocumentNumber = 1;
        OutputParameters = EncodeOutputParametersOpenSession22(false);
        return;
    }
    device.Logger().Debug("OpenSession input params: {}", InputParameters);
    const TInputParametersRec input = ParseInputParameters(InputParameters);
    const TDevice1C::PortLock lock(device);
    FiscalDocument report(device, {{fiscal::ShiftOpening}}, "OpenShift", InputParameters);
    if (!report.Exists()) {
        device.SetAdminPassword();
        if (receipts::IsSessionOpened(device))
            throw std::runtime_error(std::string(GetRes(text::ShiftOpen)));
        device.SetCashierPassword(input.CashierName);
        report.MakeOrCancel(&ITalvex49::FNBeginOpenSession, [&] {
            device.SetCashierVATIN(input.CashierVATIN);
            report.Make(&ITalvex49::OpenSession);
        });
    }
    OutputParameters = EncodeOutputParametersOpenSession22(learnOutcome(device, DocumentNumber));
    if (LearnAfterwards(device, &ITalvex49::FNGetCurrentSessionParams))
        SessionNumber = device.Driver().get(&ITalvex49::Get_SessionNumber);
}

void CloseShift(TDevice1C& device, std::string_view InputParameters, std::string& OutputParameters,
                int& SessionNumber, int& DocumentNumber) {
    if (device.IsElsewhere("CloseShiftFN22")) {
        if (device.Params.KgKKTEnabled) return;
        SessionNumber = DocumentNumber = 1;
        OutputParameters = EncodeOutputParametersCloseSession22({});
        return;
    }
    const auto make = [&](FiscalDocument& report, const TInputParametersRec& input) {
        report.MakeOrCancel(&ITalvex49::FNBeginCloseSession, [&] {
            device.SetCashierVATIN(input.CashierVATIN);
            report.Make(&ITalvex49::PrintReportWithCleaning);
        });
    };
    makeReport(device, fiscal::ShiftClosing, "CloseShift", make, InputParameters, OutputParameters,
               SessionNumber, DocumentNumber);
}

void ReportCurrentStatusOfSettlements(TDevice1C& device, std::string_view InputParameters,
                                      std::string& OutputParameters) {
    if (device.IsElsewhere("ReportCurrentStatusOfSettelements22")) {
        if (!device.Params.KgKKTEnabled)
            OutputParameters = EncodeOutputParametersCloseSession22({});
        return;
    }
    const auto make = [](FiscalDocument& report, const TInputParametersRec&) {
        report.MakeOrCancel([&] { report.Make(&ITalvex49::FNBuildCalculationStateReport); });
    };
    int SessionNumber = 0, DocumentNumber = 0;  // 1C does not ask for them
    makeReport(device, fiscal::Settlements, "ReportCurrentStatusOfSettelements", make,
               InputParameters, OutputParameters, SessionNumber, DocumentNumber);
}

// 1C names a cashier, whom the report does not show.
void PrintXReport(TDevice1C& device, std::string_view /*InputParameters*/) {
    printing::PrintXReport(device);
}

}  // namespace talvex::standard22
