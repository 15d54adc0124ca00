// What the driver object tells the marking-code bridge of its register. The bridge implements this
// and decides who hears of it: only whoever has subscribed to the register of that serial number.
//
// Called on the thread that runs the command, after the register has done its work, or on the one
// that updates its firmware: an exception is logged, and changes nothing.
#pragma once

#include <string>

namespace talvex {

class IBridgeEvents {
  public:
    virtual ~IBridgeEvents() = default;
    virtual void ShiftOpened(const std::string& serialNumber) = 0;
    virtual void ShiftClosed(const std::string& serialNumber) = 0;
    virtual void CashierNamed(const std::string& serialNumber, const std::string& name) = 0;
    // In between the register answers nobody, and the bridge lets go of it.
    virtual void UpdateStarts() = 0;
    virtual void UpdateEnded() = 0;
};

}  // namespace talvex
