/*
 * Opens and closes shifts, reads the register's current status and prints the settlements report.
 * The three operations that make a document ask a FiscalDocument first whether it exists already
 * and have the register make it if not, so a repeated call does not make a second one. Results
 * come back as properties of the one main object, which later commands fill anew, so each property
 * is read right after the command that sets it. A PortLock spans each sequence of commands.
 */
#include "onec/Shifts17.h"

#include "foundation/DeviceValues.h"
#include "onec/FiscalDocument.h"
#include "onec/Xml1C.h"
#include "platform/Date.h"
#include "platform/Machine.h"

namespace talvex::standard17 {

namespace {

// The full status tells the last closed shift.
void learnNumbers(TDevice1C& device, int shiftsSince, int& SessionNumber, int& DocumentNumber) {
    const TMainObject& driver = device.Driver();
    // The report that was just made may still be printing, and the numbers are asked for after
    // that.
    device.WaitForPrinting();
    // With shift 41 closed last, an opening passes 1 and gets 42, while a closing passes 0 and
    // gets the shift it has just closed. When the status cannot be had, SessionNumber stays as the
    // caller passed it.
    if (LearnAfterwards(device, &ITalvex49::GetECRStatus))
        SessionNumber = driver.get(&ITalvex49::Get_SessionNumber) + shiftsSince;
    // Asked for separately, so that one number is still delivered when the other cannot be learnt.
    if (LearnAfterwards(device, &ITalvex49::FNGetStatus))
        DocumentNumber = driver.get(&ITalvex49::Get_DocumentNumber);
}

std::string GetXMLStatusParameters(int unsent, std::uint32_t first, DATE time) {
    pugi::xml_document document;
    auto parameters = document.append_child("StatusParameters").append_child("Parameters");
    parameters.append_attribute("BacklogDocumentsCounter") = unsent;
    parameters.append_attribute("BacklogDocumentFirstNumber") = first;
    parameters.append_attribute("BacklogDocumentFirstDateTime") = DateTimeToXML(time).c_str();
    return XmlText1C(document);
}

}  // namespace

// An open receipt or a slip lies within an open shift, so those modes give 2 as well. Any mode
// without a case here counts as 1.
int StateOfShift(int mode) {
    constexpr int slip = 13;
    switch (mode) {
        case mode::ShiftOpen:
        case mode::ReceiptOpen:
        case slip:
        case mode::SlipLoading:
            return 2;
        case mode::ShiftTooLong:
            return 3;
        default:
            return 1;
    }
}

void OpenShiftFN(TDevice1C& device, std::string_view CashierName, int& SessionNumber,
                 int& DocumentNumber) {
    const TDevice1C::PortLock lock(device);
    FiscalDocument report(device, {{fiscal::ShiftOpening}}, "OpenShift", CashierName);
    // When the report exists already, nothing is sent to make it, but the numbers are still learnt
    // below, so the caller gets its outputs either way.
    if (!report.Exists()) {
        device.SetCashierPassword(CashierName);
        report.Make(&ITalvex49::OpenSession);
    }
    learnNumbers(device, 1, SessionNumber, DocumentNumber);
}

void CloseShiftFN(TDevice1C& device, std::string_view CashierName, int& SessionNumber,
                  int& DocumentNumber) {
    const TDevice1C::PortLock lock(device);
    FiscalDocument report(device, {{fiscal::ShiftClosing}}, "CloseShift", CashierName);
    if (!report.Exists()) {
        device.SetAdminPassword();
        report.Make(&ITalvex49::PrintReportWithCleaning);
    }
    learnNumbers(device, 0, SessionNumber, DocumentNumber);
}

void GetCurrentStatus(TDevice1C& device, int& CheckNumber, int& SessionNumber, int& SessionState,
                      std::string& StatusParameters) {
    if (device.IsElsewhere("Get current status")) {
        // Here all outputs stay as the caller passed them. The other devices without a register
        // answer with a fixed state: shift 1, open, and no unsent documents. CheckNumber is not
        // touched in either case.
        if (device.Params.KgKKTEnabled) return;
        SessionState = 2;
        SessionNumber = 1;
        StatusParameters = GetXMLStatusParameters(0, 0, toDate(localNow().time).value_or(0));
        return;
    }
    const TMainObject& driver = device.Driver();
    const TDevice1C::PortLock lock(device);
    device.SetAdminPassword();
    device.Do(&ITalvex49::GetECRStatus);
    SessionState = StateOfShift(driver.get(&ITalvex49::Get_ECRMode));
    device.Do(&ITalvex49::FNGetStatus);
    // Must be read before FNGetInfoExchangeStatus, after which the same property is read as the
    // number of the first unsent document.
    CheckNumber = driver.get(&ITalvex49::Get_DocumentNumber);
    device.Do(&ITalvex49::FNGetCurrentSessionParams);
    SessionNumber = driver.get(&ITalvex49::Get_SessionNumber);
    device.Do(&ITalvex49::FNGetInfoExchangeStatus);
    // A DATE counts days, with the time of day as its fraction, so the two properties add up to
    // one moment: 45000.0 + 0.5 is noon of day 45000.
    StatusParameters = GetXMLStatusParameters(
        driver.get(&ITalvex49::Get_MessageCount),
        static_cast<std::uint32_t>(driver.get(&ITalvex49::Get_DocumentNumber)),
        driver.get(&ITalvex49::Get_Date) + driver.get(&ITalvex49::Get_Time));
}

void ReportCurrentStatusOfSettelements(TDevice1C& device) {
    const TDevice1C::PortLock lock(device);
    FiscalDocument report(device, {{fiscal::Settlements}}, "ReportCurrentStatusOfSettelements", {});
    if (report.Exists()) return;
    device.SetAdminPassword();
    report.PrintAndWait(&ITalvex49::FNBuildCalculationStateReport);
    device.WaitForPrinting();
}

}  // namespace talvex::standard17
