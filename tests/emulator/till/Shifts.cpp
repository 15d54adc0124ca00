/*
 * Picks closed shifts out of the till's history and turns them into sums and printable lines. The
 * functions that read a command's fields take both bounds in the order they were sent, filter, and
 * refuse an empty choice; the other functions accept an empty list.
 */
#include "emulator/till/Shifts.h"

#include <algorithm>

namespace emulator {

namespace {

Shifts chosen(const State& state, const auto& isWanted) {
    Shifts shifts;
    std::ranges::copy_if(state.older.shifts, std::back_inserter(shifts), isWanted);
    return shifts;
}

// Gives back its own argument, so the result has to be copied within the calling expression, as
// both callers do by returning a value.
const Shifts& some(const Shifts& shifts) {
    if (shifts.empty()) throw Refusal::NoData;
    return shifts;
}

}  // namespace

Shifts shiftsBetween(const State& state, int first, int last) {
    return chosen(state, [=](const ShiftRecord& shift) {
        return shift.number >= first && shift.number <= last;
    });
}

Shifts shiftsByNumber(const State& state, Fields& fields) {
    // Read in a statement of its own, because the order in which the arguments of a call are
    // evaluated is not fixed.
    const int first = static_cast<int>(fields.number(2));
    return some(shiftsBetween(state, first, static_cast<int>(fields.number(2))));
}

Shifts shiftsByDate(const State& state, Fields& fields) {
    // Turns the bytes around so that comparing them from the left compares dates: day 5, month 2,
    // year 26 becomes 26, 2, 5. Both bounds are included.
    const auto sortable = [](Bytes date) { return std::ranges::reverse(date), date; };
    const Bytes first = sortable(fields.take(3)), last = sortable(fields.take(3));
    return some(chosen(state, [&](const ShiftRecord& shift) {
        const Bytes date = storageDateBytes(shift.time);
        return date >= first && date <= last;
    }));
}

std::array<std::int64_t, 4> totalsOf(const Shifts& shifts) {
    std::array<std::int64_t, 4> totals{};
    for (const ShiftRecord& shift : shifts)
        for (int kind = 0; kind < 4; ++kind) totals[kind] += shift.totals[kind];
    return totals;
}

std::vector<std::string> linesOf(const Shifts& shifts) {
    // Only kind 0 is printed; the sums of the other kinds come from totalsOf() alone.
    std::vector<std::string> lines = {"ОТЧЕТ ПО СМЕНАМ"};
    for (const ShiftRecord& shift : shifts)
        lines.push_back("СМЕНА " + std::to_string(shift.number) + " =" + amount(shift.totals[0]));
    lines.push_back("ИТОГ =" + amount(totalsOf(shifts)[0]));
    return lines;
}

}  // namespace emulator
