// The update over USB: the register switches itself into DFU mode, dfu-util writes the file.
#pragma once

#include <set>

#include "commands/DriverBusy.h"
#include "maintenance/firmware/FWUpdate.h"

namespace talvex {

class TFWUpdateDFU final : public TFWUpdate {
  public:
    explicit TFWUpdateDFU(const Order& order) : TFWUpdate("TFWUpdateDFU", order) {}

  private:
    void prepare() override;
    bool write(const TFirmwareFile& file) override;
    Time pauseAfterWrite() const override { return Time(driver_.FWUpdDelayBeforeSearch); }
    Time pauseAfterReboot() const override { return Time(driver_.FWUpdDelayAfterReboot); }
    bool savesCash() const override { return driver_.FWUpdateSaveCashCounter; }
    bool alwaysReboots() const override { return true; }

    void DFU(const Path& file, const std::set<std::string>& others);
    static std::string portOfRegister(const std::set<std::string>& others);

    const DriverBusy busy_;  // the marking-code bridge waits as well
};

}  // namespace talvex
