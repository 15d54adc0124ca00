/*
 * Converts between DATE numbers, calendar fields and text. The two text functions go through
 * fromDate and toDate, so one set of limits holds for all four. What lies outside them, or a text
 * of another form, gives nothing.
 */
#include "platform/Date.h"

#include <fmt/format.h>

#include <array>
#include <charconv>
#include <chrono>
#include <cmath>

namespace talvex {

namespace {

using std::chrono::sys_days;
using std::chrono::year_month_day;

constexpr int secondsPerDay = 86400;
constexpr sys_days dayZero = std::chrono::year{1899} / std::chrono::December / std::chrono::day{30};

}  // namespace

std::optional<DateTime> fromDate(DATE date) {
    // Put as a negation so that NaN is refused too. The limit also keeps the cast to int below
    // within range.
    if (!(std::abs(date) < 3'000'000)) return std::nullopt;
    double days = std::trunc(date);
    // Truncation goes towards zero and the sign of the fraction is dropped: -1.25 is day -1 and
    // 0.25 × 86400 = 21600 seconds, which is 06:00 on 29 December 1899.
    long seconds = std::lround(std::abs(date - days) * secondsPerDay);
    // Rounding can fill up the day: 1.999999 has 86399.9 seconds, which become 86400 and so
    // midnight of day 2.
    if (seconds == secondsPerDay) days += 1, seconds = 0;

    const year_month_day calendar{dayZero + std::chrono::days{static_cast<int>(days)}};
    const int year = static_cast<int>(calendar.year());
    if (year < 100 || year > 9999) return std::nullopt;
    return DateTime{year,
                    static_cast<int>(static_cast<unsigned>(calendar.month())),
                    static_cast<int>(static_cast<unsigned>(calendar.day())),
                    static_cast<int>(seconds / 3600),
                    static_cast<int>(seconds / 60 % 60),
                    static_cast<int>(seconds % 60)};
}

std::optional<DATE> toDate(const DateTime& value) {
    const auto within = [](int number, int low, int high) {
        return number >= low && number <= high;
    };
    if (!within(value.year, 100, 9999) || !within(value.month, 1, 12) ||
        !within(value.day, 1, 31) || !within(value.hour, 0, 23) || !within(value.minute, 0, 59) ||
        !within(value.second, 0, 59))
        return std::nullopt;
    const year_month_day calendar{std::chrono::year{value.year},
                                  std::chrono::month{static_cast<unsigned>(value.month)},
                                  std::chrono::day{static_cast<unsigned>(value.day)}};
    // The ranges above let through days that a month lacks, such as 30 February.
    if (!calendar.ok()) return std::nullopt;

    const int days = static_cast<int>((sys_days{calendar} - dayZero).count());
    const double time =
        (value.hour * 3600 + value.minute * 60 + value.second) / double{secondsPerDay};
    // Before day 0 the time is subtracted, to match fromDate: 06:00 on day -1 is -1.25 and not
    // -0.75.
    return days < 0 ? days - time : days + time;
}

std::optional<std::string> dateToText(DATE date) {
    const auto value = fromDate(date);
    if (!value) return std::nullopt;
    // A number without whole days is a time alone: 0.5 gives "12:00:00" and 0 gives "00:00:00",
    // while 2 gives "01.01.1900".
    const bool hasDate = std::trunc(date) != 0;
    const bool hasTime = value->hour || value->minute || value->second || !hasDate;
    std::string text;
    if (hasDate) text = fmt::format("{:02}.{:02}.{:04}", value->day, value->month, value->year);
    if (hasDate && hasTime) text += ' ';
    if (hasTime)
        text += fmt::format("{:02}:{:02}:{:02}", value->hour, value->minute, value->second);
    return text;
}

std::optional<DATE> textToDate(std::string_view text) {
    // Up to three numbers that `separator` joins, from the front of the text.
    const auto numbers = [&text](char separator) {
        std::array<int, 3> found{};
        std::size_t count = 0;
        std::string_view rest = text;
        while (count < found.size()) {
            const auto [end, error] =
                std::from_chars(rest.data(), rest.data() + rest.size(), found[count]);
            // A separator with no number behind it spoils the whole group, as in "5.3.", and the
            // text stays as it was.
            if (error != std::errc{}) return std::pair{found, std::size_t{0}};
            ++count;
            rest.remove_prefix(end - rest.data());
            if (rest.empty() || rest.front() != separator) break;
            rest.remove_prefix(1);
        }
        // A single number is not taken out of the text. In "14:07" the search for dots reads 14
        // and stops at the colon, and the search for colons must begin at the 14 again.
        if (count > 1) text = rest;
        return std::pair{found, count};
    };

    DateTime value;
    const auto [date, dateParts] = numbers('.');
    if (dateParts == 2) return std::nullopt;
    if (dateParts == 3) {
        value = {date[2], date[1], date[0]};
        if (text.empty()) return toDate(value);
        if (text.front() != ' ') return std::nullopt;
        text.remove_prefix(1);
    }
    // Without seconds the third number stays 0, and without a date the value keeps its defaults,
    // day 0.
    const auto [time, timeParts] = numbers(':');
    if (timeParts < 2 || !text.empty()) return std::nullopt;
    value.hour = time[0], value.minute = time[1], value.second = time[2];
    return toDate(value);
}

}  // namespace talvex
