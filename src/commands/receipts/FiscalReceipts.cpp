// Receipts by the commands of the fiscal storage, whose documents go to the tax office: items,
// closing, corrections. Whatever can be refused is refused before a shift opens or a byte goes out.

#include <algorithm>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/marking/MarkingState.h"
#include "commands/shifts/Shifts.h"
#include "fiscaldata/TagValue.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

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

}  // namespace

int TFiscalPrinter::sendInSession(const Command& command, bool isAuthorized) {
    if (command.failure()) return HandleException(*command.failure());
    if (const int code = shifts::SafeOpenSession(*this)) return code;
    return isAuthorized ? SendAuth(command) : whenPrinted(command);
}

// What an item says beyond the fields of its command.
std::vector<Command> TFiscalPrinter::itemTags() {
    std::vector<Command> commands;
    const auto add = [&](const TTLVTag& tag) {
        commands.push_back(Cmd(0xFF4D).Password().Data(GetBinData(tag)));
    };
    if (MeasureUnit != 0) {
        logger_.Debug("FNOperation Additional Tag: 2108");
        add(MakeMeasureUnitTag(MeasureUnit));
    }
    if (DivisionalQuantity) {
        logger_.Debug("FNOperation Additional Tag: 1293, 1294");
        std::ranges::for_each(MakeFractionTags(Numerator, Denominator), add);
    }
    return commands;
}

// A cashier who only reads what is wrong would sell the item again.
int TFiscalPrinter::failBehindItem(int code) {
    return setResult(code, Format(GetRes(text::ItemIsInReceipt), ResultCodeDescription));
}

int TFiscalPrinter::FNOperation() try {
    UpdateStringForPrinting();
    const Command item = Cmd(0xFF46)
                             .Password()
                             .Byte(CheckType)
                             .Quantity6()
                             .Money(Price)
                             .OptionalMoney(Summ1, Summ1Enabled)
                             .OptionalMoney(TaxValue, TaxValueEnabled)
                             .TaxBits()
                             .Byte(Department)
                             .Byte(PaymentTypeSign)
                             .Byte(PaymentItemSign)
                             .TextUpTo(StringForPrinting, itemNameLength);
    if (item.failure()) throw *item.failure();
    const std::vector<Command> tags = itemTags();
    const bool tagsComeFirst = GetPrinterModel().GetCapVarnok();

    if (const int code = shifts::SafeOpenSession(*this)) return code;
    // The item waits for the texts ahead of it as its tags wait for the item: a host that is told
    // of a busy register cannot know which of them it has refused.
    if (!tagsComeFirst)
        if (const int code = whenPrinted(item)) return code;
    for (const Command& tag : tags)
        if (const int code = whenPrinted(tag)) return tagsComeFirst ? code : failBehindItem(code);
    return tagsComeFirst ? whenPrinted(item) : result::Success;
} catch (const std::exception& error) {
    return HandleException(error);
}

Command TFiscalPrinter::discountedItem(std::uint16_t code) {
    Command command = Cmd(code).Password().Byte(CheckType).Quantity();
    command.Money(Price).Money(DiscountValue).Money(ChargeValue);
    return command;
}

int TFiscalPrinter::FNDiscountOperation() try {
    UpdateStringForPrinting();
    Command command = discountedItem(0xFF0D);
    command.Byte(Department).TaxBits().Number(barCodeNumber(BarCode), barCodeSize);
    // Two texts, each with a zero byte behind it.
    const auto room = [&] { return Command::Longest - command.bytes().size(); };
    command.TextUpTo(StringForPrinting, room() - 2).Number(0, 1);
    command.TextUpTo(DiscountName, room() - 1).Number(0, 1);
    return sendInSession(command);
} catch (const std::exception& error) {
    return HandleException(error);
}

int TFiscalPrinter::FNDiscountTaxOperation() try {
    constexpr std::size_t textSize = 215;
    Command command = discountedItem(0xFF44);
    command.Money(TaxValue).Byte(Department).TaxBits();
    command.Number(barCodeNumber(BarCode), barCodeSize).Text(StringForPrinting, textSize);
    return sendInSession(command);
} catch (const std::exception& error) {
    return HandleException(error);
}

int TFiscalPrinter::FNDiscountChargeRN() {
    return whenPrinted(Cmd(0xFF4B)
                           .Password()
                           .Money(DiscountValue)
                           .Money(ChargeValue)
                           .TaxBits()
                           .TextUpTo(StringForPrinting, itemNameLength));
}

int TFiscalPrinter::FNCloseCheckEx() { return closeFiscalReceipt(fiscalClosing(0xFF45, 6)); }
int TFiscalPrinter::FNCloseCheckEx3() { return closeFiscalReceipt(fiscalClosing(0xFF76, 10)); }
int TFiscalPrinter::FNCloseCheckEx4() { return closeFiscalReceipt(fiscalClosing(0xFF78, 12)); }

Command TFiscalPrinter::fiscalClosing(std::uint16_t operation, int taxValues) {
    Command command = Cmd(operation).Password().Summs(16).Byte(RoundingSumm);
    command.TaxValues(taxValues).Byte(TaxType);
    return command.TextUpTo(StringForPrinting, closingTextLength);
}

// The host is told how the closing went, whatever happens while the receipt is printed.
int TFiscalPrinter::closeFiscalReceipt(const Command& closing) {
    if (closing.failure()) return HandleException(*closing.failure());
    int code = SendAuth(closing);
    // Only these closings tell the document's number.
    if (code == result::Success) marking::reportReceipt(*this);
    code = endReceipt(ReceiptEnd::Closed, code);
    ConnectionTimeout = lostLinkTimeout;
    if (code < result::Success) return code;  // whoever wants to know it asks for the document
    const Kept outcome(ResultCode, ResultCodeDescription, FECRInput, FECROutput);
    if (letPrinterFinish() != result::Success)
        logger_.Error("WaitForPrinting Error: \"{}\"", ResultCodeDescription);
    return code;
}

int TFiscalPrinter::FNCloseCheckMdlp() {
    const Command closing = fiscalClosing(0xFF45, 6);
    if (closing.failure()) return HandleException(*closing.failure());
    if (const int code = FNSendUserAttribute()) return code;
    return closeFiscalReceipt(closing);
}

int TFiscalPrinter::FNOpenCheckCorrection() {
    constexpr int correction = 0x80;
    if (CheckType < 0 || CheckType > 0xFF) return InvalidParam("CheckType");
    return opened(sendInSession(Cmd(0x8D).Password().Number(CheckType | correction, 1)));
}

int TFiscalPrinter::FNBeginCorrectionReceipt() { return sendInSession(Cmd(0xFF35).Password()); }

int TFiscalPrinter::FNBuildCorrectionReceipt() {
    return endReceipt(ReceiptEnd::Corrected,
                      sendInSession(Cmd(0xFF36).Password().Money(Summ1).Byte(CheckType), true));
}

int TFiscalPrinter::FNBuildCorrectionReceipt2() { return buildCorrection(0xFF4A, 12); }
int TFiscalPrinter::FNBuildCorrectionReceipt3() { return buildCorrection(0xFF77, 16); }
int TFiscalPrinter::FNBuildCorrectionReceipt4() { return buildCorrection(0xFF79, 18); }

int TFiscalPrinter::buildCorrection(std::uint16_t code, int summs) {
    Command command = Cmd(code).Password().Byte(CorrectionType).Byte(CalculationSign);
    return endReceipt(ReceiptEnd::Corrected,
                      sendInSession(command.Summs(summs).Byte(TaxType), true));
}

int TFiscalPrinter::Annulment() {
    return whenPrinted(Cmd(0x55).Password().Long(DocumentNumber).Summs(1, 6));
}

int TFiscalPrinter::AnnulmentRB() {
    return whenPrinted(Cmd(0x56).Password().Long(DocumentNumber).Summs(4, 6));
}

int TFiscalPrinter::CloseCheckBel() {
    Command command = Cmd(0x57).Password().Summs(4);
    command.Money(DiscountValue).Money(ChargeValue).Percent(DiscountOnCheck);
    if (UseTaxDiscountBel)
        command.Money(Discount1).Money(Discount2).Money(Discount3).Money(Discount4);
    return endReceipt(ReceiptEnd::Closed, whenPrinted(command));
}

}  // namespace talvex
