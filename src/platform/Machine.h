// What the operating system knows of this moment, this thread and this computer.
#pragma once

#include <string>

#include "platform/Date.h"

namespace talvex {

struct LocalTime {
    DateTime time;
    int millisecond = 0;
};
LocalTime localNow();  // of one reading of the clock

int minutesEastOfUTC();  // the local time of now; negative in the west

int currentProcessId();
long currentThreadId();  // as process lists show it

std::string GetCompName();  // "" when the system cannot give it

}  // namespace talvex
