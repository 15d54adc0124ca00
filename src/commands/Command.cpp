#include "commands/Command.h"

#include <algorithm>

#include "commands/FiscalPrinter.h"
#include "foundation/BinUtils.h"
#include "foundation/Text.h"
#include "platform/Date.h"

namespace talvex {

Command::Command(TFiscalPrinter& printer, std::uint16_t code) : printer_(printer) {
    bytes_.reserve(64);
    if (code > 0xFF) bytes_.push_back(static_cast<std::uint8_t>(code >> 8));
    bytes_.push_back(static_cast<std::uint8_t>(code));
}

Command& Command::Password() { return Number(printer_.FPassw, 4); }

Command& Command::Money(const Currency& property) {
    if (failure_) return *this;
    try {
        constexpr std::int64_t most = (std::int64_t{1} << 40) - 1;
        return checked(&property, printer_.ToMoneyUnits(property), 0, most, 5);
    } catch (const EDriverError& error) {
        return Fail(error);  // the register did not tell its money units
    }
}

Command& Command::Text(std::string_view text, std::size_t size) {
    return Data(AddFinalZeroByts(printer_.StrToDevice(text), size));
}

Command& Command::Date(double date) {
    const DateTime value = fromDate(date).value_or(DateTime{});
    return Number(value.day, 1).Number(value.month, 1).Number(value.year % 100, 1);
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
    if (!failure_) failure_ = std::move(error);
    return *this;
}

Command& Command::checked(const void* property, std::int64_t value, std::int64_t least,
                          std::int64_t most, int size) {
    if (value < least || value > most) Fail(InvalidProperty(printer_.nameOfProperty(property)));
    return Number(value, size);
}

}  // namespace talvex
