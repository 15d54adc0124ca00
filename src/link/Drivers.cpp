#include "link/Drivers.h"

#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "link/ComPort.h"
#include "link/DevicePorts.h"
#include "link/PrinterProtocol.h"
#include "link/TCPSocketPort.h"

namespace talvex {

std::unique_ptr<IPrinterProtocol> createProtocol(std::shared_ptr<ISerialPort> port,
                                                 TConnectionParams& params) {
    if (params.ProtocolType == 1 || params.ProtocolType == 2)
        RaiseError(result::NotSupported, GetRes(text::NotSupported));
    return std::make_unique<TPrinterProtocol>(std::move(port), params);
}

TLocalDriver::TLocalDriver(TConnectionParams& params)
    : port_(std::make_shared<TComPort>(params)), protocol_(createProtocol(port_, params)) {}

std::string TLocalDriver::GetPortNames() { return TDevicePorts::GetSystemPortNames(); }

TTCPSocketDriver::TTCPSocketDriver(TConnectionParams& params)
    : port_(std::make_shared<TTCPSocketPort>(params)), protocol_(createProtocol(port_, params)) {}

void TTCPSocketDriver::OpenPort() {
    if (port_->GetOpened()) return;
    protocol_->Reset();
    port_->Open();
}

void TTCPSocketDriver::ClosePort() {
    protocol_->Reset();
    port_->Close();
}

void TTCPSocketDriver::Send(TCommandRec& command) try { protocol_->Send(command); } catch (...) {
    protocol_->Reset();
    throw;
}

}  // namespace talvex
