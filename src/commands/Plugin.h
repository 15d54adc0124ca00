// What listens to the register's commands. The receipt copy, the payment terminal, the firmware
// update and the like implement this interface; the driver object owns them in a list.
//
// Plug-ins are called on the thread that runs the command, under the driver's send lock. They may
// send commands of their own: around the hooks the driver's state is saved and restored, so the
// host notices nothing of it.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/Log.h"

namespace talvex {

class IDriverPlugin {
  public:
    virtual ~IDriverPlugin() = default;

    // Whether the hooks want to see this command. Saving the state costs more than all the rest of
    // the driver's work, so a plug-in names what it needs and no more.
    virtual bool Handles(std::uint16_t command) const = 0;

    virtual void BeforeCommand(std::uint16_t /*command*/) {}  // an exception stops the command
    virtual void AfterCommand(std::uint16_t /*command*/) {}   // whatever its result
    virtual void Connect() {}
    virtual void Disconnect() {}  // for a firmware update
    virtual void SaveParams() {}
    virtual void LoadParams() {}
};

class TDriverPlugins {
  public:
    void Add(std::unique_ptr<IDriverPlugin> plugin) { plugins_.push_back(std::move(plugin)); }

    bool Handles(std::uint16_t command) const;

    // The first exception ends the round and reaches the caller.
    void BeforeCommand(std::uint16_t command);

    // These never fail: what one plug-in throws is logged, and the next is called.
    void AfterCommand(std::uint16_t command);
    void Connect();
    void Disconnect();
    void SaveParams();
    void LoadParams();

  private:
    template <class Call>
    void each(Call call);

    std::vector<std::unique_ptr<IDriverPlugin>> plugins_;
};

}  // namespace talvex
