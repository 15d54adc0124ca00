// The program dfu-util, which writes firmware over USB into registers that wait for it. It knows
// nothing of registers, and would write into any device that offers the same protocol, so whoever
// calls says on which port of the bus the right one is.
#pragma once

#include <chrono>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>

#include "platform/Files.h"

namespace talvex {

// The program says that it failed, and may do better the next time.
class EDFUException : public std::runtime_error {
  public:
    EDFUException(int exitCode, std::string_view reason, bool hasBegun);

    const bool HasBegun;  // the register's old firmware is gone
};

// The ports of the devices that wait for firmware: "1-2.4".
std::set<std::string> FindDFUDevices();

// Returns when the device has taken the whole file. A program that says nothing for so long is
// ended, and has failed.
void DFUUtil(const Path& file, const std::string& port, std::chrono::milliseconds longestSilence);

}  // namespace talvex
