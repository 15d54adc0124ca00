// Keeps the register's firmware new by itself, when the settings say so. It reads once what
// register this is, lets the update service look for its firmware, and starts the update in a quiet
// moment: after the shift was closed, or for a critical one when no document is open.
//
// It does all this when a call of the host has ended, never between the commands of one.
#pragma once

#include <chrono>
#include <memory>

#include "commands/Plugin.h"
#include "maintenance/firmware/FirmwareFile.h"
#include "maintenance/firmware/UpdateService.h"

namespace talvex {

class TFirmwareUpdatePlugin final : public IDriverPlugin {
  public:
    explicit TFirmwareUpdatePlugin(TFiscalPrinter& driver, HttpsClient http = {});
    ~TFirmwareUpdatePlugin() override;

    TUpdateService& Service() { return service_; }

    bool HandlesAfter(std::uint16_t command) const override;
    void AfterCommand(std::uint16_t command) override;
    bool HandlesCallEnd() const override { return hasSucceeded_ && !isBusy_; }
    void CallEnded() override;
    void Disconnect() override;
    void SaveParams() override;
    void LoadParams() override;

  private:
    using Clock = std::chrono::steady_clock;

    void Init();
    void UpdateFirmware(bool isShiftClosed);
    TUpdatedRegister readRegister();
    bool isQuiet();
    void noteOutcome();

    TFiscalPrinter& driver_;
    TFirmwareUpdateParams params_;
    TUpdateService service_;
    TUpdatedRegister device_;
    bool isRead_ = false;  // device_ is, and the service is at work for it
    Clock::time_point nextReading_;
    bool isBusy_ = false;        // with commands of its own
    bool hasSucceeded_ = false;  // a command of this call that matters here
    bool isShiftClosed_ = false;
    // What is being written, or was last. The update reads it until it ends.
    std::unique_ptr<TFirmwareFile> firmware_;
    std::string updatedSerial_;  // of the register whose update nobody has seen the end of
};

}  // namespace talvex
