// Tells the marking-code bridge, whose threads wait for it, that some driver object of this process
// is sending a command. Objects and nested commands are counted.
#pragma once

#include <atomic>

namespace talvex {

class DriverBusy {
  public:
    DriverBusy() { ++count(); }
    ~DriverBusy() { --count(); }
    DriverBusy(const DriverBusy&) = delete;
    DriverBusy& operator=(const DriverBusy&) = delete;

    static bool IsBusy() { return count() > 0; }

  private:
    static std::atomic<int>& count() {
        static std::atomic<int> commands = 0;
        return commands;
    }
};

}  // namespace talvex
