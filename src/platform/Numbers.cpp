#include "platform/Numbers.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdlib>

namespace talvex {

namespace {

constexpr std::int64_t perUnit = 10'000;

std::string_view trimmed(std::string_view text) {
    const auto first = text.find_first_not_of(" \t\r\n");
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(" \t\r\n") - first + 1);
}

}  // namespace

std::string numberToText(double value) {
    std::array<char, 64> buffer;
    const double size = std::abs(value);
    const bool plain = value == 0 || (size >= 1e-5 && size < 1e15);
    const auto end = plain ? std::to_chars(buffer.data(), buffer.data() + buffer.size(), value,
                                           std::chars_format::fixed)
                           : std::to_chars(buffer.data(), buffer.data() + buffer.size(), value);
    return {buffer.data(), end.ptr};
}

std::optional<double> textToNumber(std::string_view text) {
    std::string digits(trimmed(text));
    std::replace(digits.begin(), digits.end(), ',', '.');
    const char* first = digits.c_str() + (digits.starts_with('+') && !digits.starts_with("+-"));
    const char* last = digits.c_str() + digits.size();
    double value = 0;
    const auto [end, error] = std::from_chars(first, last, value);
    if (error != std::errc{} || end != last || !std::isfinite(value)) return std::nullopt;
    return value;
}

std::string currencyToText(CURRENCY value) {
    const bool negative = value.int64 < 0;
    const std::uint64_t size = negative ? 0 - static_cast<std::uint64_t>(value.int64)
                                        : static_cast<std::uint64_t>(value.int64);
    std::string text = fmt::format("{}{}", negative ? "-" : "", size / perUnit);
    if (const auto fraction = size % perUnit) {
        text += fmt::format(".{:04}", fraction);
        text.erase(text.find_last_not_of('0') + 1);
    }
    return text;
}

std::optional<CURRENCY> textToCurrency(std::string_view text) {
    text = trimmed(text);
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);

    // Ten-thousandths, gathered digit by digit; what follows them only decides the rounding.
    constexpr std::uint64_t most = std::uint64_t{1} << 63;
    std::uint64_t units = 0;
    int decimals = -1;
    bool any = false, half = false, beyondHalf = false;
    const auto append = [&units](unsigned digit) {
        if (units > (most - digit) / 10) return false;
        units = units * 10 + digit;
        return true;
    };
    for (const char c : text) {
        if ((c == '.' || c == ',') && decimals < 0) {
            decimals = 0;
            continue;
        }
        if (c < '0' || c > '9') return std::nullopt;
        const unsigned digit = c - '0';
        any = true;
        if (decimals < 4) {
            if (!append(digit)) return std::nullopt;
        } else if (decimals == 4) {
            half = digit >= 5;
            beyondHalf = digit > 5;
        } else {
            beyondHalf = beyondHalf || (half && digit);
        }
        if (decimals >= 0) ++decimals;
    }
    if (!any) return std::nullopt;
    for (int i = std::max(decimals, 0); i < 4; ++i)
        if (!append(0)) return std::nullopt;
    if (beyondHalf || (half && units % 2)) ++units;
    if (units > most - !negative) return std::nullopt;
    return CURRENCY{static_cast<std::int64_t>(negative ? 0 - units : units)};
}

std::optional<CURRENCY> numberToCurrency(double value) {
    const double units = std::nearbyint(value * perUnit);
    if (!(std::abs(units) < 9.2233720368547748e18)) return std::nullopt;
    return CURRENCY{static_cast<std::int64_t>(units)};
}

}  // namespace talvex
