// Money: a whole number of ten-thousandths, so that sums are exact.
#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

namespace talvex {

struct Currency {
    std::int64_t units = 0;

    friend auto operator<=>(const Currency&, const Currency&) = default;
};

std::string CurrencyToStr(Currency amount);  // "12.50": two decimals, halves away from zero

// With a point, whatever the host's locale. What is no number raises EDriverError.
Currency StrToCurrency(std::string_view text);

// To the nearest ten-thousandth, halves to even; 0 for what has no place in it.
Currency DoubleToCurrency(double value);

}  // namespace talvex
