// Builds the bytes of one register command from the driver's properties:
//
//     return Send(Cmd(0x50).Password().Money(Summ1));
//
// Every field is checked against what fits it. The first value that does not fit is remembered as
// the command's failure; sending the command then sends nothing and gives -9 with the name of the
// property, which the builder finds by the field's address.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/Currency.h"
#include "foundation/DriverError.h"
#include "platform/Bytes.h"

namespace talvex {

class TFiscalPrinter;

class Command {
  public:
    static constexpr std::size_t Longest = 253;  // bytes, of a command with text

    // `code` is one byte, or two for the FF and FE series.
    Command(TFiscalPrinter& printer, std::uint16_t code);

    Command& Password();  // the operator's, 4 bytes

    // A property as an unsigned number of this many bytes. Named properties only, so that a failure
    // can say which one it was; computed values go through Number.
    template <class Field>
    Command& Byte(const Field& property, std::int64_t least = 0, std::int64_t most = 0xFF) {
        return checked(&property, property, least, most, 1);
    }
    template <class Field>
    Command& Word(const Field& property, std::int64_t least = 0, std::int64_t most = 0xFFFF) {
        return checked(&property, property, least, most, 2);
    }
    template <class Field>
    Command& Long(const Field& property, std::int64_t least = 0, std::int64_t most = 0xFFFF'FFFF) {
        return checked(&property, property, least, most, 4);
    }
    template <class Field>
    Command& Byte(const Field&& property, std::int64_t = 0, std::int64_t = 0) = delete;
    template <class Field>
    Command& Word(const Field&& property, std::int64_t = 0, std::int64_t = 0) = delete;
    template <class Field>
    Command& Long(const Field&& property, std::int64_t = 0, std::int64_t = 0) = delete;

    // A sum of zero or more in the register's money units.
    Command& Money(const Currency& property, int size = 5);
    Command& Money(const Currency&& property, int = 0) = delete;
    Command& OptionalMoney(const Currency& property, bool isGiven);  // the register computes others
    Command& Summs(int count, int size = 5);                         // Summ1 and on
    Command& TaxValues(int count);                                   // TaxValue1 and on

    // The items of a receipt. Quantity in thousandths, or with six decimals in 6 bytes; Price may
    // be negative; the taxes are the four groups, a byte each. TaxBits is the first of them as the
    // fiscal storage's commands have it.
    Command& Quantity();
    Command& Quantity6();
    Command& Price();
    Command& Taxes();
    Command& TaxBits();
    Command& Percent(const double& property);  // hundredths, 2 bytes

    Command& TapeType();  // where to print, a byte

    // StringForPrinting, usually the last field: at least `width` bytes, filled with zeros, and as
    // much more as `most` and the command have room for, or exactly `width` on registers of
    // model 1.
    Command& PrintText(std::size_t width = 40, std::size_t most = Longest);

    // Text in the register's code page, exactly this many bytes: cut, or filled with zeros.
    Command& Text(std::string_view text, std::size_t size);
    Command& TextUpTo(std::string_view text, std::size_t most);  // cut, but not filled
    // For the numbers of a registration: in windows-1251, filled with blanks.
    Command& PaddedText(std::string_view text, std::size_t size);

    // Day, month, year by its last two digits, which stand for this century.
    Command& Date(const double& property);

    // The range of a report: the first and the last shift by their dates, or by their numbers.
    Command& SessionDates();
    Command& SessionNumbers(int most = 0xFFFF);

    Command& InspectorPassword();  // the new one, 4 bytes

    // A number that the host keeps as text.
    Command& Digits(const std::string& property, std::int64_t most, int size);

    Command& Number(std::int64_t value, int size);  // the low bytes, lowest first
    Command& Data(ByteView bytes);

    // For checks of a command's own. CheckLength counts characters.
    Command& CheckLength(const std::string& property, int least, int most);
    Command& Fail(EDriverError error);

    const Bytes& bytes() const { return bytes_; }
    const std::optional<EDriverError>& failure() const { return failure_; }
    int summFactor() const { return summFactor_; }  // in which its sums were counted; 0 without any

  private:
    std::int64_t toMoneyUnits(Currency value);
    Command& scaled(const double& property, double least, double most, double factor, int size);
    Command& checked(const void* property, std::int64_t value, std::int64_t least,
                     std::int64_t most, int size);

    TFiscalPrinter& printer_;
    Bytes bytes_;
    std::optional<EDriverError> failure_;
    int summFactor_ = 0;
};

}  // namespace talvex
