// Receipts and text on a single sheet. A receipt is the same as on the tape, but each command
// begins with where everything is printed.

#include <algorithm>
#include <utility>

#include "emulator/till/State.h"

namespace emulator {

namespace {

// Goes on as the command of a receipt on the tape, on the sheet's paper.
void asOnTape(int code, State& state, Fields& fields, Bytes& answer) {
    // While this lives, the sheet's tape stands in for the main one. The destructor swaps them
    // back even when the command throws a refusal, so later commands print on the right tape.
    struct Paper {
        explicit Paper(State& state) : state(state) { change(); }
        ~Paper() { change(); }
        void change() { std::swap(state.tape, state.older.sheet.tape); }
        State& state;
    };
    if (!state.older.sheet.present) throw Refusal::NoSheet;
    const Paper paper(state);
    // The handler is called directly, past the lengths and conditions of its own table entry, so
    // those of the sheet's command must cover them. The code must be one that receiptCommands()
    // lists, because the search result is used as it is.
    std::ranges::find(receiptCommands(), code, &Command::code)->run(state, fields, answer);
}

void open(State& state, Fields& fields, Bytes& answer) {
    // Only the first byte goes on, in Fields of its own, so that the tape's command does not see
    // the bytes behind it.
    Fields kind(fields.take(1));
    asOnTape(0x8D, state, kind, answer);
    append(answer, state.counters.operations(Counters::documentNumber), 2);
}

template <int layout>
void registerItem(State& state, Fields& fields, Bytes& answer) {
    fields.take(layout + 1);  // and the first line
    // Kinds 0 to 3 become the commands 0x80 to 0x83. Reading the kind needs an open receipt, which
    // OpenReceipt in the table below asks for.
    asOnTape(0x80 + static_cast<int>(state.receipt->kind), state, fields, answer);
}

template <int layout>
void adjust(State& state, Fields& fields, Bytes& answer) {
    fields.take(layout);
    const bool isSurcharge = fields.number(1) != 0;
    fields.take(1);
    asOnTape(isSurcharge ? 0x87 : 0x86, state, fields, answer);
}

template <int layout>
void close(State& state, Fields& fields, Bytes& answer) {
    fields.take(layout + 1);
    asOnTape(0x85, state, fields, answer);
}

void configure(State&, Fields&, Bytes&) {}

void fillLine(State& state, Fields& fields, Bytes&) {
    const int line = static_cast<int>(fields.number(1));
    state.older.sheet.lines[line] = fields.text(fields.left());
}

void clearLine(State& state, Fields& fields, Bytes&) {
    state.older.sheet.lines.erase(static_cast<int>(fields.number(1)));
}

void clearLines(State& state, Fields&, Bytes&) { state.older.sheet.lines.clear(); }

void print(State& state, Fields& fields, Bytes&) {
    SheetPrinter& sheet = state.older.sheet;
    if (sheet.lines.empty()) throw Refusal::NothingForSheet;
    if (!sheet.present) throw Refusal::NoSheet;
    // Begun here and not by State::beginDocument(), so the sheet gets no header rows and the
    // table's noPrinting field is not asked.
    sheet.tape.begin(false);
    for (const auto& [number, text] : sheet.lines) sheet.tape.line(text);
    sheet.tape.cut();
    if (fields.number(1) == 0) sheet.lines.clear();
}

void repeat(State& state, Fields&, Bytes&) {
    if (!state.older.sheet.tape.repeat()) throw Refusal::NothingToRepeat;
}

void eject(State& state, Fields&, Bytes&) {
    if (!std::exchange(state.older.sheet.present, false)) throw Refusal::NoSheet;
    // Stays set until a status has told it once; appendFlagsAndMode() clears it.
    state.older.sheet.moving = true;
}

// The least text that the receipt commands carry. Both forms of a command leave the same to the
// tape's one: 0x72 has at least 37 + 40 bytes and drops 22, 0x73 has 16 + 40 and drops 1, so 55
// remain either way.
constexpr std::size_t text = 40;

constexpr Command commands[] = {
    {0x2A, 1, 1, Anybody, eject},
    {0x70, 21, 21, Prints | OpenShift | NoReceipt, open},
    {0x71, 8, 8, Prints | OpenShift | NoReceipt, open},
    {0x72, 37 + text, any, Prints | OpenReceipt, registerItem<21>},
    {0x73, 16 + text, any, Prints | OpenReceipt, registerItem<0>},
    {0x74, 23 + text, any, Prints | OpenReceipt, adjust<12>},
    {0x75, 11 + text, any, Prints | OpenReceipt, adjust<0>},
    {0x76, 137 + text, any, Prints | OpenReceipt, close<110>},
    {0x77, 27 + text, any, Prints | OpenReceipt, close<0>},
    {0x78, 204, 204, Anybody, configure},
    {0x79, 0, 0, Anybody, configure},
    {0x7A, 1, any, Anybody, fillLine},
    {0x7B, 1, 1, Anybody, clearLine},
    {0x7C, 0, 0, Anybody, clearLines},
    {0x7D, 2, 2, Prints, print},
    {0x7E, 6, 6, Anybody, configure},
    {0xE1, 0, 0, Prints, repeat},
};

}  // namespace

std::span<const Command> sheetCommands() { return commands; }

}  // namespace emulator
