/*
 * Carries out the single steps of a receipt: opening, lines, closing, cancelling, and also text
 * documents and cash movements. Begin marks the receipt as open and starts the running total FSum,
 * AddLine adds to it, and CheckOwnReceipt compares it with the register's subtotal before a fiscal
 * closing, so that a different receipt is not closed by mistake. FIsFiscalCheck, FIsReturnCheck
 * and FIsCorrection record what was opened and steer the later steps. Closings and cash movements
 * go through a FiscalDocument, which recognises one that an earlier call has made.
 */
#include "onec/receipts/Receipts1C.h"

#include <fmt/format.h>

#include <chrono>
#include <cmath>
#include <cstdlib>

#include "foundation/BinUtils.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Texts.h"
#include "onec/Texts1C.h"
#include "onec/device/CheckNumbers.h"
#include "onec/device/Printing1C.h"
#include "onec/documents/Xml1C.h"
#include "onec/receipts/ProcessCheck.h"

namespace talvex::receipts {

namespace {

// The first is raised where an open receipt is needed and missing, the second where one is in the
// way or is of the wrong kind.
constexpr int closedError = 2000, openError = 2001;
constexpr int sale = 0, purchase = 1, saleReturn = 2, purchaseReturn = 3;  // CheckType

// Asks the register itself. FIsOpenedCheck holds what this program believes, and the two can
// differ after a power cut or a lost answer.
bool IsPrinterRecOpened(TDevice1C& device) {
    device.Check(device.GetStatus());
    return device.Driver().get(&ITalvex49::Get_ECRMode) == mode::ReceiptOpen;
}

void CheckPrinterRecOpened(TDevice1C& device) {
    if (!IsPrinterRecOpened(device)) RaiseError(closedError, GetRes(text::ReceiptClosed));
}

// The register gives the last finished numbers, and the open receipt and its shift come next: 17
// and 4 are reported as 18 and 5.
void ReadNumbers(TDevice1C& device, int& CheckNumber, int& SessionNumber) {
    device.Do(&ITalvex49::GetECRStatus);
    CheckNumber = device.Driver().get(&ITalvex49::Get_OpenDocumentNumber) + 1;
    SessionNumber = device.Driver().get(&ITalvex49::Get_SessionNumber) + 1;
}

void Begin(TDevice1C& device, int& CheckNumber, int& SessionNumber) {
    // Set before the numbers are read. If that request fails, the flag already tells the callers
    // that there is a receipt to cancel.
    device.FIsOpenedCheck = true;
    // A fresh total of zero. Without it AddLine and CheckOwnReceipt have nothing to compare the
    // subtotal with.
    device.FSum.emplace();
    ReadNumbers(device, CheckNumber, SessionNumber);
    // The register may lose one, and gives its numbers to the next.
    device.FReceiptName = fmt::format("{}/{} {}", SessionNumber, CheckNumber,
                                      std::chrono::system_clock::now().time_since_epoch().count());
}

// Opens a fiscal receipt or a text document. The register's state is settled first: printing
// finished, an old receipt cancelled if the caller wishes, and then none open.
void Open(TDevice1C& device, bool IsFiscalCheck, bool IsReturnCheck, bool CancelOpenedCheck,
          bool withHeader, int& CheckNumber, int& SessionNumber) {
    const TMainObject& driver = device.Driver();
    const TDevice1C::PortLock lock(device);
    device.SetUserPassword();
    device.WaitForPrinting();
    if (CancelOpenedCheck) device.CancelAnyCheck();
    // When the caller did not ask for a cancellation, this is where an open receipt stops the
    // call.
    CheckReceiptClosed(device);
    device.SetUserPassword();
    if (device.FPrintLogo) printing::PrintLogo(device);
    if (IsFiscalCheck) {
        // This path knows sales and their returns; purchases are opened through OpenCheckFN.
        driver.set(&ITalvex49::Set_CheckType, IsReturnCheck ? saleReturn : sale);
        device.SafeOpenCheck();
        device.WaitForPrinting();
    } else {
        driver.set(&ITalvex49::Set_DocumentName, GetRes(text::NonFiscalDocument));
        // A text document is numbered by the program's own count, which CountText moves on when
        // the document is closed.
        driver.set(&ITalvex49::Set_DocumentNumber, device.FNonFiscalCheckNumber);
        if (withHeader) device.PrintAndWait(&ITalvex49::PrintDocumentTitle);
    }
    // Set once the register has opened it. Register chooses between sale and return by these, and
    // the closing between fiscal and text.
    device.FIsFiscalCheck = IsFiscalCheck;
    device.FIsReturnCheck = IsReturnCheck;
    Begin(device, CheckNumber, SessionNumber);
}

// A Currency counts ten-thousandths of a rouble in 64 bits: 9e14 roubles are 9e18 units, just
// below the limit of about 9.22e18.
constexpr double mostRoubles = 9e14;  // that have a place in a sum

// Written as a negated comparison so that NaN is refused as well, since comparing with NaN is
// false. The sign does not matter, and the limit itself is accepted.
double Checked(double value, std::string_view name) {
    if (!(std::fabs(value) <= mostRoubles)) RefuseParameter(name);
    return value;
}

// Without its sign, as whole kopecks or thousandths.
std::int64_t UnitsOf(double value, int units, std::string_view name) {
    // With 100 units, both 2.5 and -2.5 give 250. The range check comes first, so that even the
    // largest value times 1000 fits into 64 bits.
    return Round2(std::fabs(Checked(value, name)) * units);
}

// From hundredths to the ten-thousandths that Currency counts in: 250 kopecks become 25000 units.
Currency Kopecks(std::int64_t sum) { return {sum * 100}; }

// A line in whole numbers, so that its sum can be computed exactly. The sum is price times
// quantity; whatever separates it from the amount that 1C wants becomes a discount or a charge.
struct Item {
    std::int64_t quantity;     // thousandths
    std::int64_t price, sum;   // kopecks
    std::int64_t toItsAmount;  // kopecks, below zero for a discount

    Item(double Quantity, double Price, double Amount)
        : quantity(UnitsOf(Quantity, 1000, "Quantity")), price(UnitsOf(Price, 100, "Price")) {
        // Price 3.33 and quantity 1.5 are 333 and 1500: 499500 plus 500, divided by 1000, makes
        // 500 kopecks. The 500 rounds halves up. The product needs 128 bits, since two permitted
        // factors can go far beyond 64.
        const __int128 product = (static_cast<__int128>(price) * quantity + 500) / 1000;
        // Compared before the narrowing below, which would cut off a larger product. The limit is
        // the same as for other sums, in kopecks.
        if (static_cast<double>(product) > mostRoubles * 100) RefuseParameter("Quantity");
        sum = static_cast<std::int64_t>(product);
        // Needs the sum from the line above. An amount of 4.50 against 500 kopecks gives -50, a
        // discount of half a rouble.
        toItsAmount = UnitsOf(Amount, 100, "Amount") - sum;
    }
};

// The driver keeps its properties from one command to the next, so the four groups are written
// together. An empty array clears them.
void SetTaxes(const TMainObject& driver, const std::array<int, 4>& taxes) {
    driver.set(&ITalvex49::Set_Tax1, taxes[0]);
    driver.set(&ITalvex49::Set_Tax2, taxes[1]);
    driver.set(&ITalvex49::Set_Tax3, taxes[2]);
    driver.set(&ITalvex49::Set_Tax4, taxes[3]);
}

// Registers the line at its full price and then brings it to the wanted amount with a second
// operation. Both go through AddLine, so the running total follows each of them.
void Register(TDevice1C& device, std::string_view Name, const Item& item, int Department,
              const std::array<int, 4>& taxes) {
    const TMainObject& driver = device.Driver();
    SetTaxes(driver, taxes);
    driver.set(&ITalvex49::Set_StringForPrinting, Name);
    driver.set(&ITalvex49::Set_Price, Kopecks(item.price));
    driver.set(&ITalvex49::Set_Quantity, static_cast<double>(item.quantity) / 1000);
    driver.set(&ITalvex49::Set_Department, Department);
    // Copied so that a failed discount or charge can take the line out of the running total again.
    const auto before = device.FSum;
    AddLine(device, Kopecks(item.sum),
            device.FIsReturnCheck ? &ITalvex49::ReturnSale : &ITalvex49::Sale);

    device.Logger().Debug("Summ = {}", item.toItsAmount);
    if (item.toItsAmount == 0) return;
    device.SetUserPassword();
    // The driver gets the size without a sign, and the choice of Discount or Charge gives the
    // direction. AddLine below gets the signed value, so that a discount lowers FSum.
    driver.set(&ITalvex49::Set_Summ1, Kopecks(std::abs(item.toItsAmount)));
    SetTaxes(driver, taxes);
    driver.set(&ITalvex49::Set_StringForPrinting, "");
    try {
        AddLine(device, Kopecks(item.toItsAmount),
                item.toItsAmount < 0 ? &ITalvex49::Discount : &ITalvex49::Charge);
    } catch (...) {
        device.FSum = before;  // 1C sells the whole line again, which the closing then refuses
        throw;
    }
}

// The register's group for a rate; 0 for no tax.
int CheckTaxOld(const TDevice1C& device, float rate) {
    // Compared as whole hundredths of a percent, because float rates may differ in their last
    // digits: 20.0 becomes 2000. The first match counts, and index 0 is group 1. A rate that the
    // register does not have raises.
    const std::int64_t wanted = Round2(static_cast<double>(rate) * 100);
    if (wanted == 0) return 0;
    for (std::size_t i = 0; i < device.FTax.size(); ++i)
        if (Round2(static_cast<double>(device.FTax[i]) * 100) == wanted)
            return static_cast<int>(i) + 1;
    RaiseError(result::InvalidProperty, Format("%s (%.2f%%)", text::WrongTaxRate, rate));
}

void CountText(TDevice1C& device) {
    constexpr int lastNumber = 9999;
    int& number = device.FNonFiscalCheckNumber;
    // After 9999 comes 1, so 0 is not used again. The number is then written back under the
    // register's serial number.
    number = number == lastNumber ? 1 : number + 1;
    WriteCheckNumber(device.FSerialNumber, number);
}

using Payments = std::array<Currency, 16>;
using TaxSums = std::array<Currency, 12>;

// Writes the whole set of closing properties, including empty sums, zero discount and no tax
// groups. A value left from an earlier command would otherwise go into this receipt.
void SetClosing(const TMainObject& driver, const Payments& sums, int taxVariant,
                const TaxSums& taxes) {
    using I = ITalvex49;
    // In the order of TaxSums, whose size of twelve matches the table.
    constexpr HRESULT (I::*places[])(CURRENCY) = {
        &I::Set_TaxValue1, &I::Set_TaxValue2,  &I::Set_TaxValue3,  &I::Set_TaxValue4,
        &I::Set_TaxValue5, &I::Set_TaxValue6,  &I::Set_TaxValue7,  &I::Set_TaxValue8,
        &I::Set_TaxValue9, &I::Set_TaxValue10, &I::Set_TaxValue11, &I::Set_TaxValue12};
    driver.set(&I::Set_RoundingSumm, 0);
    SetSums(driver, sums);
    for (std::size_t i = 0; i < taxes.size(); ++i) driver.set(places[i], taxes[i]);
    driver.set(&I::Set_TaxType, TaxToBin(taxVariant));
    driver.set(&I::Set_StringForPrinting, "");
    driver.set(&I::Set_DiscountOnCheck, 0);
    SetTaxes(driver, {});
}

// A correction that the register has lost may have become a sale. It was asked what it has begun
// just now; some begin nothing before they close.
void CheckKind(const TDevice1C& device) {
    constexpr int receipt = 4, correction = 0x14;
    const int begun = device.Driver().get(&ITalvex49::Get_FNCurrentDocument);
    // Raises when the register has begun the opposite kind: 4 during a correction, 0x14 during a
    // sale. Other values pass, as they prove nothing.
    if (begun == (device.FIsCorrection ? receipt : correction))
        RaiseError(closedError, GetRes(text::ReceiptClosed));
}

// Nothing when the register does not tell any.
std::optional<Currency> Subtotal(TDevice1C& device) {
    // Uses run, which returns the code, because the outcomes need different treatment. A closed
    // receipt raises its own error, a code below Success goes to device.Check, and another refusal
    // means that there is no subtotal to be had.
    const int code = device.Driver().run(&ITalvex49::CheckSubTotal);
    if (code == refusal::ReceiptClosed) RaiseError(closedError, GetRes(text::ReceiptClosed));
    if (code < result::Success) device.Check(code);
    if (code != result::Success) return std::nullopt;
    return device.Driver().get(&ITalvex49::Get_Summ1);
}

// Closes whatever is open. A text document is fed and cut without regard to the sums; a fiscal
// receipt is first compared with the running total.
void CloseWhole(TDevice1C& device, FiscalDocument& receipt, const Payments& sums, int taxVariant,
                const TaxSums& taxes, HRESULT (ITalvex49::*closing)(LONG*),
                std::string_view failure = {}) {
    device.SetAdminPassword();
    device.CheckReceiptOpened();
    if (device.FIsFiscalCheck) {
        // The subtotal, if there is one, becomes the expected total by which the document can be
        // recognised should the answer to the closing be lost.
        receipt.ExpectTotal(CheckOwnReceipt(device));
        const CardPaysFor card(receipt.Call());
        // The check of the kind and the properties stand inside the closure, so that they come
        // directly before the closing command whenever Make runs it.
        const auto close = [&] {
            CheckKind(device);
            SetClosing(device.Driver(), sums, taxVariant, taxes);
            return device.Driver().run(closing);
        };
        receipt.Make(close, failure);
        device.WaitForPrinting();
    } else {
        device.FeedAndCut();
        CountText(device);
    }
    // Not reached on an exception. The flag then stays up and tells the callers that a receipt is
    // still open.
    device.FIsOpenedCheck = false;
}

// One that the register refuses to close is cancelled.
void CloseOrCancel(TDevice1C& device, FiscalDocument& receipt, const Payments& sums, int taxVariant,
                   const TaxSums& taxes, HRESULT (ITalvex49::*closing)(LONG*)) try {
    CloseWhole(device, receipt, sums, taxVariant, taxes, closing, text::ClosingFailed);
} catch (const EDriverError&) {
    // run gives back a code instead of raising, so a cancellation that fails does not take the
    // place of the error being rethrown.
    device.Driver().run(&ITalvex49::CancelCheck);
    throw;
}

// CloseCheck and CancelCheck describe the receipt in the same way, by kind, direction and
// FReceiptName. That is how the second finds what the first has closed. FReceiptName holds the
// time of opening, which sets apart two receipts with equal numbers.
FiscalDocument ClosingOf(TDevice1C& device) {
    return FiscalDocument(device,
                          {{fiscal::Receipt, fiscal::StrictForm}, device.FIsReturnCheck ? 2 : 1},
                          "CloseCheck", device.FReceiptName);
}

}  // namespace

void OpenCheck(TDevice1C& device, bool IsFiscalCheck, bool IsReturnCheck, bool CancelOpenedCheck,
               int& CheckNumber, int& SessionNumber) {
    Open(device, IsFiscalCheck, IsReturnCheck, CancelOpenedCheck, true, CheckNumber, SessionNumber);
}

// The kind of receipt and the values are checked before the register is addressed. The tax group
// is looked up before Register begins, so an unknown rate prints nothing. The other three groups
// are 0.
void PrintFiscalString(TDevice1C& device, std::string_view Name, double Quantity, double Price,
                       double Amount, int Department, float Tax) {
    CheckFiscal(device);
    const Item item(Quantity, Price, Amount);
    const TDevice1C::PortLock lock(device);
    device.SetAdminPassword();
    Register(device, Name, item, Department, {CheckTaxOld(device, Tax)});
}

// Takes the tax groups as 1C gives them, without looking up a rate.
void PrintFiscalString2(TDevice1C& device, std::string_view Name, double Quantity, double Price,
                        double Amount, int Department, int Tax1, int Tax2, int Tax3, int Tax4) {
    CheckFiscal(device);
    const Item item(Quantity, Price, Amount);
    const TDevice1C::PortLock lock(device);
    device.SetUserPassword();
    Register(device, Name, item, Department, {Tax1, Tax2, Tax3, Tax4});
}

void CloseCheck(TDevice1C& device, double Cash, double PayByCard, double PayByCredit,
                double PayType4, double DiscountOnCheck) {
    device.CheckReceiptOpened();
    // A text document has no payments, so the sums are not even checked.
    if (!device.FIsFiscalCheck) return CloseText(device, true);
    // The range check comes before the conversion, as a Currency could not hold a larger value.
    const Currency sums[] = {DoubleToCurrency(Checked(Cash, "Cash")),
                             DoubleToCurrency(Checked(PayByCard, "PayByCard")),
                             DoubleToCurrency(Checked(PayByCredit, "PayByCredit")),
                             DoubleToCurrency(Checked(PayType4, "PayType4"))};
    Checked(DiscountOnCheck, "DiscountOnCheck");

    const TMainObject& driver = device.Driver();
    const TDevice1C::PortLock lock(device);
    device.SetUserPassword();
    FiscalDocument receipt = ClosingOf(device);
    // If an earlier call closed this receipt and its answer was lost, there is nothing left to do
    // but lower the flag.
    if (!receipt.Exists()) {
        CheckPrinterRecOpened(device);
        // A register that tells no subtotal is closed without an expected total. Otherwise the
        // discount is taken into account first, since the subtotal does not include it.
        if (const auto subtotal = CheckOwnReceipt(device))
            receipt.ExpectTotal(closingTotal(*subtotal, DiscountOnCheck));
        receipt.PrintAndWait([&] {
            SetSums(driver, sums);
            driver.set(&ITalvex49::Set_StringForPrinting, "");
            driver.set(&ITalvex49::Set_DiscountOnCheck, DiscountOnCheck);
            SetTaxes(driver, {});
            return driver.run(&ITalvex49::CloseCheck);
        });
    }
    device.FIsOpenedCheck = false;
}

// One that was closed without an answer is a receipt that the customer has paid, however often 1C
// cancels it.
void CancelCheck(TDevice1C& device) {
    const TDevice1C::PortLock lock(device);
    // The error tells 1C that the receipt stands. The flag is lowered before it, because nothing
    // is open any more and the next receipt must not be blocked.
    if (device.FIsFiscalCheck && ClosingOf(device).Exists()) {
        device.FIsOpenedCheck = false;
        RaiseError(closedError, GetRes(text::ReceiptClosed));
    }
    device.CancelAnyCheck();
}

// Cancels a receipt that is in the way. The numbers are of no use to a text document and are
// dropped.
void OpenText(TDevice1C& device, bool withHeader) {
    int CheckNumber = 0, SessionNumber = 0;
    Open(device, false, false, true, withHeader, CheckNumber, SessionNumber);
}

void CloseText(TDevice1C& device, bool withFooter) {
    const TDevice1C::PortLock lock(device);
    device.SetUserPassword();
    device.CheckReceiptOpened();
    if (withFooter) device.PrintAndWait(&ITalvex49::FinishDocument);
    // Counted after the footer has been printed, so a document that fails there keeps its number
    // for the next one.
    CountText(device);
    device.FIsOpenedCheck = false;
}

// Opens the document, lets the caller print its lines and closes it. Whatever fails in between,
// the document does not stay open for this program.
void MakeText(TDevice1C& device, bool withHeader, bool withFooter, FunctionRef<void()> lines) try {
    OpenText(device, withHeader);
    lines();
    CloseText(device, withFooter);
} catch (...) {
    try {
        // The flag is down if the opening itself failed, and then there is nothing to cancel.
        if (device.FIsOpenedCheck) CancelCheck(device);
    } catch (const std::exception& error) {
        device.Logger().Error("The text document cannot be cancelled: {}", error.what());
        device.FIsOpenedCheck = false;
    }
    // Rethrows the error of the document. The one from the cancellation was dealt with in the
    // inner handler and does not replace it.
    throw;
}

void OpenCheckFN(TDevice1C& device, std::string_view CashierName, int RecType,
                 bool CancelOpenedCheck, int& CheckNumber, int& SessionNumber, bool Correction) {
    device.Logger().Debug("OpenCheckFN");
    const TMainObject& driver = device.Driver();
    const TDevice1C::PortLock lock(device);
    // The two numbers stay as the caller passed them. A session keeps its shift in
    // FSessionRegNumber for that reason.
    if (device.FSessionRegOpened) return;  // it is open already
    device.Do(&ITalvex49::GetShortECRStatus);
    if (CancelOpenedCheck) {
        if (driver.get(&ITalvex49::Get_ECRAdvancedMode) == submode::PaperIsBack)
            device.CheckStatus();
        device.CancelReceipt();
    } else {
        CheckReceiptClosed(device);
    }
    device.SetCashierPassword(CashierName);
    // 1C counts sale, sale return, purchase, purchase return from 1, while the register has
    // purchase before sale return: type 2 becomes 2, type 3 becomes 1. Types outside 1 to 4 leave
    // the driver's CheckType unchanged.
    constexpr int types[] = {sale, saleReturn, purchase, purchaseReturn};
    if (RecType >= 1 && RecType <= 4) driver.set(&ITalvex49::Set_CheckType, types[RecType - 1]);
    // Kept so that a sale that takes over a session's receipt can compare its own payment type.
    device.fRecType = RecType;
    if (Correction) {
        device.Do(&ITalvex49::FNOpenCheckCorrection);
    } else {
        device.SafeOpenCheck();
    }
    // Recorded after the register has opened the receipt; CheckKind relies on FIsCorrection at the
    // closing.
    device.FIsFiscalCheck = true;
    device.FIsCorrection = Correction;
    Begin(device, CheckNumber, SessionNumber);
}

// The four payments of the older standard go to Summ1 to Summ4. Unlike the two below, a refused
// closing cancels nothing here; the caller decides.
void CloseCheckFN(TDevice1C& device, const TPositions1C& p, FiscalDocument& receipt) {
    CloseWhole(device, receipt, {p.Cash, p.Payment1, p.Payment2, p.Payment3}, p.TaxVariant, {},
               &ITalvex49::FNCloseCheckEx);
}

void CloseCheckFN22(TDevice1C& device, const TPositions1C& p, FiscalDocument& receipt) {
    Payments sums = {p.Cash, p.ElectronicPayment};
    // Indexes count from 0, so 13 to 15 are Summ14 to Summ16. The places between them and the
    // first two stay zero.
    sums[13] = p.AdvancePayment;
    sums[14] = p.Credit;
    sums[15] = p.CashProvision;
    CloseOrCancel(device, receipt, sums, p.TaxVariant, {}, &ITalvex49::FNCloseCheckEx);
}

// The one closing here that brings its own tax sums; the others pass zeros. The payments take the
// same places as in standard 2.2.
void CloseCheckFN32(TDevice1C& device, const standard3::TPositions1C3& positions,
                    const TaxSums& taxes, FiscalDocument& receipt) {
    const standard3::TPayments& p = positions.Payments;
    Payments sums = {p.Cash, p.ElectronicPayment};
    sums[13] = p.PrePayment;
    sums[14] = p.PostPayment;
    sums[15] = p.Barter;
    CloseOrCancel(device, receipt, sums, positions.TaxVariant, taxes, &ITalvex49::FNCloseCheckEx4);
}

// The sign of Amount decides the direction and the register gets the size: -500 is expected on the
// counter of withdrawals and made as CashOutcome of 500. Zero counts as a deposit.
void MoveCash(TDevice1C& device, double Amount, std::string_view cashierName,
              std::string_view package, Paper paper) {
    Checked(Amount, "Amount");
    device.SetAdminPassword();
    const TDevice1C::PortLock lock(device);
    device.WaitForPrinting();
    constexpr int deposits = 155, withdrawals = 156;
    const Currency sum = DoubleToCurrency(std::fabs(Amount));
    FiscalDocument movement(device, {.total = sum, .counter = Amount < 0 ? withdrawals : deposits},
                            "CashInOutcome", package);
    // An earlier call has moved this money already, and moving it again would put the drawer out
    // by the same sum.
    if (movement.Exists()) return;
    CheckReceiptClosed(device);
    device.SetCashierPassword(cashierName);
    device.Driver().set(&ITalvex49::Set_Summ1, sum);
    // Must live until the movement has been printed, as its effect ends with the scope.
    const PrintGuard guard(device, paper);
    movement.PrintAndWait(Amount < 0 ? &ITalvex49::CashOutcome : &ITalvex49::CashIncome);
    device.WaitForPrinting();
}

void CashInOutcome(TDevice1C& device, double Amount) {
    if (device.IsElsewhere("CashInOutcome")) return;
    MoveCash(device, Amount, "", fmt::format("{}", Amount));
}

// Both the amount and the parameters go into the package text, so a call that differs in either is
// not taken for a repetition.
void CashInOutcome22(TDevice1C& device, std::string_view InputParameters, double Amount) {
    if (device.IsElsewhere("CashInOutcome")) return;
    device.Logger().Debug("{}", InputParameters);
    MoveCash(device, Amount, ParseInputParameters(InputParameters).CashierName,
             fmt::format("{} {}", Amount, InputParameters));
}

// Writes as many places as there are sums and leaves the later ones as they were. More than 16
// would run past the table; the callers here pass 4, 12 or 16.
void SetSums(const TMainObject& driver, std::span<const Currency> sums) {
    using I = ITalvex49;
    constexpr HRESULT (I::*places[])(CURRENCY) = {
        &I::Set_Summ1,  &I::Set_Summ2,  &I::Set_Summ3,  &I::Set_Summ4,
        &I::Set_Summ5,  &I::Set_Summ6,  &I::Set_Summ7,  &I::Set_Summ8,
        &I::Set_Summ9,  &I::Set_Summ10, &I::Set_Summ11, &I::Set_Summ12,
        &I::Set_Summ13, &I::Set_Summ14, &I::Set_Summ15, &I::Set_Summ16};
    for (std::size_t i = 0; i < sums.size(); ++i) driver.set(places[i], sums[i]);
}

// Any mode other than a closed shift counts as open, including that of an open receipt.
bool IsSessionOpened(TDevice1C& device) {
    device.Check(device.GetStatus());
    return device.Driver().get(&ITalvex49::Get_ECRMode) != mode::ShiftClosed;
}

void CheckReceiptClosed(TDevice1C& device) {
    // The flag is looked at first, and if it is up the register is not asked.
    if (device.FIsOpenedCheck || IsPrinterRecOpened(device))
        RaiseError(openError, GetRes(text::ReceiptOpen));
}

// When its answer is lost, the subtotal tells whether the line is in the receipt.
void AddLine(TDevice1C& device, Currency sum, HRESULT (ITalvex::*operation)(LONG*)) try {
    device.PrintAndWait(operation);
    // The sum is added after the command has succeeded, so FSum holds what the register has
    // confirmed.
    if (device.FSum) device.FSum->add(sum);
} catch (const EDriverError& error) {
    // A code from Success upwards is an answer from the register, so the line was refused and is
    // not in the receipt. Below it the answer was lost and the line may be there, which cannot be
    // decided without a running total.
    if (error.ErrorCode() >= result::Success || !device.FSum) throw;
    device.WaitForConnect();
    device.SetAdminPassword();
    const auto subtotal = Subtotal(device);
    // Without a subtotal, or with one that does not include the line, the first error goes on to
    // the caller, who may then register the line again.
    if (!subtotal || !device.FSum->has(sum, *subtotal)) throw;
    device.Logger().Debug("The line is in the receipt");
    device.FSum->add(sum);
}

void CheckFirstLine(TDevice1C& device) {
    const bool isFirst = device.FSum && device.FSum->isEmpty();
    // An empty total marks the first line, so the additional status request is made once per
    // receipt and not for each line.
    if (isFirst && device.FCapOpenCheck) CheckPrinterRecOpened(device);
}

std::optional<Currency> CheckOwnReceipt(TDevice1C& device) {
    const auto subtotal = Subtotal(device);
    // One that waits for paper tells the sum afterwards, and is not closed without.
    if (!subtotal && device.Driver().get(&ITalvex49::Get_ResultCode) == refusal::NoPaper)
        device.Check(refusal::NoPaper);
    // With no running total or no subtotal there is nothing to compare, and the receipt passes as
    // it is.
    if (!device.FSum || !subtotal || device.FSum->fits(*subtotal)) return subtotal;
    device.Logger().Error("The open receipt comes to {}, it is another one",
                          CurrencyToStr(*subtotal));
    // The register holds a receipt with other contents. It is cancelled before the error goes out,
    // so that it cannot be closed with these payments.
    CancelFailed(device);
    RaiseError(closedError, GetRes(text::ReceiptClosed));
}

// Tells two mistakes apart: no receipt at all, which CheckReceiptOpened reports, and a text
// document, which cannot take a fiscal line.
void CheckFiscal(const TDevice1C& device) {
    device.CheckReceiptOpened();
    if (!device.FIsFiscalCheck) RaiseError(openError, GetRes(text::NonFiscalOpen));
}

}  // namespace talvex::receipts
