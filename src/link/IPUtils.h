// IP addresses as text. The readers have rules of their own, more lenient than the system's.
#pragma once

#include <array>
#include <cstdint>
#include <stdexcept>
#include <string_view>

namespace talvex {

struct TIPv4 {  // A.B.C.D
    std::uint8_t A = 0, B = 0, C = 0, D = 0;

    std::uint32_t Value() const { return std::uint32_t{A} << 24 | B << 16 | C << 8 | D; }
    friend bool operator==(const TIPv4&, const TIPv4&) = default;
};

using TIPv6 = std::array<std::uint16_t, 8>;  // in the order in which they are written

namespace IPUtils {

// For what people type: a part that is no number counts as 0, one above 255 by its low byte, and
// parts after the fourth are ignored. Fewer than four are a failure.
TIPv4 StrToIPv4(std::string_view text);

}  // namespace IPUtils

// For telling addresses from host names.
namespace NLDIPTypes {

class EIPv4Error : public std::runtime_error {
    using runtime_error::runtime_error;
};
class EIPv6Error : public std::runtime_error {
    using runtime_error::runtime_error;
};

TIPv4 StrToIPv4(std::string_view text);  // by the same lenient rules
TIPv6 StrToIPv6(std::string_view text);  // 1:2:3:4:5:6:7:8, fe80::1 or ::ffff:10.0.0.1

}  // namespace NLDIPTypes

}  // namespace talvex
