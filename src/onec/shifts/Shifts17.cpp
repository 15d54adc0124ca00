#include "onec/shifts/Shifts17.h"

#include "foundation/DeviceValues.h"
#include "onec/device/FiscalDocument.h"
#include "onec/documents/Xml1C.h"
#include "platform/Date.h"
#include "platform/Machine.h"

namespace talvex::standard17 {

namespace {

// The full status tells the last closed shift.
void learnNumbers(TDevice1C& device, int shiftsSince, int& SessionNumber, int& DocumentNumber) {
    const TMainObject& driver = device.Driver();
    device.WaitForPrinting();
    if (LearnAfterwards(device, &ITalvex49::GetECRStatus))
        SessionNumber = driver.get(&ITalvex49::Get_SessionNumber) + shiftsSince;
    if (LearnAfterwards(device, &ITalvex49::FNGetStatus))
        DocumentNumber = driver.get(&ITalvex49::Get_DocumentNumber);
}

std::string GetXMLStatusParameters(const Backlog& backlog) {
    pugi::xml_document document;
    AddBacklog(document.append_child("StatusParameters").append_child("Parameters"), backlog);
    return XmlText1C(document);
}

}  // namespace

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

Backlog BacklogOf(const TMainObject& driver) {
    return {.count = driver.get(&ITalvex49::Get_MessageCount),
            .first = static_cast<std::uint32_t>(driver.get(&ITalvex49::Get_DocumentNumber)),
            .time = driver.get(&ITalvex49::Get_Date) + driver.get(&ITalvex49::Get_Time)};
}

void AddBacklog(pugi::xml_node parameters, const Backlog& backlog) {
    parameters.append_attribute("BacklogDocumentsCounter") = backlog.count;
    parameters.append_attribute("BacklogDocumentFirstNumber") = backlog.first;
    parameters.append_attribute("BacklogDocumentFirstDateTime") =
        DateTimeToXML(backlog.time).c_str();
}

void OpenShiftFN(TDevice1C& device, std::string_view CashierName, int& SessionNumber,
                 int& DocumentNumber) {
    const TDevice1C::PortLock lock(device);
    FiscalDocument report(device, {{fiscal::ShiftOpening}}, "OpenShift", CashierName);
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
        if (device.Params.KgKKTEnabled) return;
        SessionState = 2;
        SessionNumber = 1;
        StatusParameters = GetXMLStatusParameters({.time = toDate(localNow().time).value_or(0)});
        return;
    }
    const TMainObject& driver = device.Driver();
    const TDevice1C::PortLock lock(device);
    device.SetAdminPassword();
    device.Do(&ITalvex49::GetECRStatus);
    SessionState = StateOfShift(driver.get(&ITalvex49::Get_ECRMode));
    device.Do(&ITalvex49::FNGetStatus);
    CheckNumber = driver.get(&ITalvex49::Get_DocumentNumber);
    device.Do(&ITalvex49::FNGetCurrentSessionParams);
    SessionNumber = driver.get(&ITalvex49::Get_SessionNumber);
    device.Do(&ITalvex49::FNGetInfoExchangeStatus);
    StatusParameters = GetXMLStatusParameters(BacklogOf(driver));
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
