// Calendar arithmetic of the object model's DATE: whole days since 30 December 1899, the time of
// day as the fraction (which counts forward even when the day is negative).
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include <talvex/automation.h>

namespace talvex {

struct DateTime {
    int year = 1899;
    int month = 12;
    int day = 30;
    int hour = 0;
    int minute = 0;
    int second = 0;

    friend bool operator==(const DateTime&, const DateTime&) = default;
};

// Years 100 to 9999, rounded to whole seconds.
std::optional<DateTime> fromDate(DATE date);
std::optional<DATE> toDate(const DateTime& value);

// "05.03.2024 14:07:09"; without the time at midnight, without the date on day 0.
std::optional<std::string> dateToText(DATE date);
std::optional<DATE> textToDate(std::string_view text);

}  // namespace talvex
