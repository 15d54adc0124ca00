// What the service pages do with a register in several steps. They run beside the window's thread.
#pragma once

#include <functional>

#include "dialogs/frame/Driver.h"

namespace talvex {

// With the port open and locked for this driver alone. Failures are EDriverError.
void WithLockedPort(Driver& driver, const std::function<void()>& job);

struct SpeedChange {
    bool isSet = false;  // the register answers at the new speed
    int code = 0;        // what it said of it
    std::string text;
};

// Gives the register another speed (an index into the table of rates) and the driver the one at
// which it answers. The connection stands before and is closed after it.
SpeedChange SetRegisterSpeed(Driver& driver, int speed);

}  // namespace talvex
