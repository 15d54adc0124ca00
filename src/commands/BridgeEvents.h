// What the driver object tells the marking-code bridge of its register. The bridge implements this.
//
// Called on the thread that runs the command, after the register has done its work, or on the one
// that updates its firmware: an exception is logged, and changes nothing.
#pragma once

#include <string>
#include <vector>

namespace talvex {

struct TexKi;
struct TimcDataOnline;

class IBridgeEvents {
  public:
    virtual ~IBridgeEvents() = default;
    // Asked first: for a register that nobody has subscribed to no event is made.
    virtual bool IsSubscribed(const std::string& serialNumber) = 0;
    virtual void CommandFailed(const std::string& serialNumber, int code,
                               const std::string& text) = 0;
    virtual void CodeSent(const std::string& serialNumber, const TimcDataOnline& code) = 0;
    virtual void ReceiptClosed(const std::string& serialNumber, int document,
                               const std::vector<TexKi>& codes) = 0;
    virtual void ShiftOpened(const std::string& serialNumber) = 0;
    virtual void ShiftClosed(const std::string& serialNumber) = 0;
    virtual void CashierNamed(const std::string& serialNumber, const std::string& name) = 0;
    // In between the register answers nobody, and the bridge lets go of it.
    virtual void UpdateStarts() {}
    virtual void UpdateEnded() {}
};

}  // namespace talvex
