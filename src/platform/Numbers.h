// Numbers as text, the same under every locale of the host.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include <talvex/automation.h>

namespace talvex {

// The shortest text that reads back as the same number, without an exponent where people would
// write none.
std::string numberToText(double value);

// With a point or a comma, blanks around it allowed. The whole text must be the number.
std::optional<double> textToNumber(std::string_view text);

// Exact: an amount never travels through a double. What a fifth decimal adds is rounded half to
// even.
std::string currencyToText(CURRENCY value);
std::optional<CURRENCY> textToCurrency(std::string_view text);
std::optional<CURRENCY> numberToCurrency(double value);

}  // namespace talvex
