#include <algorithm>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/sales/Sales.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/Tags.h"
#include "fiscaldata/TagValue.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"

namespace talvex::sales {

namespace {

constexpr std::size_t barCodeSize = 5, itemNameLength = 128, closingTextLength = 64;
constexpr std::uint32_t lostLinkTimeout = 15'000;  // ms

// The number of a bar code. Thirteen digits mostly do not fit the field; the last of them is a
// check digit, which the others give.
std::int64_t barCodeNumber(const std::string& barCode) {
    constexpr std::int64_t most = (std::int64_t{1} << 8 * barCodeSize) - 1;
    constexpr std::size_t digits = 13;
    const std::string_view text = trim(barCode);
    auto number = textToInteger(text);
    if (!number) RaiseError(result::OtherFailure, "'" + barCode + "' is not a valid integer value");
    if (*number > most && text.size() == digits) *number /= 10;
    if (*number < 0 || *number > most) throw InvalidProperty("BarCode");
    return *number;
}

// What an item says beyond the fields of its command.
std::vector<Command> itemTags(TFiscalPrinter& p) {
    std::vector<Command> commands;
    const auto add = [&](const TTLVTag& tag) {
        commands.push_back(p.Cmd(0xFF4D).Password().Data(GetBinData(tag)));
    };
    if (p.MeasureUnit != 0) {
        p.Log().Debug("FNOperation Additional Tag: 2108");
        add(MakeMeasureUnitTag(p.MeasureUnit));
    }
    if (p.DivisionalQuantity) {
        p.Log().Debug("FNOperation Additional Tag: 1293, 1294");
        std::ranges::for_each(MakeFractionTags(p.Numerator, p.Denominator), add);
    }
    return commands;
}

Command discountedItem(TFiscalPrinter& p, std::uint16_t code) {
    Command command = p.Cmd(code).Password().Byte(p.CheckType).Quantity();
    command.Money(p.Price).Money(p.DiscountValue).Money(p.ChargeValue);
    return command;
}

Command fiscalClosing(TFiscalPrinter& p, std::uint16_t operation, int taxValues) {
    Command command = p.Cmd(operation).Password().Summs(16).Byte(p.RoundingSumm);
    command.TaxValues(taxValues).Byte(p.TaxType);
    return command.TextUpTo(p.StringForPrinting, closingTextLength);
}

// The host is told how the closing went, whatever happens while the receipt is printed.
int closeFiscalReceipt(TFiscalPrinter& p, const Command& closing) {
    if (closing.failure()) return p.HandleException(*closing.failure());
    int code = p.SendAuth(closing);
    code = p.endReceipt(ReceiptEnd::Closed, code, static_cast<std::uint32_t>(p.DocumentNumber));
    p.ConnectionTimeout = lostLinkTimeout;
    if (code < result::Success) return code;  // whoever wants to know it asks for the document
    const Kept outcome(p.ResultCode, p.ResultCodeDescription, p.FECRInput, p.FECROutput);
    if (p.letPrinterFinish() != result::Success)
        p.Log().Error("WaitForPrinting Error: \"{}\"", p.ResultCodeDescription);
    return code;
}

int buildCorrection(TFiscalPrinter& p, std::uint16_t code, int summs) {
    Command command = p.Cmd(code).Password().Byte(p.CorrectionType).Byte(p.CalculationSign);
    return p.endReceipt(ReceiptEnd::Corrected,
                        p.sendInSession(command.Summs(summs).Byte(p.TaxType), true));
}

}  // namespace

int FNOperation(TFiscalPrinter& p) try {
    p.UpdateStringForPrinting();
    const Command item = p.Cmd(0xFF46)
                             .Password()
                             .Byte(p.CheckType)
                             .Quantity6()
                             .Money(p.Price)
                             .OptionalMoney(p.Summ1, p.Summ1Enabled)
                             .OptionalMoney(p.TaxValue, p.TaxValueEnabled)
                             .TaxBits()
                             .Byte(p.Department)
                             .Byte(p.PaymentTypeSign)
                             .Byte(p.PaymentItemSign)
                             .TextUpTo(p.StringForPrinting, itemNameLength);
    if (item.failure()) throw *item.failure();
    const std::vector<Command> tags = itemTags(p);
    const bool tagsComeFirst = p.GetPrinterModel().GetCapVarnok();

    if (const int code = shifts::SafeOpenSession(p)) return code;
    // The item waits for the texts ahead of it as its tags wait for the item: a host that is told
    // of a busy register cannot know which of them it has refused.
    if (!tagsComeFirst)
        if (const int code = p.whenPrinted(item)) return code;
    for (const Command& tag : tags)
        if (const int code = p.whenPrinted(tag))
            return tagsComeFirst ? code : p.failBehindItem(code);
    return tagsComeFirst ? p.whenPrinted(item) : result::Success;
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int FNDiscountOperation(TFiscalPrinter& p) try {
    p.UpdateStringForPrinting();
    Command command = discountedItem(p, 0xFF0D);
    command.Byte(p.Department).TaxBits().Number(barCodeNumber(p.BarCode), barCodeSize);
    // Two texts, each with a zero byte behind it.
    const auto room = [&] { return Command::Longest - command.bytes().size(); };
    command.TextUpTo(p.StringForPrinting, room() - 2).Number(0, 1);
    command.TextUpTo(p.DiscountName, room() - 1).Number(0, 1);
    return p.sendInSession(command);
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int FNDiscountTaxOperation(TFiscalPrinter& p) try {
    constexpr std::size_t textSize = 215;
    Command command = discountedItem(p, 0xFF44);
    command.Money(p.TaxValue).Byte(p.Department).TaxBits();
    command.Number(barCodeNumber(p.BarCode), barCodeSize).Text(p.StringForPrinting, textSize);
    return p.sendInSession(command);
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int FNDiscountChargeRN(TFiscalPrinter& p) {
    return p.whenPrinted(p.Cmd(0xFF4B)
                             .Password()
                             .Money(p.DiscountValue)
                             .Money(p.ChargeValue)
                             .TaxBits()
                             .TextUpTo(p.StringForPrinting, itemNameLength));
}

int FNCloseCheckEx(TFiscalPrinter& p) { return closeFiscalReceipt(p, fiscalClosing(p, 0xFF45, 6)); }
int FNCloseCheckEx3(TFiscalPrinter& p) {
    return closeFiscalReceipt(p, fiscalClosing(p, 0xFF76, 10));
}
int FNCloseCheckEx4(TFiscalPrinter& p) {
    return closeFiscalReceipt(p, fiscalClosing(p, 0xFF78, 12));
}

int FNCloseCheckMdlp(TFiscalPrinter& p) {
    const Command closing = fiscalClosing(p, 0xFF45, 6);
    if (closing.failure()) return p.HandleException(*closing.failure());
    if (const int code = storage::FNSendUserAttribute(p)) return code;
    return closeFiscalReceipt(p, closing);
}

int FNOpenCheckCorrection(TFiscalPrinter& p) {
    constexpr int correction = 0x80;
    if (p.CheckType < 0 || p.CheckType > 0xFF) return p.InvalidParam("CheckType");
    return p.beginReceipt(
        p.sendInSession(p.Cmd(0x8D).Password().Number(p.CheckType | correction, 1)));
}

int FNBeginCorrectionReceipt(TFiscalPrinter& p) {
    return p.sendInSession(p.Cmd(0xFF35).Password());
}

int FNBuildCorrectionReceipt(TFiscalPrinter& p) {
    return p.endReceipt(
        ReceiptEnd::Corrected,
        p.sendInSession(p.Cmd(0xFF36).Password().Money(p.Summ1).Byte(p.CheckType), true));
}

int FNBuildCorrectionReceipt2(TFiscalPrinter& p) { return buildCorrection(p, 0xFF4A, 12); }
int FNBuildCorrectionReceipt3(TFiscalPrinter& p) { return buildCorrection(p, 0xFF77, 16); }
int FNBuildCorrectionReceipt4(TFiscalPrinter& p) { return buildCorrection(p, 0xFF79, 18); }

int Annulment(TFiscalPrinter& p) {
    return p.whenPrinted(p.Cmd(0x55).Password().Long(p.DocumentNumber).Summs(1, 6));
}

int AnnulmentRB(TFiscalPrinter& p) {
    return p.whenPrinted(p.Cmd(0x56).Password().Long(p.DocumentNumber).Summs(4, 6));
}

int CloseCheckBel(TFiscalPrinter& p) {
    Command command = p.Cmd(0x57).Password().Summs(4);
    command.Money(p.DiscountValue).Money(p.ChargeValue).Percent(p.DiscountOnCheck);
    if (p.UseTaxDiscountBel)
        command.Money(p.Discount1).Money(p.Discount2).Money(p.Discount3).Money(p.Discount4);
    return p.endReceipt(ReceiptEnd::Closed, p.whenPrinted(command));
}

}  // namespace talvex::sales
