// What the older and the newer commands of a receipt have in common.
#pragma once

#include "emulator/till/Documents.h"

namespace emulator {

// All of these refuse before anything has changed.
void openReceipt(State& state, Kind kind, bool correction);
void sell(State& state, Kind kind, const Item& item);  // opens a receipt where none is open

struct Closed {
    std::int64_t change;
    Signed document;
};
Closed closeReceipt(State& state, const Payment& payment, const std::string& text);

}  // namespace emulator
