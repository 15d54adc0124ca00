/*
 * Puts the arguments of a command into the main object's properties and then runs it, so a
 * property has to be set before the call and an answer read after it. Text goes from PrintText
 * through PrintText2 to PrintStringWithWrap, which prints it piece by piece. The text functions
 * and PrintLogo take no port lock themselves. Shift opening and closing go through FiscalDocument,
 * which finds the document that an earlier run of the same call has made.
 */
#include "onec/device/Printing1C.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/DriverError.h"
#include "foundation/PrinterModel.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "onec/Texts1C.h"
#include "onec/device/FiscalDocument.h"
#include "onec/receipts/Receipts1C.h"

namespace talvex::printing {

namespace {

// Whether the text was that operation.
bool PrintAdjustment(TDevice1C& device, std::string_view text, bool isDiscount) {
    // Behind the tag the parts are counted from 0: "&discount;10;1;0;0;0;Card" gives the sum 10,
    // the tax groups 1, 0, 0, 0 and the name "Card".
    const std::string_view tag = isDiscount ? "&discount;" : "&charge;";
    const auto operation = isDiscount ? &ITalvex49::Discount : &ITalvex49::Charge;
    if (!text.starts_with(tag)) return false;
    text.remove_prefix(tag.size());
    const TMainObject& driver = device.Driver();
    const Currency sum = StrToCurrency(GetString(text, 0, ";"));
    driver.set(&ITalvex49::Set_Summ1, sum);
    driver.set(&ITalvex49::Set_Tax1, GetInteger(text, 1, ";"));
    driver.set(&ITalvex49::Set_Tax2, GetInteger(text, 2, ";"));
    driver.set(&ITalvex49::Set_Tax3, GetInteger(text, 3, ";"));
    driver.set(&ITalvex49::Set_Tax4, GetInteger(text, 4, ";"));
    driver.set(&ITalvex49::Set_StringForPrinting, GetString(text, 5, ";"));
    // The command gets the amount as it was written, but AddLine gets a discount with a minus: 10
    // becomes -10.
    receipts::AddLine(device, isDiscount ? Currency{-sum.units} : sum, operation);
    return true;
}

// The search goes on from the blank just put in, which cannot match again, so the loop ends.
std::string WithPlainBlanks(std::string_view text) {
    constexpr std::string_view noBreakSpace = "\u00A0";
    std::string plain(text);
    for (std::size_t at = 0; (at = plain.find(noBreakSpace, at)) != std::string::npos;)
        plain.replace(at, noBreakSpace.size(), " ");
    return plain;
}

// At least 1, since a negative length would become a huge unsigned number and 0 would leave no
// room for a character.
std::size_t Width(const TDevice1C& device) {
    return static_cast<std::size_t>(std::max(device.FLineLength, 1));
}

// The dot width is a reference into the device's parameters, so a corrected value stays there for
// later codes: 2 or 9 becomes 5, while 3 to 8 are kept.
void PrintQRCode(TDevice1C& device, std::string_view BarCode) {
    constexpr int least = 3, most = 8, usual = 5;
    constexpr int lines = 200, qrCode = 3;
    int& dot = device.Params.QRCodeDotWidth;
    device.Logger().Debug("QRCodeDotWidth: {}", dot);
    if (dot < least || dot > most) dot = usual;

    const TMainObject& driver = device.Driver();
    driver.set(&ITalvex49::Set_BarcodeFirstLine, 1);
    driver.set(&ITalvex49::Set_LineNumber, lines);
    driver.set(&ITalvex49::Set_BarcodeType, qrCode);
    driver.set(&ITalvex49::Set_BarCode, BarCode);
    driver.set(&ITalvex49::Set_BarcodeParameter1, 0);
    driver.set(&ITalvex49::Set_BarcodeParameter2, 0);
    driver.set(&ITalvex49::Set_BarcodeParameter3, dot);
    driver.set(&ITalvex49::Set_BarcodeParameter4, 0);
    driver.set(&ITalvex49::Set_BarcodeParameter5, 0);
    driver.set(&ITalvex49::Set_DelayedPrint, false);
    device.Do(&ITalvex49::LoadAndPrint2DBarcode);
    std::this_thread::sleep_for(std::chrono::milliseconds(300));  // registers draw it meanwhile
}

// The lock is taken before the report is built, because its constructor sets the administrator's
// password in place of the user's and may already question the register. The package is empty, so
// two openings count as the same call until ForgetTold. The model that begins its shift itself is
// left before a call is noted for it.
void BeginShift(TDevice1C& device) {
    constexpr int modelThatBeginsItself = 6;
    const TDevice1C::PortLock lock(device);
    device.SetUserPassword();
    if (device.GetModelID() == modelThatBeginsItself) return;
    FiscalDocument report(device, {{fiscal::ShiftOpening}}, "OpenShift", "");
    if (!report.Exists()) report.PrintAndWait(&ITalvex49::OpenSession);
}

}  // namespace

// The first tag that matches ends the matter: such a text changes the receipt and is not printed
// as a line.
void PrintText(TDevice1C& device, std::string_view text, bool wrap) {
    if (PrintAdjustment(device, text, false) || PrintAdjustment(device, text, true)) return;
    PrintText2(device, text, wrap);
}

void PrintText2(TDevice1C& device, std::string_view text, bool wrap) {
    const TMainObject& driver = device.Driver();
    driver.set(&ITalvex49::Set_CarryStrings, false);
    driver.set(&ITalvex49::Set_DelayedPrint, false);
    driver.set(&ITalvex49::Set_UseReceiptRibbon, true);
    driver.set(&ITalvex49::Set_UseJournalRibbon, true);
    // The lines below are views into this string, so it has to outlive the loop. An empty text
    // becomes one blank.
    const std::string plain = WithPlainBlanks(text.empty() ? " " : text);
    // Without wrap a line is shortened first: at a width of 40, a line of 100 characters loses its
    // last 60.
    for (const std::string_view line : linesOf(plain))
        PrintStringWithWrap(device, wrap ? line : left(line, Width(device)));
}

void PrintNonFiscalString(TDevice1C& device, std::string_view TextString) {
    PrintText(device, TextString, true);
}

// An empty line is printed as a blank, so it still takes its place on the paper. The font is set
// again before each part, which therefore does not depend on what the last command left in the
// main object.
void PrintStringWithWrap(TDevice1C& device, std::string_view line) {
    for (const std::string_view part : cutIntoLines(line.empty() ? " " : line, Width(device))) {
        device.Driver().set(&ITalvex49::Set_FontType, device.Params.CheckFontNumber);
        device.PrintString(part);
    }
}

void PrintBarCode(TDevice1C& device, std::string_view BarcodeType, std::string_view BarCode) {
    const TMainObject& driver = device.Driver();
    const TDevice1C::PortLock lock(device);
    // The type is compared exactly, so "ean13" or an empty one ends in the last branch.
    if (BarcodeType == "EAN13") {
        driver.set(&ITalvex49::Set_BarCode, BarCode);
        // Run for its code instead of through Do, because one refusal is let through: a register
        // that does not know the command prints no barcode and the call still succeeds.
        const int code = device.whenPrinted([&] { return driver.run(&ITalvex49::PrintBarCode); });
        if (code != refusal::UnknownCommand) device.Check(code);
    } else if (BarcodeType == "QR") {
        PrintQRCode(device, BarCode);
    } else {
        driver.set(&ITalvex49::Set_StringForPrinting, text::BarcodeFailed);
        driver.set(&ITalvex49::Set_FontType, device.Params.CheckFontNumber);
        device.Do(&ITalvex49::PrintString);
        device.WaitForPrinting();
    }
}

void PrintLogo(TDevice1C& device) {
    constexpr int highest = 1200;
    // Checked before any property is set, so a size of 0 or 1201 never reaches the register.
    if (device.FLogoSize < 1 || device.FLogoSize > highest)
        RaiseError(result::InvalidProperty, GetRes(text::InvalidLogoSize));
    const int first = TDevice1C::NumberOf(device.ModelParam(mpFirstDrawLine));
    device.Driver().set(&ITalvex49::Set_FirstLineNumber, first);
    device.Driver().set(&ITalvex49::Set_LastLineNumber, first + device.FLogoSize - 1);
    const int code = device.Driver().run(&ITalvex49::DrawEx);
    if (code == refusal::UnknownCommand) RaiseError(result::NotSupported, GetRes(text::NoLogos));
    device.Check(code);
}

// The new parameters replace the device's own, and the old connection is closed before they are
// applied. LogoSize keeps the caller's value when a step raises.
void LoadLogo(TDevice1C& device, const TValuesArray& ValuesArray, std::string_view LogoFileName,
              bool CenterLogo, int& LogoSize, std::string& AdditionalDescription) {
    AdditionalDescription = text::LogoLoaded;
    device.Logger().Debug("LoadLogo {}", ValuesArray.ToStr(false, ArrayLayout::Logo));
    T1CDriverParams params = ValuesArray.Read(ArrayLayout::Logo);
    params.AdminPassword = params.UserPassword;  // the array has only this one
    device.SetParams(params);

    const TMainObject& driver = device.Driver();
    device.Do(&ITalvex49::Disconnect);
    device.ApplyDeviceParams();
    device.SetUserPassword();
    const TDevice1C::PortLock lock(device);
    driver.set(&ITalvex49::Set_FileName, LogoFileName);
    driver.set(&ITalvex49::Set_CenterImage, CenterLogo);
    device.Do(&ITalvex49::LoadImage);
    LogoSize = driver.get(&ITalvex49::Get_LastLineNumber) -
               driver.get(&ITalvex49::Get_FirstLineNumber) + 1;
}

// This report goes to the device without a FiscalDocument, so a repeated call prints it again.
void PrintXReport(TDevice1C& device) {
    if (device.IsElsewhere("PrintXReport")) return;
    device.Logger().Debug("PrintXReport");
    receipts::CheckReceiptClosed(device);
    const TDevice1C::PortLock lock(device);
    device.SetAdminPassword();
    device.PrintAndWait(&ITalvex49::PrintReportWithoutCleaning);
}

void PrintZReport(TDevice1C& device) {
    if (device.IsElsewhere("PrintZReport")) return;
    device.Logger().Debug("PrintZReport");
    receipts::CheckReceiptClosed(device);
    const TDevice1C::PortLock lock(device);
    device.SetAdminPassword();
    // When the answer to an earlier closing was lost, Exists finds that document and the shift is
    // not closed a second time. The lock is declared first, so it is released only after the
    // report is gone.
    FiscalDocument report(device, {{fiscal::ShiftClosing}}, "PrintZReport", "");
    if (!report.Exists()) report.PrintAndWait(&ITalvex49::PrintReportWithCleaning);
}

// Looks at IsElsewhere but not for an open receipt; OpenShift does the reverse. Both then share
// BeginShift.
void OpenSession(TDevice1C& device) {
    if (!device.IsElsewhere("OpenSession")) BeginShift(device);
}

void OpenShift(TDevice1C& device) {
    receipts::CheckReceiptClosed(device);
    BeginShift(device);
}

void CheckPrintingStatus(TDevice1C& device) {
    const TDevice1C::PortLock lock(device);
    device.SetUserPassword();
    device.Check(device.GetStatus());
    // GetStatus has to come first, as the submode is read from the status it has just fetched.
    const int submode = device.Driver().get(&ITalvex49::Get_ECRAdvancedMode);
    if (submode::lacksPaper(submode)) RaiseError(refusal::NoPaper, GetRes(text::NoPaper));
    // Paper that is back does not end the interruption: the same code is raised with another text
    // until ContinuePrinting has done its work.
    if (submode == submode::PaperIsBack) RaiseError(refusal::NoPaper, GetRes(text::StillPrinting));
}

void ContinuePrinting(TDevice1C& device) {
    const TDevice1C::PortLock lock(device);
    device.SetUserPassword();
    device.Check(device.GetStatus());
    // Nothing is sent in any other submode, also while the paper is still lacking.
    if (device.Driver().get(&ITalvex49::Get_ECRAdvancedMode) != submode::PaperIsBack) return;
    device.Do(&ITalvex49::ContinuePrint);
    device.WaitForPrinting();
}

int GetLineLength(TDevice1C& device) {
    constexpr int usual = 40;
    // With either of these enabled the answer is 40, without a lock or a question to the register.
    if (device.Params.KgKKTEnabled || device.Params.ODEnabled) return usual;
    const TDevice1C::PortLock lock(device);
    return device.MeasureLine(device.Params.CheckFontNumber);
}

void OpenCashDrawer(TDevice1C& device, int CashDrawerID) {
    if (device.IsElsewhere("OpenCashDrawer")) return;
    const TDevice1C::PortLock lock(device);
    device.SetUserPassword();
    device.Driver().set(&ITalvex49::Set_DrawerNumber, CashDrawerID);
    device.Do(&ITalvex49::OpenDrawer);
}

void DeviceControl(TDevice1C& device, std::string_view TxData, std::string& RxData) {
    RxData.clear();
    const TDevice1C::PortLock lock(device);
    device.Driver().set(&ITalvex49::Set_TransferBytes, TxData);
    // Forgotten before the command runs, so it stays forgotten when that fails; FiscalDocument
    // then no longer recognizes an open receipt by its sum.
    device.FSum.reset();  // nobody knows what the command does to a receipt
    device.Do(&ITalvex49::ExchangeBytes);
    RxData = device.Driver().get(&ITalvex49::Get_TransferBytes);
}

void DeviceControlHEX(TDevice1C& device, std::string_view TxData, std::string& RxData) {
    RxData.clear();
    std::string answer;
    // The hex digits become bytes and these become text in the ANSI code page, which is what
    // DeviceControl takes: "1B40" is two bytes. The answer goes the same way back.
    DeviceControl(device, decode(HexToStr(TxData), AnsiPage), answer);
    RxData = StrToHex(encode(answer, AnsiPage));
}

}  // namespace talvex::printing
