// What the older and the newer commands of a receipt have in common.
#pragma once

#include "emulator/till/State.h"

namespace emulator {

void openReceipt(State& state, Kind kind, bool correction);
void sell(State& state, Kind kind, const Item& item);  // opens a receipt where none is open
std::int64_t closeReceipt(State& state, const Payment& payment, const std::string& text);  // change

}  // namespace emulator
