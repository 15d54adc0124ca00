// What the till writes into its fiscal storage. Each function signs one document and counts
// it; it refuses before anything has changed.
#pragma once

#include "emulator/till/State.h"

namespace emulator {

struct Registration {
    std::string taxpayer, number;
    int taxSystems = 0, workMode = 0;
    std::uint32_t reasons = 0;  // to register again
};

Signed signRegistration(State& state, Form form, const Registration& registration);
Signed signShift(State& state, Form form);
Signed signReceipt(State& state, const Totals& totals, const std::vector<Item>& items);
Signed signCorrection(State& state, const Totals& totals, int type,
                      const std::vector<Item>& items = {});
Signed signSettlements(State& state);
Signed signClosing(State& state);

void notifyOfCodes(State& state, const Signed& document, const std::vector<Item>& items);
void sendAll(State& state);  // the operator has every document

}  // namespace emulator
