/*
 * Checks marking codes with the register, passes on the decision about them, and binds them to
 * items that are sold. A check leaves its code waiting, noted in checkAwaitsDecision, until Accept
 * or Decline goes through; encryption is refused meanwhile. Check and CheckQuantity differ only in
 * where their tags come from, and Bind and SellMedicine share the steps that bind a code. After a
 * check or a binding the scanner can be shown the outcome, which takes two steps: GetScannerStatus
 * fetches it and ShowScannerStatus hands it over.
 */
#include "commands/marking/Marking.h"

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/marking/CodeText.h"
#include "commands/marking/MarkingState.h"
#include "commands/sales/Sales.h"
#include "commands/storage/Tags.h"
#include "fiscaldata/TagValue.h"
#include "foundation/BinUtils.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex::marking {

namespace {

// The length of a code is sent in one byte.
constexpr std::size_t longestCode = 255;

// As the fiscal storage wants it: a number of 12 digits is one of 13 that lacks its first zero.
Bytes codeOf(const TFiscalPrinter& p, std::size_t most, std::string_view name) {
    constexpr std::size_t shortNumber = 12;
    if (lengthOf(p.BarCode) > most) throw InvalidProperty(name);
    Bytes code = encodeExactly(p.BarCode, AnsiPage, name);
    if (code.size() == shortNumber) code.insert(code.begin(), '0');
    return code;
}

// What the last check found, for the cashier to see.
int showStatus(TFiscalPrinter& p) {
    // Does nothing unless the host has switched it on. The status must be fetched first, because
    // ShowScannerStatus passes on what MCScannerStatusHex holds.
    if (!p.MCScannerAutoSendMCStatus) return result::Success;
    if (const int code = GetScannerStatus(p)) return code;
    return ShowScannerStatus(p);
}

// A code that nobody has decided upon keeps some registers from checking others. The answer about
// it may have been lost, or the program that has asked.
bool declineWaiting(TFiscalPrinter& p) try {
    // Execute throws when the register refuses, which here means that there was nothing to
    // decline. The caller then keeps its first error.
    p.Execute(p.Cmd(0xFF69).Password().Number(0, 1));
    return true;
} catch (const std::exception& error) {
    p.Log().Debug("No marking code is waiting: {}", error.what());
    return false;
}

int check(TFiscalPrinter& p, const Bytes& tags) {
    constexpr int withUpdateService = 0x80;
    const Bytes barCode = codeOf(p, longestCode, "BarCode");
    // Statuses 1 to 6 are valid, and so is any value whose low byte is 0xFF: both 255 and -1 pass,
    // and both are sent as that byte.
    const bool knownStatus =
        (p.ItemStatus >= 1 && p.ItemStatus <= 6) || (p.ItemStatus & 0xFF) == 0xFF;
    if (!knownStatus) throw InvalidProperty("ItemStatus");
    if (p.CheckItemMode != 0) throw InvalidProperty("CheckItemMode");
    // The length of the tags has one byte in the command.
    if (tags.size() > 0xFF) RaiseError(result::TLVTooLong, GetRes(text::TLVTooLong));

    const Command command = p.Cmd(0xFF61)
                                .Password()
                                .Number(p.ItemStatus, 1)
                                .Number(p.MCCheckWithOSU ? withUpdateService : 0, 1)
                                .Number(std::ssize(barCode), 1)
                                .Number(std::ssize(tags), 1)
                                .Data(barCode)
                                .Data(tags);
    int code = p.whenPrinted(command);
    // Tried once more, and only if a waiting code really was declined; otherwise the first error
    // is returned. Codes below success do not lead here.
    if (code > result::Success && declineWaiting(p)) code = p.Send(command);
    if (code != result::Success) return code;
    // Set before the scanner is shown anything: if that fails, its error is returned, but the
    // register has the code and still needs a decision.
    p.Marking().checkAwaitsDecision = true;
    reportCode(p, CodeUse::Checked, tags);
    return showStatus(p);
}

// Nothing for goods that are sold whole.
Bytes quantityTags(const TFiscalPrinter& p) {
    constexpr int quantity = 1023, fraction = 1291, quantityLength = 8;
    TTLVTags fractions;
    // Made before the status is looked at, so whatever MakeFractionTags refuses stops the check
    // for goods sold whole as well.
    if (p.DivisionalQuantity) fractions = MakeFractionTags(p.Numerator, p.Denominator);
    const bool soldInParts = p.ItemStatus == 2 || p.ItemStatus == 4 || p.ItemStatus == 6;
    if (!soldInParts) return {};
    TTLVTags tags = {MakeMeasureUnitTag(p.MeasureUnit),
                     MakeTag(quantity, {.TagType = TTagType::ttFVLND,
                                        .FVLNDValue = p.DivisionalQuantity ? 1 : p.Quantity,
                                        .ValueLength = quantityLength})};
    if (p.DivisionalQuantity) {
        tags.push_back(MakeTag(fraction, {.TagType = TTagType::ttSTLV}));
        tags.back().Items = std::move(fractions);
    }
    return GetBinData(tags);
}

int decide(TFiscalPrinter& p, int decision) {
    const int code = p.whenPrinted(p.Cmd(0xFF69).Password().Number(decision, 1));
    // If the register did not take the decision, the code goes on waiting and the caller can
    // repeat it.
    if (code == result::Success) p.Marking().checkAwaitsDecision = false;
    return code;
}

// Only builds the command, so that a barcode can be refused while nothing has been sent yet. The
// limit is 248 here, not the 255 of a check.
Command binding(TFiscalPrinter& p) {
    constexpr std::size_t longest = 248;
    constexpr int withUpdateService = 0xFF;
    const Bytes barCode = codeOf(p, longest, "Barcode");
    Command command = p.Cmd(0xFF67).Password().Number(std::ssize(barCode), 1).Data(barCode);
    if (p.MCOSUSign) command.Number(withUpdateService, 1);
    return command;
}

// Once the register has the code, nothing here is a failure: the host would bind it twice.
int bind(TFiscalPrinter& p, const Command& command) {
    // Copied first, because the answer to the command may replace TLVData before the code is
    // reported.
    const Bytes tags = p.TLVData;
    if (const int code = p.whenPrinted(command)) return code;
    reportCode(p, CodeUse::Sold, tags);
    // Showing the status runs commands of its own, which would overwrite the result of the
    // binding. A failure there is only logged.
    const Kept outcome(p.ResultCode, p.ResultCodeDescription, p.FECRInput, p.FECROutput);
    if (showStatus(p) != result::Success)
        p.Log().Error("MCScannerSendMCStatus: {}", p.ResultCodeDescription);
    return result::Success;
}

}  // namespace

// Tags that have gone out already, or that the register has answered, belong to something else.
int Check(TFiscalPrinter& p) try {
    // SellMedicine notes the tags it sends in FUsedTLVData, so the same bytes are not sent again
    // with the next check.
    return check(p, p.TLVData == p.FUsedTLVData ? Bytes() : p.TLVData);
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int CheckQuantity(TFiscalPrinter& p) try {
    return check(p, quantityTags(p));
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int Accept(TFiscalPrinter& p) { return decide(p, 1); }
int Decline(TFiscalPrinter& p) { return decide(p, 0); }
int ClearBuffer(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFF69).Password().Number(2, 1)); }

int Bind(TFiscalPrinter& p) try {
    return bind(p, binding(p));
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int BindLoaded(TFiscalPrinter& p) try {
    if (lengthOf(p.BarCode) > longestCode) throw InvalidProperty("BarCode");
    // The code is taken as it stands: no zero is put before 12 digits, as codeOf does for Bind.
    const Bytes barCode = encodeExactly(p.BarCode, AnsiPage, "BarCode");
    const Command command = p.Cmd(0xFF67).Password().Number(std::ssize(barCode), 1);
    const Bytes tags = p.TLVData;
    // The command itself carries only the length; the code goes to sendLoaded beside it.
    const int code = p.sendLoaded(barCode, command);
    if (code == result::Success) reportCode(p, CodeUse::Sold, tags);
    return code;
} catch (const std::exception& error) {
    return p.HandleException(error);
}

// All that can be refused is refused before the item is sold.
int SellMedicine(TFiscalPrinter& p) try {
    constexpr int itemAttribute = 1191, longestAttribute = 64;
    // The tag is made through the host's own tag properties, which keep these values afterwards.
    p.TagNumber = itemAttribute;
    p.TagType = static_cast<std::int32_t>(TTagType::ttString);
    p.TagValueStr = left(p.UserAttributeValue, longestAttribute);
    if (const int code = storage::GetTagAsTLV(p)) return code;
    p.FUsedTLVData = p.TLVData;
    const Command attribute = p.Cmd(0xFF4D).Password().Data(p.TLVData);
    // Built before the sale, since a refused barcode throws here. After FNOperation the item is on
    // the receipt, so later failures go through failBehindItem.
    const Command code = binding(p);

    if (const int failure = sales::FNOperation(p)) return failure;
    if (const int failure = p.whenPrinted(attribute)) return p.failBehindItem(failure);
    if (const int failure = bind(p, code)) return p.failBehindItem(failure);
    return result::Success;
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int ConfirmNotificationRead(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xFF73).Password().Number(p.NotificationNumber, 4).Word(p.CheckSum));
}

// A 0 would let goods pass that nobody has checked.
int CheckAtServer(TFiscalPrinter& p) { return p.NotSupported(); }

int GetScannerStatus(TFiscalPrinter& p) {
    const int code = p.Send(p.Cmd(0xFE0B).Number(0, 4));
    if (code == result::Success) p.Log().Debug("MCScannerStatus: {}", p.MCScannerStatusHex);
    return code;
}

int AgreeScannerKey(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xFE0C).Data(HexToStr(p.MCScannerKeyHex)));
}

int ShowScannerStatus(TFiscalPrinter& p) {
    IMarkingScanner* scanner = p.Marking().scanner;
    // The scanner is optional, and without one the host is told that the call is not supported.
    if (!scanner) return p.NotSupported();
    return p.guarded([&] {
        p.Log().Debug("MCScannerSendMCStatus {}", p.MCScannerStatusHex);
        scanner->SendMCStatus(p.MCScannerComNumber, HexToStr(p.MCScannerStatusHex));
    });
}

}  // namespace talvex::marking
