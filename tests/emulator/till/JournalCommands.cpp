// The electronic journal: its reports, which are printed or read line by line, its activation, and
// the answers of the device that some models have in its place.

#include "emulator/till/Letters.h"
#include "emulator/till/Shifts.h"

namespace emulator {

namespace {

// Sent as five bytes. The heading in makeReady spells the same digits as text, so both have to
// change together.
constexpr std::uint64_t journalNumber = 1'234'567'890;
const Bytes statusOfSKNO = {0x01, 0x02};

// Closing leaves the journal marked as active, so a closed one fails here and in activate as well.
// No command in the table opens it again.
void requireJournal(const State& state) {
    if (!state.older.journal.active || state.older.journal.closed) throw Refusal::JournalState;
}

enum class Range { Dates, Numbers, OneShift };

// Each kind of range reads its own fields, so the caller must have taken everything that stands
// before them. A single shift is a range that begins and ends with the same number.
Shifts shiftsIn(const State& state, Fields& fields, Range range) {
    if (range == Range::Dates) return shiftsByDate(state, fields);
    if (range == Range::Numbers) return shiftsByNumber(state, fields);
    const int shift = static_cast<int>(fields.number(2));
    return shiftsBetween(state, shift, shift);
}

// What stands before the range: its type, and for some the department.
template <Range range, int before>
void print(State& state, Fields& fields, Bytes&) {
    requireJournal(state);
    // These bytes are skipped and have no effect on the report. The length in the table is their
    // number plus the range: 2 + 4 = 6 for shift numbers. With zero nothing is taken.
    fields.take(before);
    for (const std::string& line : linesOf(shiftsIn(state, fields, range))) state.tape.line(line);
}

// The same report as in print, but kept for reading instead of going to the tape. The answer holds
// only the heading; the lines follow one by one through readOn.
template <Range range, int before>
void makeReady(State& state, Fields& fields, Bytes& answer) {
    requireJournal(state);
    fields.take(before);
    const auto lines = linesOf(shiftsIn(state, fields, range));
    // Stored backwards, because readOn takes lines from the end, where removing is cheap: lines A,
    // B, C are kept as C, B, A and read as A first. A report that was not read to its end is
    // replaced.
    state.older.journal.unread = {lines.rbegin(), lines.rend()};
    append(answer, padded("ЭКЛЗ 1234567890", 16));
}

void readOn(State& state, Fields&, Bytes& answer) {
    std::vector<std::string>& unread = state.older.journal.unread;
    // This refusal is also how the host learns that the last line has been read.
    if (unread.empty()) throw Refusal::NoJournalData;
    append(answer, bytesOf(unread.back(), Letters::Till));
    // Removed only after its bytes are in the answer, since the reference from back() ends here.
    unread.pop_back();
}

// Drops the rest of the report, so the next readOn is refused until another report is made ready.
void interrupt(State& state, Fields&, Bytes&) { state.older.journal.unread.clear(); }

void activate(State& state, Fields&, Bytes&) {
    if (state.older.journal.active) throw Refusal::JournalState;
    state.older.journal.active = true;
}

void close(State& state, Fields&, Bytes&) {
    requireJournal(state);
    state.older.journal.closed = true;
}

void number(State&, Fields&, Bytes& answer) { append(answer, journalNumber, 5); }
void version(State&, Fields&, Bytes& answer) { append(answer, padded("EKLZ 1.5", 18)); }

void lastCode(State& state, Fields&, Bytes& answer) {
    // One model answers these codes with other contents, so it leaves before the fields of the
    // journal.
    if (state.older.model == Model::SKNO) return append(answer, fromHex("01 02 03"));
    // The first total of the last closed shift, or zero as long as no shift has been closed.
    append(answer, state.older.shifts.empty() ? 0 : state.older.shifts.back().totals[0], 5);
    append(answer, storageTimeBytes(state.clock));
    append(answer, state.counters.operations(Counters::documentNumber), 4);
    append(answer, journalNumber, 5);
    append(answer, state.older.journal.active, 1);
}

void totals(State& state, Fields&, Bytes& answer) {
    if (state.older.model == Model::SKNO) {
        append(answer, statusOfSKNO);
        append(answer, storageDateBytes(state.clock));
        return append(answer, timeBytes(state.clock));
    }
    append(answer, state.shift.number, 2);
    // The sums run over the closed shifts kept in the state, six bytes for each total.
    for (const std::int64_t total : totalsOf(state.older.shifts)) append(answer, total, 6);
}

void transmission(State& state, Fields&, Bytes& answer) {
    // Other models answer eleven zero bytes; the one named here sends 2 + 12 = 14.
    if (state.older.model != Model::SKNO) return append(answer, Bytes(11));
    append(answer, statusOfSKNO);
    append(answer, padded("SKNO-0000001", 12));
}

void setCustomer(State& state, Fields& fields, Bytes&) {
    state.older.journal.customer = static_cast<int>(fields.number(1));
}
void customer(State& state, Fields&, Bytes& answer) {
    append(answer, state.older.journal.customer, 1);
}
void permit(State& state, Fields&, Bytes& answer) { append(answer, state.older.journal.permit); }
void setPermit(State& state, Fields& fields, Bytes& answer) {
    // The three bytes are kept as they come and returned unchanged by permit.
    state.older.journal.permit = fields.take(3);
    append(answer, 0, 1);
}

// Activation with codes from the supplier: numbers here have two decimal digits in each byte.
void prepare(State& state, Fields&, Bytes& answer) {
    // In such hex text each pair of digits is one byte as it reads, which suits packed decimals:
    // "45 67" are the digits 4567 in two bytes. The shift number between the parts is binary.
    // Nothing in the state changes, so the command can be repeated.
    append(answer, fromHex("25 12 26 12 00 00"));
    append(answer, padded("000000001234", 12));
    append(answer, fromHex("00 77 01 23 45 67 00 00 00 00 00 00"));
    append(answer, state.shift.number, 2);
    append(answer, fromHex("00 00 00 56 78 00 00 00 07 00 00 42 09 03"));
}

void activateWithPermit(State& state, Fields& fields, Bytes& answer) {
    // Throws if the journal is already active, so the text is added only after a real activation.
    // The codes in the command are not compared with anything.
    activate(state, fields, answer);
    append(answer, padded("00000007 #000042", 40));
}

void activationState(State& state, Fields&, Bytes& answer) {
    // Closed comes first, then active. A new journal gives 0 0, an active one 0 1 and a closed one
    // 1 1; closing requires activation, so 1 0 does not arise from these commands.
    append(answer, {state.older.journal.closed, state.older.journal.active});
}

// Some codes share a handler, such as 0xAA and 0xF2 for closing, so a change to it reaches all of
// them. The template arguments must agree with the lengths beside them.
constexpr Command commands[] = {
    {0xA0, 8, 8, Prints | NoOperator, print<Range::Dates, 2>},
    {0xA1, 6, 6, Prints | NoOperator, print<Range::Numbers, 2>},
    {0xA2, 7, 7, Prints | NoOperator, print<Range::Dates, 1>},
    {0xA3, 5, 5, Prints | NoOperator, print<Range::Numbers, 1>},
    {0xA4, 2, 2, Prints | NoOperator, print<Range::OneShift, 0>},
    {0xA6, 2, 2, Prints | NoOperator, print<Range::OneShift, 0>},
    {0xA9, 0, 0, NoOperator, activate},
    {0xAA, 0, 0, NoOperator, close},
    {0xAB, 0, 0, NoOperator, number},
    {0xAC, 0, 0, NoOperator, interrupt},
    {0xAD, 0, 0, NoOperator, lastCode},
    {0xAE, 0, 0, NoOperator, totals},
    {0xB1, 0, 0, NoOperator, version},
    {0xB3, 0, 0, NoOperator, readOn},
    {0xB4, 2, 2, NoOperator, makeReady<Range::OneShift, 0>},
    {0xB6, 8, 8, NoOperator, makeReady<Range::Dates, 2>},
    {0xB7, 6, 6, NoOperator, makeReady<Range::Numbers, 2>},
    {0xB8, 7, 7, NoOperator, makeReady<Range::Dates, 1>},
    {0xB9, 5, 5, NoOperator, makeReady<Range::Numbers, 1>},
    {0xBA, 2, 2, NoOperator, makeReady<Range::OneShift, 0>},
    {0xBD, 0, 0, NoOperator, transmission},
    {0xD4, 0, 0, NoOperator, activationState},
    {0xE9, 1, 1, NoOperator, setCustomer},
    {0xEA, 0, 0, NoOperator, permit},
    {0xEB, 6, 6, NoOperator, prepare},
    {0xEC, 3, 3, NoOperator, setPermit},
    {0xED, 12, 12, NoOperator, activateWithPermit},
    {0xEE, 0, 0, NoOperator, prepare},
    {0xEF, 0, 0, NoOperator, customer},
    {0xF2, 0, 0, NoOperator, close},
};

}  // namespace

std::span<const Command> journalCommands() { return commands; }

}  // namespace emulator
