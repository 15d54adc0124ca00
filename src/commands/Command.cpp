#include "commands/Command.h"

#include <fmt/format.h>

#include "foundation/BinUtils.h"
#include "foundation/Texts.h"

namespace talvex {

Command::Command(const TDriverState& state, std::uint16_t code) : state_(state) {
    if (code > 0xFF) bytes_.push_back(static_cast<std::uint8_t>(code >> 8));
    bytes_.push_back(static_cast<std::uint8_t>(code));
}

Command& Command::Password() { return number(state_.FPassword, 4); }

Command& Command::Byte(std::string_view property, std::int64_t value) {
    if ((value < 0 || value > 0xFF) && !failure_) failure_ = InvalidProperty(property);
    return number(value, 1);
}

Command& Command::number(std::int64_t value, int size) {
    const Bytes field = IntToBin(value, size);
    bytes_.insert(bytes_.end(), field.begin(), field.end());
    return *this;
}

}  // namespace talvex
