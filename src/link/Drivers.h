// The connection drivers that put frames on a line themselves: over a serial port of this computer,
// or over TCP. What they do for a remote driver server's sake is nothing.
#pragma once

#include <memory>

#include "link/ConnectionParams.h"
#include "link/Interfaces.h"

namespace talvex {

class TLocalDriver final : public IPrinterDriver {
  public:
    explicit TLocalDriver(TConnectionParams& params);

    void Send(TCommandRec& command) override { protocol_->Send(command); }
    void Sync() override { protocol_->Sync(); }
    void OpenPort() override { port_->Open(); }
    void ClosePort() override { port_->Close(); }
    std::string GetPortNames() override;
    bool GetPortOpened() override { return port_->GetOpened(); }

  private:
    std::shared_ptr<ISerialPort> port_;
    std::unique_ptr<IPrinterProtocol> protocol_;
};

class TTCPSocketDriver final : public IPrinterDriver {
  public:
    explicit TTCPSocketDriver(TConnectionParams& params);

    void Send(TCommandRec& command) override;
    void Sync() override { protocol_->Sync(); }
    void OpenPort() override;
    void ClosePort() override;
    bool GetPortOpened() override { return port_->GetOpened(); }

  private:
    std::shared_ptr<ISerialPort> port_;
    std::unique_ptr<IPrinterProtocol> protocol_;
};

// The frame protocol that the settings choose, over this port.
std::unique_ptr<IPrinterProtocol> createProtocol(std::shared_ptr<ISerialPort> port,
                                                 TConnectionParams& params);

}  // namespace talvex
