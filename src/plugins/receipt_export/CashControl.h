// The receipt export: tells a video system what the register does, command by command, so that a
// guard can compare the receipt with the picture. It must never disturb a sale or slow it down.
//
// Hosts change the first set of settings, that for all ports, and only in memory until the driver
// saves its own settings.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "commands/Plugin.h"
#include "plugins/receipt_export/CashParams.h"
#include "plugins/receipt_export/CashProtocol.h"
#include "plugins/receipt_export/OutputStream.h"

namespace talvex {

DATE computerTime();  // local, in whole seconds

class TCashControl : public IDriverPlugin {
  public:
    explicit TCashControl(TFiscalPrinter& driver, LocalClock now = computerTime);
    ~TCashControl() override;

    bool FollowsReceipts() const override { return Params.Enabled; }
    bool HandlesBefore(std::uint16_t command) const override;
    bool HandlesAfter(std::uint16_t command) const override;
    void BeforeCommand(std::uint16_t command) override;
    void AfterCommand(std::uint16_t command) override;
    void LoadFile() override { Params.Load(); }
    void SaveFile() override { Params.Save(); }

    // For the host; they give its result code. An open stream keeps the receiver's address, so
    // another one holds after Close. What has not been sent by then goes to the next stream.
    int Open();
    int Close();
    int Reload();  // the settings
    std::string GetProtocolNames() const;

    bool GetEnabled() const { return Params.Enabled; }
    void SetEnabled(bool value) { Params.Enabled = value; }

    TCashParams Params;

  private:
    bool isActive() const;
    bool isAnotherProtocol(const TCashParam& param) const;
    bool handles(std::uint16_t command, bool (TCashProtocol::*wants)(Act) const) const;
    void hook(std::uint16_t command, void (TCashProtocol::*report)(std::uint16_t));
    void SendPackets();
    TOutputStream& GetStream();

    TFiscalPrinter& driver_;
    const LocalClock now_;
    bool isInHook_ = false;  // whatever is sent meanwhile is a question of the export's own
    std::uint32_t protocolNumber_ = 0;
    std::unique_ptr<TCashProtocol> protocol_;
    TOutputStream::Packets waiting_;  // for the next stream
    std::unique_ptr<TOutputStream> stream_;
};

}  // namespace talvex
