// What the operating system knows of this moment, this thread and this computer.
#pragma once

#include <mutex>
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

// A fork waits until nobody holds this mutex, which lives as long as the process: the child would
// lack the thread that frees it. Whoever holds one of these takes no other.
std::mutex& lockedWhileForking(std::mutex& mutex);

std::string GetCompName();  // "" when the system cannot give it

}  // namespace talvex
