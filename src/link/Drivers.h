// The connection drivers that put frames on a line themselves: over a serial port of this computer,
// or over TCP. What they do for a remote driver server's sake is nothing.
#pragma once

#include <memory>

#include "link/ConnectionParams.h"
#include "link/Interfaces.h"

namespace talvex {

// A port with a frame protocol over it. What the protocol has agreed on with the register holds
// only while the port stays open and nothing fails.
class LineDriver : public IPrinterDriver {
  public:
    void Send(TCommandRec& command) override;
    void Sync() override;
    void OpenPort() override { protocol_->Open(); }
    void ClosePort() override;
    bool GetPortOpened() override { return port_->GetOpened(); }

  protected:
    LineDriver(std::shared_ptr<ISerialPort> port, TConnectionParams& params);

  private:
    std::shared_ptr<ISerialPort> port_;
    std::unique_ptr<IPrinterProtocol> protocol_;
    TConnectionParams& params_;
};

class TLocalDriver final : public LineDriver {
  public:
    explicit TLocalDriver(TConnectionParams& params);
    std::string GetPortNames() override;
};

class TTCPSocketDriver final : public LineDriver {
  public:
    explicit TTCPSocketDriver(TConnectionParams& params);
};

}  // namespace talvex
