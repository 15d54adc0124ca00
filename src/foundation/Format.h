// Fills the system's format texts, which people read and translators may replace, so it takes what
// comes and never throws:
//
//     Format(GetRes(text::InvalidProperty), "Timeout")
//
// A conversion is %[index:][-][width][.precision]type with the types d u x s f; "*" takes width or
// precision from the values. Widths count characters, hexadecimal digits are capitals, %.2f rounds
// halves away from zero. A value of another kind than the type is shown in its own form; a
// conversion without a value stands as it is. Texts that only a log shows are fmt's.
#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "foundation/Currency.h"

namespace talvex {

struct FormatValue {  // does not own its text
    template <std::signed_integral Integer>
    FormatValue(Integer number) : value(std::int64_t{number}), size(sizeof(Integer)) {}
    template <std::unsigned_integral Integer>
    FormatValue(Integer number) : value(std::uint64_t{number}) {}
    FormatValue(double number) : value(number) {}
    FormatValue(Currency amount) : value(amount) {}
    FormatValue(std::string_view text) : value(text) {}
    FormatValue(const std::string& text) : value(std::string_view(text)) {}
    FormatValue(const char* text) : value(std::string_view(text)) {}

    std::variant<std::int64_t, std::uint64_t, double, Currency, std::string_view> value;
    int size = 8;  // bytes of a signed number: -1 has as many hexadecimal digits as its type
};

std::string formatValues(std::string_view format, std::span<const FormatValue> values);

template <class... Args>
std::string Format(std::string_view format, const Args&... args) {
    const std::array<FormatValue, sizeof...(Args)> values{FormatValue(args)...};
    return formatValues(format, values);
}

// Whether a translation takes the same values in the same way as its source, in whatever order.
bool sameConversions(std::string_view source, std::string_view translation);

}  // namespace talvex
