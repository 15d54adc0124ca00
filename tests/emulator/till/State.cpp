/*
 * Works out what the till tells about itself and frames its printed documents. A document starts
 * with the header rows of the texts table and an optional title, and ends with the clock, its
 * number and the footer rows. Sums cross between commands and counters through the current unit,
 * while the counters stay in kopecks.
 */
#include "emulator/till/State.h"

namespace emulator {

namespace {

constexpr int noPrinting = 7;  // field of the table `Tables::format`

}  // namespace

bool State::shiftTooLong() const {
    return shift.open && clock - shift.openedAt >= std::chrono::hours(24);
}

// The first condition that holds wins, so an unconfirmed date hides all the rest. A correction of
// kind 2 gives 8 | 0x20 | 0x80 = 0xA8.
int State::mode() const {
    if (unconfirmedDate) return 6;
    if (storage.reading()) return 1;
    if (textDocument) return 0x48;
    if (receipt) return 8 | static_cast<int>(receipt->kind) << 4 | (receipt->correction ? 0x80 : 0);
    if (!shift.open) return 4;
    return shiftTooLong() ? 3 : 2;
}

// Needs an open receipt. Tags that follow their item are refused while there is no item yet.
Bytes& State::tagsOfItem() {
    if (tagsComeFirst) return receipt->nextTags;
    if (receipt->items.empty()) throw Refusal::Parameters;
    return receipt->items.back().tags;
}

std::int64_t State::sumIn(Fields& fields) const {
    return static_cast<std::int64_t>(fields.number(5)) * unit;
}

void State::appendSum(Bytes& answer, std::int64_t kopecks, int width) const {
    // The division drops what is less than a unit: 1550 kopecks are told as 15 when the unit is
    // 100.
    append(answer, static_cast<std::uint64_t>(kopecks / unit), width);
}

void State::beginDocument(const std::string& title) {
    tape.begin(tables.number(Tables::format, 1, noPrinting) != 0);
    for (const int row : {12, 13, 14}) {
        const std::string text = tables.text(Tables::texts, row, 1);
        if (!text.empty()) tape.middle(text);
    }
    if (!title.empty()) tape.middle(title);
}

void State::endDocument(const Signed& document) {
    tape.ends("ФД " + std::to_string(document.number), "ФП " + std::to_string(document.sign));
    endDocument();
}

int State::endDocument() {
    // Counted first, so that the number printed and returned is this document's own.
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

}  // namespace emulator
