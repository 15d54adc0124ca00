#include "onec/shifts/Shifts3.h"

#include <fmt/format.h>

#include <cmath>

#include "foundation/CodePage.h"
#include "foundation/DeviceValues.h"
#include "onec/device/FiscalDocument.h"
#include "onec/device/PrintGuard.h"
#include "onec/device/Printing1C.h"
#include "onec/documents/Documents3.h"
#include "onec/documents/ReceiptXml3.h"
#include "onec/receipts/Receipts1C.h"
#include "platform/Machine.h"

namespace talvex::standard3 {

namespace {

// A register beyond the main object has no state of its own.
bool answersElsewhere(TDevice1C& device, std::string_view operation,
                      std::string& OutputParameters) {
    if (!device.IsElsewhere(operation)) return false;
    if (!device.Params.KgKKTEnabled)
        OutputParameters = OutputParametersToXML(ReadOutputParametersOD());
    return true;
}

constexpr int unknown = 0, closed = 1, open = 2;

struct Report {
    std::string_view name;
    int type, shiftState;  // afterwards, as far as the report changes it
    FunctionRef<void(const TInputParametersRec&)> begin;
    HRESULT (ITalvex49::*make)(LONG*);
};

void makeReport(TDevice1C& device, const Report& report, std::string_view InputParameters,
                std::string& OutputParameters) {
    if (answersElsewhere(device, report.name, OutputParameters)) return;
    device.Logger().Debug("{} {}", report.name, InputParameters);
    const TInputParametersRec input = XMLToInputParameters(InputParameters);
    FiscalDocument document(device, {{report.type}}, report.name, InputParameters);
    if (!document.Exists()) {
        // A register that awaits the confirmation of its date does nothing else.
        if (report.type == fiscal::ShiftOpening && device.Params.CheckClock)
            CheckClock(device, localNow().time);
        CancelCheckIfOpened(device);
        device.SetCashierPassword(input.CashierName);
        document.MakeOrCancel([&] {
            report.begin(input);
            const PrintGuard guard(device, PaperFor(device, input));
            document.Make(report.make);
            device.WaitForPrinting();
        });
    }
    OutputParameters = OutputParametersToXML(LearnOutputParameters(device, report.shiftState));
}

}  // namespace

void CancelCheckIfOpened(TDevice1C& device) {
    constexpr int none = 0, receipt = 4;
    const TMainObject& driver = device.Driver();
    device.SetAdminPassword();
    device.Do(&ITalvex49::GetECRStatus);
    if (driver.get(&ITalvex49::Get_ECRMode) == mode::ReceiptOpen)
        device.Do(&ITalvex49::SysAdminCancelCheck);
    device.Do(&ITalvex49::FNGetStatus);
    const int begun = driver.get(&ITalvex49::Get_FNCurrentDocument);
    if (begun != none && begun != receipt) device.Do(&ITalvex49::FNCancelDocument);
}

void OpenShift(TDevice1C& device, std::string_view InputParameters, std::string& OutputParameters) {
    const auto begin = [](const TInputParametersRec&) {};
    makeReport(device, {"OpenShift", fiscal::ShiftOpening, open, begin, &ITalvex49::OpenSession},
               InputParameters, OutputParameters);
}

void CloseShift(TDevice1C& device, std::string_view InputParameters,
                std::string& OutputParameters) {
    const auto begin = [&](const TInputParametersRec& input) {
        device.Do(&ITalvex49::FNBeginCloseSession);
        device.SetCashierVATIN(input.CashierVATIN);
    };
    makeReport(device,
               {"CloseShiftFN32", fiscal::ShiftClosing, closed, begin,
                &ITalvex49::PrintReportWithCleaning},
               InputParameters, OutputParameters);
}

void ReportCurrentStatusOfSettlements(TDevice1C& device, std::string_view InputParameters,
                                      std::string& OutputParameters) {
    const auto begin = [](const TInputParametersRec&) {};
    makeReport(device,
               {"ReportCurrentStatusOfSettlements32", fiscal::Settlements, unknown, begin,
                &ITalvex49::FNBuildCalculationStateReport},
               InputParameters, OutputParameters);
}

void GetCurrentStatus(TDevice1C& device, std::string_view InputParameters,
                      std::string& OutputParameters) {
    if (answersElsewhere(device, "Get current status", OutputParameters)) return;
    device.Logger().Debug("GetCurrentStatus32 {}", InputParameters);
    XMLToInputParameters(InputParameters);
    OutputParameters = OutputParametersToXML(ReadOutputParameters(device));
}

void PrintXReport(TDevice1C& device, std::string_view InputParameters) {
    if (device.IsElsewhere("PrintXReport32")) return;
    device.Logger().Debug("PrintXReport {}", InputParameters);
    device.SetCashierPassword(XMLToInputParameters(InputParameters).CashierName);
    device.Do(&ITalvex49::PrintReportWithoutCleaning);
    device.WaitForPrinting();
}

void CashInOutcome(TDevice1C& device, std::string_view InputParameters, double Amount) {
    if (device.IsElsewhere("CashInOutcome")) return;
    device.Logger().Debug("{}", InputParameters);
    const TInputParametersRec input = XMLToInputParameters(InputParameters);
    receipts::MoveCash(device, Amount, input.CashierName,
                       fmt::format("{} {}", Amount, InputParameters), PaperFor(device, input));
}

void PrintTextDocument(TDevice1C& device, std::string_view DocumentPackage) {
    if (device.IsElsewhere("PrintTextDocument")) return;
    device.Logger().Debug("PrintTextDocument: {}", DocumentPackage);
    TPositions1C3 document;
    ReadFromXML(document, DocumentPackage, Package::Text);
    const TDevice1C::PortLock lock(device);
    const TDeviceParams17& params = device.Params;
    receipts::MakeText(device, params.EnableNonFiscalHeader, params.EnableNonFiscalFooter, [&] {
        for (const TPosition1C3& line : document.Items) PrintTextOrBarcode(device, line);
    });
}

void PrintTextOrBarcode(TDevice1C& device, const TPosition1C3& position) {
    if (const auto* text = std::get_if<TNonFiscalString32>(&position)) {
        printing::PrintNonFiscalString(device, text->Text);
    } else if (const auto* barcode = std::get_if<TBarcode32>(&position)) {
        printing::PrintBarCode(device, barcode->BarcodeType, decode(barcode->Barcode, AnsiPage));
    }
}

void CheckClock(TDevice1C& device, const DateTime& now) {
    constexpr double secondsOfDay = 24 * 60 * 60, tolerated = 60;
    const TMainObject& driver = device.Driver();
    device.Logger().Debug("Проверка времени в ККТ");
    device.SetAdminPassword();
    device.Do(&ITalvex49::GetECRStatus);
    const DATE computer = toDate(now).value_or(0);
    const DATE till = driver.get(&ITalvex49::Get_ECRDate) + driver.get(&ITalvex49::Get_ECRTime);
    device.Logger().Debug("Текущее время: {}; Время в ККТ: {}", dateToText(computer).value_or(""),
                          dateToText(till).value_or(""));
    const double seconds = std::round(std::abs(computer - till) * secondsOfDay);
    const bool isHalfSet = driver.get(&ITalvex49::Get_ECRMode) == mode::DateAwaited;
    if (!isHalfSet && (seconds < tolerated || seconds >= secondsOfDay)) return;
    device.Logger().Debug("Установка даты и времени");
    driver.set(&ITalvex49::Set_Date, std::floor(computer));
    device.Do(&ITalvex49::SetDate);
    driver.set(&ITalvex49::Set_Date, std::floor(computer));
    device.Do(&ITalvex49::ConfirmDate);
    driver.set(&ITalvex49::Set_Time, computer - std::floor(computer));
    device.Do(&ITalvex49::SetTime);
}

}  // namespace talvex::standard3
