/*
 * Breaks a time down into plain binary bytes, one for each part, in the order that commands or the
 * fiscal storage use. The storage forms and the text are built from dateBytes and timeBytes, so a
 * change to either reaches them all.
 */
#include "emulator/till/Clock.h"

#include <cstdio>

namespace emulator {

Bytes dateBytes(Clock time) {
    const std::chrono::year_month_day date(std::chrono::floor<std::chrono::days>(time));
    return {static_cast<std::uint8_t>(static_cast<unsigned>(date.day())),
            static_cast<std::uint8_t>(static_cast<unsigned>(date.month())),
            static_cast<std::uint8_t>(static_cast<int>(date.year()) % 100)};
}

Bytes timeBytes(Clock time) {
    // Taking midnight of the same day away leaves a duration below 24 hours, so the hour stays
    // within 0 to 23.
    const std::chrono::hh_mm_ss clock(time - std::chrono::floor<std::chrono::days>(time));
    return {static_cast<std::uint8_t>(clock.hours().count()),
            static_cast<std::uint8_t>(clock.minutes().count()),
            static_cast<std::uint8_t>(clock.seconds().count())};
}

Bytes storageDateBytes(Clock time) {
    const Bytes date = dateBytes(time);
    return {date[2], date[1], date[0]};
}

Bytes storageTimeBytes(Clock time) {
    Bytes bytes = storageDateBytes(time);
    const Bytes clock = timeBytes(time);
    bytes.insert(bytes.end(), {clock[0], clock[1]});
    return bytes;
}

std::string textOf(Clock time) {
    const Bytes date = dateBytes(time), clock = timeBytes(time);
    char text[32];
    std::snprintf(text, sizeof text, "%02d.%02d.%02d %02d:%02d", date[0], date[1], date[2],
                  clock[0], clock[1]);
    return text;
}

}  // namespace emulator
