// The register's clock, and how commands carry dates and times.
#pragma once

#include <chrono>
#include <string>

#include "emulator/Line.h"

namespace emulator {

using Clock = std::chrono::sys_seconds;  // local time; the register knows no other

Bytes dateBytes(Clock time);         // day, month, year
Bytes timeBytes(Clock time);         // hour, minute, second
Bytes storageDateBytes(Clock time);  // year, month, day
Bytes storageTimeBytes(Clock time);  // year, month, day, hour, minute
std::string textOf(Clock time);      // "25.12.26 12:00"

}  // namespace emulator
