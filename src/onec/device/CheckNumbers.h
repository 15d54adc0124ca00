// The number of the next non-fiscal document of each register, which registers do not count
// themselves. Kept for the current user, wherever the other settings lie. Never throws.
#pragma once

#include <string>

namespace talvex {

int ReadCheckNumber(const std::string& serialNumber);  // 1 for a register that is new
void WriteCheckNumber(const std::string& serialNumber, int number);

}  // namespace talvex
