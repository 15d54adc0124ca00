// Everything that a till remembers.
#pragma once

#include "emulator/till/Tables.h"

namespace emulator {

struct State {
    Tables tables;
    int operatorNumber = 0;  // who gave the command that is being carried out
};

}  // namespace emulator
