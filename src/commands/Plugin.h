// What listens to the register's commands. The receipt export, the receipt copy, the payment
// terminal and the like implement this interface; whoever creates the driver object hands them in.
//
// Plug-ins are called on the thread that runs the command. A hook may send commands of its own,
// which the plug-ins hear of as well, and may set any property: after each call the host, and the
// next plug-in, find everything as it was. Since the answer to its first command replaces what the
// host's command has left in the properties, the result included, a hook takes that beforehand.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "platform/FunctionRef.h"

namespace talvex {

class TFiscalPrinter;

class IDriverPlugin {
  public:
    virtual ~IDriverPlugin() = default;

    // Whether a hook wants to see this command. Saving the state costs more than all the rest of
    // the driver's work, so a plug-in names what it needs and no more.
    virtual bool HandlesBefore(std::uint16_t /*command*/) const { return false; }
    virtual bool HandlesAfter(std::uint16_t /*command*/) const { return false; }

    virtual void BeforeCommand(std::uint16_t /*command*/) {}  // an exception stops the command
    virtual void AfterCommand(std::uint16_t /*command*/) {}   // whatever its result
    // Wants to know when a receipt has ended unseen: see ReceiptWatch.
    virtual bool FollowsReceipts() const { return false; }
    // The host's call is over, with all its commands. Asked first, as before a command.
    virtual bool HandlesCallEnd() const { return false; }
    virtual void CallEnded() {}
    virtual void Connect() {}
    virtual void Disconnect() {}  // for a firmware update

    // The settings store has changed: both mean that a plug-in reads its own settings anew.
    virtual void SaveParams() {}
    virtual void LoadParams() {}

    // Settings in a file of the plug-in's own are read and written together with the driver's. What
    // cannot be saved is thrown, and becomes the host's result.
    virtual void LoadFile() {}
    virtual void SaveFile() {}
};

// A hook's last word on a command, which is not sent. It raises: the register is not asked for a
// text, and the driver does not try again on its own account, unless a receipt of 1C lacks paper.
[[noreturn]] void Withhold(int code, std::string_view text);
int withheldCommands();  // on this thread so far: whoever gets a mere result code compares them

class TDriverPlugins {
  public:
    explicit TDriverPlugins(TFiscalPrinter& printer) : printer_(printer) {}

    // They hear of everything in the order in which they came.
    void Add(std::unique_ptr<IDriverPlugin> plugin) { plugins_.push_back(std::move(plugin)); }

    bool FollowReceipts() const;

    // The first exception ends the round and reaches the caller.
    void BeforeCommand(std::uint16_t command);
    void SaveFile();

    // These never fail: what one plug-in throws is logged, and the next is called.
    void AfterCommand(std::uint16_t command);
    void CallEnded();
    void Connect();
    void Disconnect();
    void SaveParams();
    void LoadParams();
    void LoadFile();

  private:
    void call(FunctionRef<void()> work);

    TFiscalPrinter& printer_;
    std::vector<std::unique_ptr<IDriverPlugin>> plugins_;
};

}  // namespace talvex
