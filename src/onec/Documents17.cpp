#include "onec/Documents17.h"

#include <array>

#include "onec/Cloud1C.h"
#include "onec/FiscalDocument.h"
#include "onec/Printing1C.h"
#include "onec/ProcessCheck.h"
#include "onec/ReceiptXml.h"
#include "onec/Receipts1C.h"

namespace talvex {

namespace standard17 {

namespace {

Currency Sum(std::initializer_list<Currency> parts) {
    Currency sum;
    for (const Currency part : parts)
        if (__builtin_add_overflow(sum.units, part.units, &sum.units)) RefuseParameter("Payments");
    return sum;
}

}  // namespace

void ProcessCheck(TDevice1C& device, std::string_view CashierName, bool Electronically,
                  std::string_view CheckPackage, int& CheckNumber, int& SessionNumber,
                  std::string& FiscalSign, std::string& AddressSiteInspections) {
    if (device.IsElsewhere("Process check")) {
        if (device.Params.KgKKTEnabled) return;
        return receipts::doProcessCheckOD(device, CheckPackage, CheckNumber, SessionNumber,
                                          FiscalSign, AddressSiteInspections);
    }
    MakeWithRestart(device, [&] {
        receipts::doProcessCheck(device, CashierName, Electronically, CheckPackage, CheckNumber,
                                 SessionNumber, FiscalSign, AddressSiteInspections);
    });
}

void ProcessCheckCorrection(TDevice1C& device, std::string_view CashierName,
                            std::string_view CheckCorrectionPackage, int& CheckNumber,
                            int& SessionNumber, std::string& FiscalSign,
                            std::string& AddressSiteInspections) {
    device.Logger().Debug("ProcessCheckCorrection: {}", CheckCorrectionPackage);
    const TCheckCorrectionParamsRec rec = ParseCheckCorrection(CheckCorrectionPackage);
    const Currency cashless = Sum({rec.CashLessType1, rec.CashLessType2, rec.CashLessType3});
    const Currency total = Sum({rec.Cash, cashless});

    const TMainObject& driver = device.Driver();
    const TDevice1C::PortLock lock(device);
    FiscalDocument correction(device, {{fiscal::Correction}, rec.PaymentType, total},
                              "ProcessCheckCorrection", CheckCorrectionPackage);
    if (!correction.Exists()) {
        using I = ITalvex49;
        device.SetCashierPassword(CashierName);
        driver.set(&I::Set_CorrectionType, 0);
        driver.set(&I::Set_CalculationSign, rec.PaymentType);
        const std::array<Currency, 12> sums = {total, rec.Cash, cashless};  // no taxes
        receipts::SetSums(driver, sums);
        driver.set(&I::Set_TaxType, TaxToBin(rec.TaxType));
        correction.Make(&I::FNBuildCorrectionReceipt2);
    }
    CheckNumber = driver.get(&ITalvex49::Get_DocumentNumber);
    FiscalSign = driver.get(&ITalvex49::Get_FiscalSignAsString);
    AddressSiteInspections.clear();
    device.WaitForPrinting();
    if (LearnAfterwards(device, &ITalvex49::FNGetCurrentSessionParams))
        SessionNumber = driver.get(&ITalvex49::Get_SessionNumber);
}

void PrintTextDocument(TDevice1C& device, std::string_view DocumentPackage) {
    if (device.IsElsewhere("PrintTextDocument")) return;
    device.Logger().Debug("PrintTextDocument: {}", DocumentPackage);
    TPositions1C document;
    ReadFromXML(document, DocumentPackage, Package::Text);
    const TDevice1C::PortLock lock(device);
    receipts::MakeText(device, false, true, [&] {
        for (const TPosition1C& line : document.Items) {
            if (const auto* text = std::get_if<TNonFiscalString>(&line)) {
                printing::PrintNonFiscalString(device, text->Text);
            } else if (const auto* barcode = std::get_if<TBarcode>(&line)) {
                printing::PrintBarCode(device, barcode->BarcodeType, barcode->Barcode);
            }
        }
    });
}

}  // namespace standard17

namespace standard22 {

void ProcessCheck(TDevice1C& device, bool Electronically, std::string_view CheckPackage,
                  int& CheckNumber, int& SessionNumber, std::string& FiscalSign,
                  std::string& AddressSiteInspections) {
    standard17::ProcessCheck(device, {}, Electronically, CheckPackage, CheckNumber, SessionNumber,
                             FiscalSign, AddressSiteInspections);
}

// 1C names a cashier, whom the report does not show.
void PrintXReport(TDevice1C& device, std::string_view /*InputParameters*/) {
    printing::PrintXReport(device);
}

}  // namespace standard22

}  // namespace talvex
