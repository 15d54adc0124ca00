// Keeps the register's firmware new by itself, when the settings say so. It reads once what
// register this is, lets the update service look for its firmware, and starts the update in a quiet
// moment: after the shift was closed, or for a critical one when no document is open.
//
// It also gives registers back what an update owes them, whoever made it: their tables, as soon as
// they are met again, and when the shift was closed what they have refused until then.
//
// It does all this when a call of the host has ended, never between the commands of one. While the
// host has put updates off, registers get back what they are owed, and all else is only noted.
#pragma once

#include <chrono>
#include <string>

#include "commands/Plugin.h"
#include "maintenance/firmware/UpdateService.h"

namespace talvex {

class TFirmwareUpdatePlugin final : public IDriverPlugin {
  public:
    explicit TFirmwareUpdatePlugin(TFiscalPrinter& driver, HttpsClient http = {});

    TUpdateService& Service() { return service_; }

    bool HandlesAfter(std::uint16_t command) const override;
    void AfterCommand(std::uint16_t command) override;
    bool HandlesCallEnd() const override;
    void CallEnded() override;
    void Connect() override;
    void Disconnect() override;
    void SaveParams() override;
    void LoadParams() override;

  private:
    using Clock = std::chrono::steady_clock;

    void Init();
    void UpdateFirmware(bool isShiftClosed);
    bool mayOweTables() const;
    void restoreTables();
    TUpdatedRegister readRegister();

    TFiscalPrinter& driver_;
    TFirmwareUpdateParams params_;
    TUpdateService service_;
    TUpdatedRegister device_;
    bool isRead_ = false;  // device_ is, and the service is at work for it
    Clock::time_point nextReading_;
    bool isBusy_ = false;     // with commands of its own
    bool isAwaited_ = false;  // the end of this call, in which something has happened that matters
    bool isShiftClosed_ = false;
    bool hasRestored_ = false;  // what the register takes while its shift is open
    std::string tried_;         // the last file that was, by its sum
};

}  // namespace talvex
