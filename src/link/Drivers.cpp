/*
 * Puts a frame protocol over a port and sends commands through the pair. The constructor picks the
 * protocol, which shares the port with LineDriver. Send() and Sync() both hide dumps by
 * SecretIsDue, which lives in the shared settings and so lasts from one command to the next.
 */
#include "link/Drivers.h"

#include "foundation/Log.h"
#include "link/ComPort.h"
#include "link/CommandMask.h"
#include "link/DevicePorts.h"
#include "link/PrinterProtocol.h"
#include "link/PrinterProtocol2.h"
#include "link/PrinterProtocol3.h"
#include "link/TCPSocketPort.h"

namespace talvex {

namespace {

// The frame protocol that the settings choose.
std::unique_ptr<IPrinterProtocol> createProtocol(std::shared_ptr<ISerialPort> port,
                                                 TConnectionParams& params) {
    switch (params.ProtocolType) {
        case 1:
            return std::make_unique<TPrinterProtocol2>(std::move(port), params);
        case 2:
            return std::make_unique<TPrinterProtocol3>(std::move(port), params);
        default:
            return std::make_unique<TPrinterProtocol>(std::move(port), params);
    }
}

}  // namespace

// The parameter has been moved from by the time the protocol is made, so it takes port_, which
// must stay declared before protocol_.
LineDriver::LineDriver(std::shared_ptr<ISerialPort> port, TConnectionParams& params)
    : port_(std::move(port)), protocol_(createProtocol(port_, params)), params_(params) {}

void LineDriver::ClosePort() {
    protocol_->Reset();
    port_->Close();
}

void LineDriver::Send(TCommandRec& command) {
    const bool asksForSecret = asksForSecrets(command.Command);
    // The flag is only added to here: if a secret answer failed to come, it may still arrive
    // during the next, harmless command and has to be hidden then.
    params_.SecretIsDue |= asksForSecret;
    const HiddenDumps hidden(params_.SecretIsDue);
    try {
        protocol_->Send(command);
    } catch (...) {
        // After any failure the protocol starts anew. SecretIsDue stays as it is, for the answer
        // may be late.
        protocol_->Reset();
        throw;
    }
    // The register may still repeat this answer, but none from before it.
    if (!command.Answer.empty()) params_.SecretIsDue = asksForSecret;
}

void LineDriver::Sync() {
    const HiddenDumps hidden(params_.SecretIsDue);
    protocol_->Sync();
}

TLocalDriver::TLocalDriver(TConnectionParams& params)
    : LineDriver(std::make_shared<TComPort>(params), params) {}

std::string TLocalDriver::GetPortNames() { return TDevicePorts::GetSystemPortNames(); }

TTCPSocketDriver::TTCPSocketDriver(TConnectionParams& params)
    : LineDriver(std::make_shared<TTCPSocketPort>(params), params) {}

}  // namespace talvex
