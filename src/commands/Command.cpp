/*
 * Appends the fields of one register command to a byte buffer, one chained call after another.
 * Values taken from properties pass through `checked` or `scaled`, which compare them with a
 * range; `Number` and `Data` append whatever they get. The first failure is kept and the chain
 * runs on, so the bytes mean something only while `failure()` is empty. Sums, prices and
 * `Quantity` may have to ask the register for its factors, so building one command can send others
 * first.
 */
#include "commands/Command.h"

#include <algorithm>
#include <span>

#include "commands/FiscalPrinter.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "platform/Date.h"

namespace talvex {

namespace {

// With three decimals this makes 2e11, which fits 5 bytes, and with six decimals 2e14, which still
// fits 6 bytes (the limit is about 2.8e14).
constexpr double mostQuantity = 200'000'000;

// A bit for each of the lower groups; the next ones share these bits, marked by the highest.
std::uint8_t taxBits(std::uint8_t group) {
    // 63 is the largest group that fits the six bits below 0xC0; zero and anything above it give
    // no bits.
    if (group == 0 || group > 63) return 0;
    if (group <= 6) return static_cast<std::uint8_t>(1 << (group - 1));
    // Group 7 becomes 0x81 and group 10 becomes 0x88.
    if (group <= 10) return static_cast<std::uint8_t>(0x80 | 1 << (group - 7));
    // From group 11 on the number itself follows the two high bits: 11 becomes 0xCB.
    return 0xC0 | group;
}

}  // namespace

Command::Command(TFiscalPrinter& printer, std::uint16_t code) : printer_(printer) {
    bytes_.reserve(64);
    // The code goes high byte first, unlike the numbers after it: 0xFF01 gives FF 01.
    if (code > 0xFF) bytes_.push_back(static_cast<std::uint8_t>(code >> 8));
    bytes_.push_back(static_cast<std::uint8_t>(code));
}

Command& Command::Password() { return Number(printer_.FPassw, 4); }

Command& Command::Money(const Currency& property, int size) {
    // After a failure the register is not asked for its factor any more.
    if (failure_) return *this;
    try {
        // For 5 bytes this is 1,099,511,627,775. The shift allows sizes up to 7.
        const std::int64_t most = (std::int64_t{1} << 8 * size) - 1;
        return checked(&property, toMoneyUnits(property), 0, most, size);
    } catch (const EDriverError& error) {
        return Fail(error);  // the register did not tell its money units
    }
}

Command& Command::OptionalMoney(const Currency& property, bool isGiven) {
    // -1 fills all five bytes with FF, the pattern that FromMoneyUnits reads as no sum.
    return isGiven ? Money(property) : Number(-1, 5);
}

Command& Command::Summs(int count, int size) {
    using Printer = TFiscalPrinter;
    // Pointers to members, so that Money gets the printer's own field: a copy would have another
    // address, and a failure could not name the property.
    constexpr Currency Printer::*summs[] = {
        &Printer::Summ1,  &Printer::Summ2,  &Printer::Summ3,  &Printer::Summ4,  &Printer::Summ5,
        &Printer::Summ6,  &Printer::Summ7,  &Printer::Summ8,  &Printer::Summ9,  &Printer::Summ10,
        &Printer::Summ11, &Printer::Summ12, &Printer::Summ13, &Printer::Summ14, &Printer::Summ15,
        &Printer::Summ16, &Printer::Summ17, &Printer::Summ18};
    // `count` must not exceed the 18 entries; `first` does not check it.
    for (const auto summ : std::span(summs).first(count)) Money(printer_.*summ, size);
    return *this;
}

Command& Command::TaxValues(int count) {
    using Printer = TFiscalPrinter;
    constexpr Currency Printer::*values[] = {
        &Printer::TaxValue1, &Printer::TaxValue2,  &Printer::TaxValue3,  &Printer::TaxValue4,
        &Printer::TaxValue5, &Printer::TaxValue6,  &Printer::TaxValue7,  &Printer::TaxValue8,
        &Printer::TaxValue9, &Printer::TaxValue10, &Printer::TaxValue11, &Printer::TaxValue12};
    for (const auto value : std::span(values).first(count)) Money(printer_.*value);
    return *this;
}

Command& Command::Quantity() {
    if (failure_) return *this;
    try {
        // 1.5 goes out as 1500. The factor is fetched before the range is checked, so a register
        // out of reach is reported ahead of a bad quantity.
        return scaled(printer_.Quantity, 0, mostQuantity, printer_.GetQuantityFactor(), 5);
    } catch (const EDriverError& error) {
        return Fail(error);
    }
}

Command& Command::Quantity6() {
    constexpr std::int64_t one = 1'000'000;
    if (!printer_.DivisionalQuantity) return scaled(printer_.Quantity, 0, mostQuantity, one, 6);
    // How much of the piece is sold, its tags say.
    Logger().Write(LogLevel::Debug, "DivisionalQuantity = True, set Quantity to \"1\"");
    // One whole piece, whatever Quantity holds; its range is not checked here.
    return Number(one, 6);
}

Command& Command::Price() {
    if (failure_) return *this;
    try {
        // The fifth byte carries the sign, so the range is -2^39 to 2^39 - 1 money units.
        constexpr std::int64_t most = (std::int64_t{1} << 39) - 1;
        return checked(&printer_.Price, toMoneyUnits(printer_.Price), -most - 1, most, 5);
    } catch (const EDriverError& error) {
        return Fail(error);
    }
}

Command& Command::Taxes() {
    return Byte(printer_.Tax1).Byte(printer_.Tax2).Byte(printer_.Tax3).Byte(printer_.Tax4);
}

Command& Command::TaxBits() {
    Byte(printer_.Tax1);
    // `checked` appends its byte even when it fails, so the last byte is the one of Tax1.
    bytes_.back() = taxBits(bytes_.back());
    return *this;
}

// 18.5 goes out as 1850, and -1 as -100 in two's complement, 9C FF.
Command& Command::Percent(const double& property) { return scaled(property, -100, 100, 100, 2); }

Command& Command::TapeType() { return Number(printer_.GetTapeType(), 1); }

Command& Command::PrintText(std::size_t width, std::size_t most) {
    constexpr int firstModel = 1;
    Bytes text = printer_.StrToDevice(printer_.StringForPrinting);
    // What the bytes appended so far leave of Longest: after a one-byte code and the password,
    // 248. The inner `min` keeps the unsigned subtraction from wrapping.
    const std::size_t room = std::min(most, Longest - std::min(bytes_.size(), Longest));
    const bool isFixed = printer_.FModel == firstModel;
    // With the defaults and 248 bytes of room, 10 bytes of text grow to 40 and 300 are cut to 248.
    // `width` wins over a smaller room, which also keeps the bounds of `clamp` in order.
    text.resize(std::clamp(text.size(), width, isFixed ? width : std::max(room, width)));
    return Data(text);
}

Command& Command::Text(std::string_view text, std::size_t size) {
    return Data(AddFinalZeroByts(printer_.StrToDevice(text), size));
}

Command& Command::TextUpTo(std::string_view text, std::size_t most) {
    return Data(printer_.StrToDevice(left(text, most)));
}

Command& Command::PaddedText(std::string_view text, std::size_t size) {
    return Data(encode(AddFinalSpaces(text, size), AnsiPage));
}

Command& Command::Date(const double& property) {
    const DateTime value = fromDate(property).value_or(DateTime{});
    // Two digits can't tell centuries apart: 1999 would go out as the same 99 as 2099.
    if (value.year < 2000 || value.year > 2099)
        return Fail(InvalidProperty(printer_.nameOfProperty(&property)));
    return Number(value.day, 1).Number(value.month, 1).Number(value.year % 100, 1);
}

Command& Command::SessionDates() {
    const TFiscalPrinter& p = printer_;
    const std::uint8_t range[] = {p.FFirstSessionDay, p.FFirstSessionMonth, p.FFirstSessionYear,
                                  p.FLastSessionDay,  p.FLastSessionMonth,  p.FLastSessionYear};
    return Data(range);
}

Command& Command::SessionNumbers(int most) {
    return Word(printer_.FirstSessionNumber, 0, most).Word(printer_.LastSessionNumber, 0, most);
}

Command& Command::InspectorPassword() {
    return checked(&printer_.NewPasswordTI, printer_.NewPasswordTI, 0, 999'999'999, 4);
}

Command& Command::Digits(const std::string& property, std::int64_t most, int size) {
    // Text that is no integer turns into -1, which the lower bound of 0 then refuses.
    return checked(&property, textToInteger(property).value_or(-1), 0, most, size);
}

Command& Command::Number(std::int64_t value, int size) { return Data(IntToBin(value, size)); }

Command& Command::Data(ByteView bytes) {
    bytes_.insert(bytes_.end(), bytes.begin(), bytes.end());
    return *this;
}

Command& Command::CheckLength(const std::string& property, int least, int most) {
    const auto length = static_cast<std::int64_t>(lengthOf(property));
    if (length >= least && length <= most) return *this;
    return Fail(InvalidPropertyLength(printer_.nameOfProperty(&property), least, most));
}

Command& Command::Fail(EDriverError error) {
    // Only the first failure is kept, so the host hears of the earliest bad field.
    if (!failure_) failure_ = std::move(error);
    return *this;
}

std::int64_t Command::toMoneyUnits(Currency value) {
    // Kept with the command, because later flags from the register may change the factor.
    summFactor_ = printer_.GetSummFactor();
    return printer_.ToMoneyUnits(value);
}

// The comparison also refuses what is no number.
Command& Command::scaled(const double& property, double least, double most, double factor,
                         int size) {
    if (!(property >= least && property <= most))
        return Fail(InvalidProperty(printer_.nameOfProperty(&property)));
    return Number(Round2(property * factor), size);
}

Command& Command::checked(const void* property, std::int64_t value, std::int64_t least,
                          std::int64_t most, int size) {
    // No early return: the field is appended all the same, which TaxBits relies on.
    if (value < least || value > most) Fail(InvalidProperty(printer_.nameOfProperty(property)));
    return Number(value, size);
}

}  // namespace talvex
