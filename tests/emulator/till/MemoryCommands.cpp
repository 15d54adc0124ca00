// The fiscal memory: who the register belongs to, and the totals of all closed shifts. And the list
// of wares.

#include "emulator/till/Letters.h"
#include "emulator/till/Shifts.h"

namespace emulator {

namespace {

// Limits the list in the state and gives the count of those that remain.
constexpr std::size_t mostFiscalizations = 16;

// The width is that of the number field, the only difference between the two commands: 4 + 7 + 6 =
// 17 bytes or 4 + 5 + 6 = 15, as in the table.
template <int widthOfNumber>
void fiscalize(State& state, Fields& fields, Bytes& answer) {
    std::vector<Fiscalization>& all = state.older.fiscalizations;
    // Refused before anything is read or stored. It also keeps the subtraction below from going
    // under zero.
    if (all.size() == mostFiscalizations) throw Refusal::TooOftenFiscalized;
    Fiscalization next = {};
    next.inspectorPassword = fields.number(4);
    next.number = fields.number(widthOfNumber);
    next.taxpayer = fields.number(6);
    next.shift = state.shift.number;
    next.time = state.clock;
    all.push_back(next);
    // Counted after the new entry is in: the third fiscalization answers 3 done and 13 left.
    append(answer, all.size(), 1);
    append(answer, mostFiscalizations - all.size(), 1);
    append(answer, next.shift, 2);
    append(answer, dateBytes(next.time));
}

void fiscalization(State& state, Fields& fields, Bytes& answer) {
    const std::uint64_t number = fields.number(1);
    // Numbers begin with 1, so zero has to be refused before one is subtracted for the index.
    if (number < 1 || number > state.older.fiscalizations.size()) throw Refusal::NoData;
    const Fiscalization& found = state.older.fiscalizations[number - 1];
    append(answer, found.inspectorPassword, 4);
    append(answer, found.number, 5);
    append(answer, found.taxpayer, 6);
    append(answer, found.shift, 2);
    append(answer, dateBytes(found.time));
    if (state.older.model == Model::SKNO) append(answer, Bytes(20, ' '));
}

void appendTotals(Bytes& answer, const Shifts& shifts) {
    const auto totals = totalsOf(shifts);
    // The first kind has eight bytes and the other three have six, 26 in all.
    for (int kind = 0; kind < 4; ++kind) append(answer, totals[kind], kind == 0 ? 8 : 6);
}

void recordsSum(State& state, Fields& fields, Bytes& answer) {
    // Zero asks for all shifts, any other value for those since the last fiscalization.
    const bool all = fields.number(1) == 0;
    const auto& fiscalizations = state.older.fiscalizations;
    // The shift noted at a fiscalization belongs to the time before it: if it was 5, the sum
    // begins with 6. With none, or for all, it begins with 1.
    const int after = all || fiscalizations.empty() ? 0 : fiscalizations.back().shift;
    appendTotals(answer, shiftsBetween(state, after + 1, state.shift.number));
}

void lastRecord(State& state, Fields&, Bytes& answer) {
    if (state.older.shifts.empty()) throw Refusal::NoData;
    append(answer, 1, 1);  // of a shift
    append(answer, dateBytes(state.older.shifts.back().time));
}

// Needs at least one shift, as front and back of an empty list are undefined. Dates come before
// numbers.
void appendRange(Bytes& answer, const Shifts& shifts) {
    append(answer, dateBytes(shifts.front().time));
    append(answer, dateBytes(shifts.back().time));
    append(answer, shifts.front().number, 2);
    append(answer, shifts.back().number, 2);
}

void range(State& state, Fields&, Bytes& answer) {
    if (state.older.shifts.empty()) throw Refusal::NoData;
    appendRange(answer, state.older.shifts);
}

// The parameter is the function that reads the range from the fields and picks the shifts, so one
// body serves dates and numbers. It runs after the leading byte is taken, and the answer repeats
// the range really found.
template <Shifts (*chosen)(const State&, Fields&)>
void report(State& state, Fields& fields, Bytes& answer) {
    fields.take(1);  // short or full
    const Shifts shifts = chosen(state, fields);
    for (const std::string& line : linesOf(shifts)) state.tape.line(line);
    appendRange(answer, shifts);
}

template <Shifts (*chosen)(const State&, Fields&)>
void shortReport(State& state, Fields& fields, Bytes& answer) {
    // Nothing is printed here. The answer has the numbers before the dates, the reverse of
    // appendRange, so that helper cannot be used.
    const Shifts shifts = chosen(state, fields);
    append(answer, shifts.front().number, 2);
    append(answer, shifts.back().number, 2);
    append(answer, dateBytes(shifts.front().time));
    append(answer, dateBytes(shifts.back().time));
    appendTotals(answer, shifts);
}

void check(State& state, Fields&, Bytes& answer) { append(answer, state.older.shifts.size(), 2); }

// For commands that are accepted but change nothing and add nothing to the answer.
void nothing(State&, Fields&, Bytes&) {}

// Uses find, so asking for an unknown code adds no ware. The reference points into the map and
// holds until that ware is removed.
Ware& wareIn(State& state, Fields& fields) {
    const auto found = state.older.wares.find(static_cast<int>(fields.number(2)));
    if (found == state.older.wares.end()) throw Refusal::UnknownWare;
    return found->second;
}

void writeWare(State& state, Fields& fields, Bytes&) {
    const int code = static_cast<int>(fields.number(2));
    const std::uint64_t price = fields.number(5);
    const int department = static_cast<int>(fields.number(1));
    const Bytes taxes = fields.take(4);
    // A code that is already in use gets the new ware in place of the old. The name is the rest of
    // the command and may be empty, since 2 + 5 + 1 + 4 = 12 is the least length.
    state.older.wares[code] = {price, department, taxes, fields.text(fields.left())};
}

void readWare(State& state, Fields& fields, Bytes& answer) {
    const Ware& ware = wareIn(state, fields);
    append(answer, ware.price, 5);
    append(answer, ware.department, 1);
    append(answer, ware.taxes);
    Bytes name = bytesOf(ware.name, Letters::Till);
    // Brings the name to a fixed 54 bytes: a shorter one is filled with zeros, not with blanks as
    // in padded, and a longer one is cut.
    name.resize(54);
    append(answer, name);
}

void removeWare(State& state, Fields& fields, Bytes&) {
    // Removing an unknown code is no error, unlike reading one.
    state.older.wares.erase(static_cast<int>(fields.number(2)));
}

// Two pairs of codes differ only in a template argument, the width of the number or the choice of
// shifts, and the lengths must follow it: a report takes one byte more than its short form.
constexpr Command commands[] = {
    {0x0D, 17, 17, ClosedShift | NoOperator, fiscalize<7>},
    {0x4A, 12, any, Anybody, writeWare},
    {0x4B, 2, 2, Anybody, readWare},
    {0x4C, 2, 2, Anybody, removeWare},
    {0x60, 4, 4, ClosedShift | NoOperator, nothing},
    {0x61, 0, 0, NoPassword | NoOperator, nothing},
    {0x62, 1, 1, Anybody, recordsSum},
    {0x63, 0, 0, Anybody, lastRecord},
    {0x64, 0, 0, NoOperator, range},
    {0x65, 15, 15, ClosedShift | NoOperator, fiscalize<5>},
    {0x66, 7, 7, Prints | NoOperator, report<shiftsByDate>},
    {0x67, 5, 5, Prints | NoOperator, report<shiftsByNumber>},
    {0x69, 1, 1, NoOperator, fiscalization},
    {0x6A, 1, 1, Anybody, check},
    {0xD2, 4, 4, NoOperator, shortReport<shiftsByNumber>},
    {0xD3, 6, 6, NoOperator, shortReport<shiftsByDate>},
};

}  // namespace

std::span<const Command> memoryCommands() { return commands; }

}  // namespace emulator
