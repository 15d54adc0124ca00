/*
 * Opens and closes shifts and prints the reports in between. Each handler prints a document from
 * the counters: reports end it unsigned, while opening and closing end it with what signShift()
 * returns. Both shift handlers ask the storage first, so that a refusal there leaves the till as
 * it was. Closing also keeps a record of the shift's turnovers, from which the reports of older
 * registers are made later.
 */
#include "emulator/till/Documents.h"

namespace emulator {

namespace {

constexpr int tapeReports = 164, departmentReports = 165, taxReports = 178;  // operation registers

// The names stand in the order of Kind, and the registers of receipts follow one another in that
// order too, so one index serves the name, the count and the turnover.
void printTotals(State& state) {
    constexpr const char* names[] = {"ПРИХОДА", "РАСХОДА", "ВОЗВРАТОВ ПРИХОДА",
                                     "ВОЗВРАТОВ РАСХОДА"};
    const Counters& counters = state.counters;
    for (int kind = 0; kind < 4; ++kind) {
        const int receipts = counters.operations(Counters::receipts + kind);
        state.tape.ends(std::string(names[kind]) + " " + std::to_string(receipts),
                        "=" + amount(counters.turnover(static_cast<Kind>(kind))));
    }
    state.tape.ends("ВНЕСЕНИЙ", "=" + amount(counters.money(Counters::cashIn)));
    state.tape.ends("ВЫПЛАТ", "=" + amount(counters.money(Counters::cashOut)));
    state.tape.ends("НАЛИЧНЫХ В КАССЕ", "=" + amount(counters.money(Counters::cash)));
}

// The three kinds of report below print the same totals and differ in title and register. The
// report is counted before it is printed.
void report(State& state, const char* title, int number) {
    state.counters.count(number);
    state.beginDocument(title);
    printTotals(state);
    state.endDocument();
}

void reportOnly(State& state, Fields&, Bytes&) {
    report(state, "СУТОЧНЫЙ ОТЧЕТ БЕЗ ГАШЕНИЯ", Counters::reports);
}

void departments(State& state, Fields&, Bytes&) {
    report(state, "ОТЧЕТ ПО ОТДЕЛАМ", departmentReports);
}

void taxes(State& state, Fields&, Bytes&) { report(state, "ОТЧЕТ ПО НАЛОГАМ", taxReports); }

void operationRegisters(State& state, Fields&, Bytes&) {
    report(state, "ОПЕРАЦИОННЫЕ РЕГИСТРЫ", tapeReports);
}

void openShift(State& state, Fields&, Bytes&) {
    state.storage.expect(Begun::ShiftOpening);
    // The whole shift is replaced, so its count of receipts starts again from zero while the
    // number goes on from the last shift.
    state.shift = {.open = true, .number = state.shift.number + 1, .openedAt = state.clock};
    state.counters.openShift(state.shift.number);
    state.beginDocument("ОТКРЫТИЕ СМЕНЫ " + std::to_string(state.shift.number));
    state.endDocument(signShift(state, Form::ShiftOpening));
}

void closeShift(State& state, Fields&, Bytes&) {
    state.storage.expect(Begun::ShiftClosing);
    state.beginDocument("ЗАКРЫТИЕ СМЕНЫ " + std::to_string(state.shift.number));
    printTotals(state);
    state.endDocument(signShift(state, Form::ShiftClosing));
    // The turnovers are copied before counters.closeShift() ends the counting for this shift, and
    // the shift counts as open until everything else is done.
    ShiftRecord record = {.number = state.shift.number, .time = state.clock, .totals = {}};
    for (int kind = 0; kind < 4; ++kind)
        record.totals[kind] = state.counters.turnover(static_cast<Kind>(kind));
    state.older.shifts.push_back(record);
    state.counters.closeShift();
    state.shift.open = false;
}

constexpr unsigned inShift = Prints | OpenShift | NoReceipt;

constexpr Command commands[] = {
    {0x2C, 0, 0, inShift, operationRegisters},
    {0x40, 0, 0, inShift, reportOnly},
    {0x41, 0, 0, inShift, closeShift},
    {0x42, 0, 0, inShift, departments},
    {0x43, 0, 0, inShift, taxes},
    {0xE0, 0, 0, Prints | ClosedShift, openShift},
};

}  // namespace

std::span<const Command> shiftCommands() { return commands; }

}  // namespace emulator
