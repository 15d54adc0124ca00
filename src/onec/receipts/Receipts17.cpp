/*
 * Takes sales, corrections and text documents by the standards 1.7 and 2.2. A sale goes to the
 * cloud or, wrapped in MakeWithRestart, to doProcessCheck; the 2.2 sale passes through the 1.7
 * one. The corrections of both standards fill a Correction and meet in MakeCorrection, which takes
 * the commands that differ as a callback. Text documents are printed through MakeText, which opens
 * and closes them.
 */
#include "onec/receipts/Receipts17.h"

#include <array>
#include <cmath>

#include "onec/device/FiscalDocument.h"
#include "onec/device/Printing1C.h"
#include "onec/device/Tags1C.h"
#include "onec/documents/ReceiptXml.h"
#include "onec/receipts/Cloud1C.h"
#include "onec/receipts/ProcessCheck.h"
#include "onec/receipts/Receipts1C.h"

namespace talvex {

namespace {

// What the two standards have in common for MakeCorrection. The name is a view, so the record it
// comes from must outlive the call. Standard 1.7 gives no type of correction and leaves it 0.
struct Correction {
    std::string_view cashierName;
    int type = 0, paymentType = 0, taxVariant = 0;
    // SetSums assigns by position, so the order is that of Summ1 to Summ12. Standard 1.7 fills the
    // first three and leaves the rest zero.
    std::array<Currency, 12> sums;  // the total, five kinds of payment, six taxes
};

// Looks for a correction made by an earlier call, known by its kind, payment type, total and
// package, and makes one if there is none. Either way the number and the sign are then read from
// the driver.
void MakeCorrection(TDevice1C& device, std::string_view package, const Correction& correction,
                    FunctionRef<void(FiscalDocument&)> make, int& CheckNumber, int& SessionNumber,
                    std::string& FiscalSign) {
    using I = ITalvex49;
    const TMainObject& driver = device.Driver();
    const TDevice1C::PortLock lock(device);
    FiscalDocument document(device,
                            {{fiscal::Correction}, correction.paymentType, correction.sums[0]},
                            "ProcessCheckCorrection", package);
    if (!document.Exists()) {
        device.SetCashierPassword(correction.cashierName);
        driver.set(&I::Set_CorrectionType, correction.type);
        driver.set(&I::Set_CalculationSign, correction.paymentType);
        receipts::SetSums(driver, correction.sums);
        driver.set(&I::Set_TaxType, TaxToBin(correction.taxVariant));
        // The sums, signs and tax type must be in the driver by now, as the callback issues the
        // commands that use them.
        make(document);
    }
    CheckNumber = driver.get(&I::Get_DocumentNumber);
    FiscalSign = driver.get(&I::Get_FiscalSignAsString);
    device.WaitForPrinting();
    // The correction stands already, so failing to learn the shift is no error. SessionNumber then
    // keeps the value that the caller passed in.
    if (LearnAfterwards(device, &I::FNGetCurrentSessionParams))
        SessionNumber = driver.get(&I::Get_SessionNumber);
}

}  // namespace

namespace standard17 {

namespace {

// Adds in the integer units of Currency and refuses the payments on overflow, rather than let a
// wrapped total reach the register.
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
        // Leaves the outputs as the caller passed them.
        if (device.Params.KgKKTEnabled) return;
        return receipts::doProcessCheckOD(device, CheckPackage, CheckNumber, SessionNumber,
                                          FiscalSign, AddressSiteInspections);
    }
    // The lambda may run again after a restart. It hands over the same package, by which
    // doProcessCheck recognises a receipt that the first run has made, and so does not make a
    // second.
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
    // The three cashless kinds become one sum: cash 100 with 20, 30 and 50 gives a total of 200,
    // of which 100 is cash and 100 cashless.
    const Currency cashless = Sum({rec.CashLessType1, rec.CashLessType2, rec.CashLessType3});
    // The correction of standard 1.7 reports no address, so a text left over from the caller is
    // removed.
    AddressSiteInspections.clear();
    MakeCorrection(
        device, CheckCorrectionPackage,
        {.cashierName = CashierName,
         .paymentType = rec.PaymentType,
         .taxVariant = rec.TaxType,
         .sums = {Sum({rec.Cash, cashless}), rec.Cash, cashless}},
        [](FiscalDocument& document) { document.Make(&ITalvex49::FNBuildCorrectionReceipt2); },
        CheckNumber, SessionNumber, FiscalSign);
}

void PrintTextDocument(TDevice1C& device, std::string_view DocumentPackage) {
    if (device.IsElsewhere("PrintTextDocument")) return;
    device.Logger().Debug("PrintTextDocument: {}", DocumentPackage);
    TPositions1C document;
    // Read before the lock is taken and the text is opened, so an unreadable package prints
    // nothing.
    ReadFromXML(document, DocumentPackage, Package::Text);
    const TDevice1C::PortLock lock(device);
    // Without the title but with the footer. If a line fails, MakeText cancels the document.
    receipts::MakeText(device, false, true, [&] {
        // Positions of other kinds are passed over.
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

namespace {

// Without the time. The fiscal storage has four bytes for the seconds since 1970.
DATE DayOf(DATE date) {
    // Day 25569 of a DATE is 1 January 1970. 0xFFFFFFFF seconds hold 49710 whole days, so the last
    // day allowed is 75279.
    constexpr DATE first = 25569, last = first + 0xFFFFFFFF / (24 * 60 * 60);
    // The fraction of a DATE is the time of day: 45000.75 becomes 45000.
    const DATE day = std::floor(date);
    if (day < first || day > last) RefuseParameter("CorrectionBaseDate");
    return day;
}

}  // namespace

// The cashier goes in empty here, and receipts::Open takes the name from the package when the
// version is 22.
void ProcessCheck(TDevice1C& device, bool Electronically, std::string_view CheckPackage,
                  int& CheckNumber, int& SessionNumber, std::string& FiscalSign,
                  std::string& AddressSiteInspections) {
    standard17::ProcessCheck(device, {}, Electronically, CheckPackage, CheckNumber, SessionNumber,
                             FiscalSign, AddressSiteInspections);
}

void ProcessCheckCorrection(TDevice1C& device, std::string_view CheckCorrectionPackage,
                            int& CheckNumber, int& SessionNumber, std::string& FiscalSign,
                            std::string& AddressSiteInspections) {
    if (device.IsElsewhere("ProcessCheckCorrection22")) {
        if (device.Params.KgKKTEnabled) return;
        return receipts::doProcessCheckCorrectionOD(device, CheckCorrectionPackage, CheckNumber,
                                                    SessionNumber, FiscalSign,
                                                    AddressSiteInspections);
    }
    device.Logger().Debug("ProcessCheckCorrection: {}", CheckCorrectionPackage);
    const TCheckCorrectionParamsRec22 rec = ParseCheckCorrection22(CheckCorrectionPackage);
    Tag1C::Members tags = {{1177, rec.CorrectionBaseName}, {1179, rec.CorrectionBaseNumber}};
    // Zero stands for a date that 1C did not give. Tag 1178 is then left out, where DayOf would
    // have refused the value.
    if (rec.CorrectionBaseDate != 0)
        tags.emplace_back(1178, Tag1C::Date{DayOf(rec.CorrectionBaseDate)});
    // The tags belong to a document that has been begun, so they go between the command that
    // begins the correction and the one that builds it. MakeOrCancel surrounds these steps,
    // because a failure among them would leave the begun correction open.
    const auto make = [&](FiscalDocument& document) {
        document.MakeOrCancel(&ITalvex49::FNBeginCorrectionReceipt, [&] {
            device.SetCashierVATIN(rec.CashierVATIN);
            SendTags(device, TagOf::Document, tags);
            document.Make(&ITalvex49::FNBuildCorrectionReceipt2);
        });
    };
    // The cashier's name is a view into rec, which lives until this function returns.
    MakeCorrection(device, CheckCorrectionPackage,
                   {.cashierName = rec.CashierName,
                    .type = rec.CorrectionType,
                    .paymentType = rec.PaymentType,
                    .taxVariant = rec.TaxVariant,
                    .sums = {rec.Sum, rec.Cash, rec.ElectronicPayment, rec.AdvancePayment,
                             rec.Credit, rec.CashProvision, rec.SumTAX18, rec.SumTAX10, rec.SumTAX0,
                             rec.SumTAXNone, rec.SumTAX118, rec.SumTAX110}},
                   make, CheckNumber, SessionNumber, FiscalSign);
    AddressSiteInspections = device.FAddressSiteInspections;
}

}  // namespace standard22

}  // namespace talvex
