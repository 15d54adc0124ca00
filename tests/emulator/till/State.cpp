#include "emulator/till/State.h"

#include <cstdio>

namespace emulator {

namespace {

constexpr int noPrinting = 7;  // field of the table `Tables::format`

}  // namespace

bool State::shiftTooLong() const {
    return shift.open && clock - shift.openedAt >= std::chrono::hours(24);
}

int State::mode() const {
    if (unconfirmedDate) return 6;
    if (textDocument) return 0x48;
    if (receipt) return 8 | static_cast<int>(receipt->kind) << 4 | (receipt->correction ? 0x80 : 0);
    if (!shift.open) return 4;
    return shiftTooLong() ? 3 : 2;
}

void State::beginDocument(const std::string& title) {
    tape.begin(tables.number(Tables::format, 1, noPrinting) != 0);
    for (const int row : {12, 13, 14}) {
        const std::string text = tables.text(Tables::texts, row, 1);
        if (!text.empty()) tape.middle(text);
    }
    if (!title.empty()) tape.middle(title);
}

int State::endDocument() {
    counters.count(Counters::documentNumber);
    const int number = counters.operations(Counters::documentNumber);
    tape.ends(textOf(clock), "№" + std::to_string(number));
    for (const int row : {1, 2, 3}) {
        const std::string text = tables.text(Tables::texts, row, 1);
        if (!text.empty()) tape.middle(text);
    }
    tape.cut();
    return number;
}

Bytes dateBytes(Clock time) {
    const std::chrono::year_month_day date(std::chrono::floor<std::chrono::days>(time));
    return {static_cast<std::uint8_t>(static_cast<unsigned>(date.day())),
            static_cast<std::uint8_t>(static_cast<unsigned>(date.month())),
            static_cast<std::uint8_t>(static_cast<int>(date.year()) % 100)};
}

Bytes timeBytes(Clock time) {
    const std::chrono::hh_mm_ss clock(time - std::chrono::floor<std::chrono::days>(time));
    return {static_cast<std::uint8_t>(clock.hours().count()),
            static_cast<std::uint8_t>(clock.minutes().count()),
            static_cast<std::uint8_t>(clock.seconds().count())};
}

std::string textOf(Clock time) {
    const Bytes date = dateBytes(time), clock = timeBytes(time);
    char text[32];
    std::snprintf(text, sizeof text, "%02d.%02d.%02d %02d:%02d", date[0], date[1], date[2],
                  clock[0], clock[1]);
    return text;
}

}  // namespace emulator
