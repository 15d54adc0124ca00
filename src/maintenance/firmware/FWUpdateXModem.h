// The update over a serial line: the register's boot loader takes the file by XMODEM.
#pragma once

#include "maintenance/firmware/FWUpdate.h"

namespace talvex {

class TFWUpdateXModem final : public TFWUpdate {
  public:
    TFWUpdateXModem(const Order& order, bool isInLoader)
        : TFWUpdate("TFWUpdateXModem", order, isInLoader) {}

  private:
    void prepare() override;
    void checkRegister() override;
    bool write(const TFirmwareFile& file) override;
    Time pauseAfterWrite() const override { return order_.Pauses.AfterXModem; }
    Time pauseAfterReboot() const override { return order_.Pauses.AfterXModemReboot; }

    void useLoaderSpeed();
    void leaveLoader(bool isEntered);
};

}  // namespace talvex
