/*
 * Opens the receipt of the coming sale ahead of time and checks marking codes against it.
 * OpenSessionRegistrationKM parses the parameters, opens the receipt through receipts::OpenCheckFN
 * and raises FSessionRegOpened; the sale then takes that receipt over and uses FSessionRegNumber
 * as its shift. Between the two, ExecuteCheckKM checks the codes one by one and accepts or
 * declines each in the register.
 */
#include "onec/receipts/MarkingSession.h"

#include <stdexcept>

#include "fiscaldata/ControlMark.h"
#include "onec/documents/ReceiptXml.h"
#include "onec/documents/XmlFields.h"
#include "onec/receipts/Receipts1C.h"

namespace talvex::marking1c {

namespace {

struct TSessionRegParametersRec {
    std::string CashierName;
    std::string CashierINN;
    std::int32_t OperationType = 0;
    std::string SaleAddres;
    std::string SaleLocation;
};

// The XML name PaymentType fills OperationType. A package without it or without CashierName is
// incomplete; the other three may be absent.
constexpr XmlField<TSessionRegParametersRec> parameters[] = {
    {"CashierName", &TSessionRegParametersRec::CashierName, Presence::Required},
    {"CashierINN", &TSessionRegParametersRec::CashierINN},
    {"PaymentType", &TSessionRegParametersRec::OperationType, Presence::Required},
    {"SaleAddress", &TSessionRegParametersRec::SaleAddres},
    {"SaleLocation", &TSessionRegParametersRec::SaleLocation},
};

// A missing node raises before any field is read, so a record that comes back has been through the
// range check.
TSessionRegParametersRec ParseSessionRegParameters(std::string_view xml) {
    const pugi::xml_document document = ParseXml(xml);
    const pugi::xml_node root = document.child("SessionRegistrationParameters");
    if (!root) throw std::runtime_error("Error XML SessionRegistrationParameters node ");
    const pugi::xml_node element = root.child("Parameters");
    if (!element) throw std::runtime_error("Error XML Parameters node ");
    TSessionRegParametersRec record;
    LoadFields(element, parameters, record);
    // OpenCheckFN has a receipt type for 1 to 4 and would leave the driver's CheckType as it was
    // for other numbers.
    CheckRange("PaymentType", record.OperationType, 1, 4);
    return record;
}

// A check has a bit that says that it was made, and the next one that the code passed.
constexpr bool Failed(int status, int check) { return (status >> check & 0b11) == 0b01; }

// A failed check bars the sale, one that was not made does not. Bits 0 and 1 tell of the code,
// bits 2 and 3 of the goods: server status 7 is 0b0111, code passed and goods failed, so unfit,
// while 3 passes. A negative server status means no answer and is let through.
bool IsFitForSale(const TMainObject& driver) {
    constexpr int ofCode = 0, ofGoods = 2;
    const int server = driver.get(&ITalvex49::Get_KMServerCheckingStatus);
    return driver.get(&ITalvex49::Get_ProcessingCode) == 0 &&
           driver.get(&ITalvex49::Get_ItemSaleServerAllowed) == 0 &&
           !Failed(driver.get(&ITalvex49::Get_CheckItemLocalResult), ofCode) &&
           (server < 0 || (!Failed(server, ofCode) && !Failed(server, ofGoods)));
}

TCheckResult CheckCode(TDevice1C& device, const TControlMark& mark) {
    const TMainObject& driver = device.Driver();
    driver.set(&ITalvex49::Set_CheckItemMode, 0);
    driver.set(&ITalvex49::Set_ItemStatus, mark.State);
    driver.set(&ITalvex49::Set_BarCode, mark.MarkingCode);
    driver.set(&ITalvex49::Set_TLVData, "");  // the server's answer about the code before
    device.Do(&ITalvex49::FNCheckItemBarcode);

    // The outcome is gathered before the next command runs, as that could change the same
    // properties.
    const int error = driver.get(&ITalvex49::Get_KMServerErrorCode);
    const TCheckResult result = {mark.GUID, IsFitForSale(driver),
                                 driver.get(&ITalvex49::Get_ItemStatus), error != 0,
                                 std::to_string(error)};
    // The register gets its decision right here, so 1C is told of a verdict that has already been
    // carried out.
    device.Do(result.SaleEnable ? &ITalvex49::FNAcceptMakringCode
                                : &ITalvex49::FNDeclineMarkingCode);
    return result;
}

}  // namespace

void OpenSessionRegistrationKM(TDevice1C& device, std::string_view Parameters) {
    // OpenCheckFN returns at once while this flag is up, so a second session would get the old
    // receipt. Lowering it first also means that a failure below leaves no session behind.
    device.FSessionRegOpened = false;
    const TSessionRegParametersRec record = ParseSessionRegParameters(Parameters);
    int CheckNumber = 0;
    receipts::OpenCheckFN(device, record.CashierName, record.OperationType, true, CheckNumber,
                          device.FSessionRegNumber, false);
    // From here on ProcessCheck fills this receipt instead of opening its own.
    device.FSessionRegOpened = true;
}

// CheckResults is written after the last code. If one check raises, 1C gets no results, though the
// codes before it have been accepted or declined.
void ExecuteCheckKM(TDevice1C& device, std::string_view ControlMarks, std::string& CheckResults) {
    device.SetAdminPassword();
    std::vector<TCheckResult> results;
    for (const TControlMark& mark : LoadControlMarks(std::string(ControlMarks)))
        results.push_back(CheckCode(device, mark));
    CheckResults = GetCheckResultsXML(results);
}

void CloseSessionRegistrationKM(TDevice1C&) {}

}  // namespace talvex::marking1c
