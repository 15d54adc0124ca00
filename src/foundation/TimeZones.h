// Russia's time zones as registers number them: 1 is UTC+2, 11 is UTC+12.
#pragma once

#include <optional>
#include <string_view>

namespace talvex {

inline constexpr int westernmostZone = 1, easternmostZone = 11;

std::string_view NameOfTimeZone(int number);  // "" for any other

std::optional<int> GetSystemTimeZone();  // of the computer; none when it is elsewhere

}  // namespace talvex
