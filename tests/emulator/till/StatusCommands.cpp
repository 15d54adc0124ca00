/*
 * Answers questions about the till's state and registers, and sets its clock, date and unit of
 * money. Both statuses share the part with flags, mode and paper, and poll the tape only after the
 * answer is complete, so the answer shows the tape as it was before. A date is changed in two
 * steps: the first only notes it, which puts the till into its own mode, and the clock moves once
 * the same date is sent again.
 */
#include <utility>

#include "emulator/till/State.h"

namespace emulator {

namespace {

// Two ribbons with their sensors and levers.
constexpr int flags = 0x03C3, receiptPaper = 0x0082;
constexpr int sheetMoves = 0x0004, sheetIsPresent = 0x0008, inHundredths = 0x0010;

// Asking changes the state: a moving sheet is reported once and then forgotten. With the paper
// ended the base flags 0x03C3 lose 0x0082 and become 0x0341, before the bits for the sheet and the
// unit are added.
void appendFlagsAndMode(State& state, Bytes& answer) {
    const Tape& tape = state.tape;
    SheetPrinter& sheet = state.older.sheet;
    append(answer,
           (tape.paper() == Tape::Paper::Ended ? flags & ~receiptPaper : flags) |
               (std::exchange(sheet.moving, false) ? sheetMoves : 0) |
               (sheet.present ? sheetIsPresent : 0) | (state.unit == 1 ? inHundredths : 0),
           2);
    append(answer, state.mode(), 1);
    const int waiting = tape.paper() == Tape::Paper::Ended      ? 2
                        : tape.paper() == Tape::Paper::Replaced ? 3
                                                                : 0;
    // Trouble with the paper goes before a busy tape, so 5 is told only when neither 2 nor 3
    // applies.
    append(answer, waiting ? waiting : tape.busy() ? 5 : 0, 1);
}

void shortStatus(State& state, Fields&, Bytes& answer) {
    appendFlagsAndMode(state, answer);
    const std::size_t items = state.receipt ? state.receipt->items.size() : 0;
    append(answer, items, 1);
    append(answer, fromHex("A8 D8 00 00"));  // voltages; no results of other units
    // The high byte of the number of items, whose low byte went ahead: 300 items are sent as 44
    // here above and 1 here.
    append(answer, items >> 8, 1);
    append(answer, 0, 3);
    state.tape.poll();
}

void fullStatus(State& state, Fields&, Bytes& answer) {
    answer.insert(answer.end(), state.version.begin(), state.version.end());
    append(answer, state.build, 2);
    append(answer, fromHex(state.built + " 01"));
    append(answer, state.counters.operations(Counters::documentNumber), 2);
    appendFlagsAndMode(state, answer);
    append(answer, fromHex("00 31 30 01 00 01 02 17"));
    append(answer, dateBytes(state.clock));
    append(answer, timeBytes(state.clock));
    // An open shift gives 0x41, and one that has lasted 24 hours gives 0xC1.
    append(answer, 0x01 | (state.shift.open ? 0x40 : 0) | (state.shiftTooLong() ? 0x80 : 0), 1);
    append(answer, std::stoull(state.tables.text(Tables::storage, 1, 1)), 4);
    // The number of the last closed shift: while shift 3 is open this is 2, and after closing it
    // is 3.
    append(answer, state.shift.number - state.shift.open, 2);
    append(answer, fromHex("00 08 01 05"));
    const std::string taxpayer = state.tables.text(Tables::storage, 1, 2);
    // std::stoull throws on an empty text, so a till without a taxpayer's number answers zero.
    append(answer, taxpayer.empty() ? 0 : std::stoull(taxpayer), 6);
    if (state.older.model > Model::Plain || state.tagsComeFirst)
        append(answer, 0, 2);  // what such a model adds
    state.tape.poll();
}

void moneyRegister(State& state, Fields& fields, Bytes& answer) {
    // The number takes all the bytes that are left, one or two, so one byte reaches registers up
    // to 255 and two bytes are needed for 4096 to 4522.
    const int number = static_cast<int>(fields.number(static_cast<int>(fields.left())));
    if (number > 255 && (number < 4096 || number > 4522)) throw Refusal::Parameters;
    state.appendSum(answer, state.counters.money(number), 6);
}

void operationRegister(State& state, Fields& fields, Bytes& answer) {
    append(answer, state.counters.operations(static_cast<int>(fields.number(1))), 2);
}

constexpr int hundredths = 1, wholeRoubles = 100;  // in kopecks

void setDecimalPoint(State& state, Fields& fields, Bytes&) {
    state.unit = fields.number(1) ? hundredths : wholeRoubles;
}

std::chrono::sys_days dateIn(Fields& fields) {
    const std::chrono::day day(static_cast<unsigned>(fields.number(1)));
    const std::chrono::month month(static_cast<unsigned>(fields.number(1)));
    const std::chrono::year year(2000 + static_cast<int>(fields.number(1)));
    // Checked as a whole, so that 31 February is refused as well as month 13.
    if (!(year / month / day).ok()) throw Refusal::BadDate;
    return year / month / day;
}

void setTime(State& state, Fields& fields, Bytes&) {
    const std::chrono::hours hours(fields.number(1));
    const std::chrono::minutes minutes(fields.number(1));
    const std::chrono::seconds seconds(fields.number(1));
    if (hours.count() > 23 || minutes.count() > 59 || seconds.count() > 59)
        throw Refusal::Parameters;
    // Keeps the day and replaces only the time within it.
    state.clock = std::chrono::floor<std::chrono::days>(state.clock) + hours + minutes + seconds;
}

void setDate(State& state, Fields& fields, Bytes&) { state.unconfirmedDate = dateIn(fields); }

void confirmDate(State& state, Fields& fields, Bytes&) {
    if (!state.unconfirmedDate) throw Refusal::WrongMode;
    const std::chrono::sys_days date = dateIn(fields);
    // A different date is refused but the noted one stays, so the host can confirm again.
    if (date != *state.unconfirmedDate) throw Refusal::OtherDate;
    // Moves the clock by whole days, which keeps the time of day: from 25 December 12:00 to 1
    // January is seven days on, still 12:00.
    state.clock += date - std::chrono::floor<std::chrono::days>(state.clock);
    state.unconfirmedDate.reset();
}

// Passwords and settings are gone, and the date with a lost memory.
void resetMemory(State& state, Fields&, Bytes&) {
    state.tables.reset();
    state.unit = wholeRoubles;
    // The empty date is 1 January 1970, which dateIn() cannot give because its years start at
    // 2000. No confirmation can match it, so the host has to set a date first.
    if (std::exchange(state.lostMemory, 0)) state.unconfirmedDate = std::chrono::sys_days();
}

constexpr Command commands[] = {
    {0x10, 0, 0, Question, shortStatus},
    {0x11, 0, 0, Question, fullStatus},
    {0x16, 0, 0, Question | NoPassword | NoOperator, resetMemory},
    {0x1A, 1, 2, Question, moneyRegister},
    {0x1B, 1, 1, Question, operationRegister},
    {0x20, 1, 1, ClosedShift | NoOperator, setDecimalPoint},
    {0x21, 3, 3, ClosedShift | NoOperator, setTime},
    {0x22, 3, 3, Question | ClosedShift | NoOperator, setDate},
    {0x23, 3, 3, Question | NoOperator, confirmDate},
};

}  // namespace

std::span<const Command> statusCommands() { return commands; }

}  // namespace emulator
