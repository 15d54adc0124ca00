// The connection to a register behind the PPP network service of this computer. The service offers
// each of its registers on a local TCP port; from there on it is a TCP connection like any other.
#pragma once

#include "foundation/Log.h"
#include "link/Drivers.h"

namespace talvex {

class TPPPDriver final : public IPrinterDriver {
  public:
    // Points the settings at the local service; they stay so.
    explicit TPPPDriver(TConnectionParams& params);

    void Send(TCommandRec& command) override { socket_.Send(command); }
    void Sync() override { socket_.Sync(); }
    void OpenPort() override;
    void ClosePort() override { socket_.ClosePort(); }
    bool GetPortOpened() override { return socket_.GetPortOpened(); }

  private:
    int GetTCPPort() const;

    TLogger logger_{"TPPPDriver"};
    TConnectionParams& params_;
    TTCPSocketDriver socket_;
};

}  // namespace talvex
