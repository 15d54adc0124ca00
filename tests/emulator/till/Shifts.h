// The closed shifts of older registers, chosen for a report by their dates or numbers.
#pragma once

#include "emulator/till/State.h"

namespace emulator {

using Shifts = std::vector<ShiftRecord>;

Shifts shiftsBetween(const State& state, int first, int last);
// As commands ask for them; refused when there are none.
Shifts shiftsByDate(const State& state, Fields& fields);
Shifts shiftsByNumber(const State& state, Fields& fields);

std::array<std::int64_t, 4> totalsOf(const Shifts& shifts);
std::vector<std::string> linesOf(const Shifts& shifts);  // a title, each shift, the sum

}  // namespace emulator
