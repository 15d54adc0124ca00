// Builds the bytes of one register command from the driver's properties:
//
//     return Send(Cmd(0x13).Password());
//
// A value that does not fit its field is remembered as the command's failure; sending it then sends
// nothing and gives -9 with the property's name.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "commands/DriverState.h"
#include "foundation/DriverError.h"
#include "platform/Bytes.h"

namespace talvex {

class Command {
  public:
    // `code` is one byte, or 0xFFxx and 0xFExx for the two-byte series.
    Command(const TDriverState& state, std::uint16_t code);

    Command& Password();                                           // the operator's, 4 bytes
    Command& Byte(std::string_view property, std::int64_t value);  // 0 to 255

    const Bytes& bytes() const { return bytes_; }
    const std::optional<EDriverError>& failure() const { return failure_; }

  private:
    Command& number(std::int64_t value, int size);

    const TDriverState& state_;
    Bytes bytes_;
    std::optional<EDriverError> failure_;
};

}  // namespace talvex
