// Connecting to the register and letting go of it.

#include <fmt/format.h>

#include <mutex>
#include <thread>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/Patience.h"
#include "commands/storage/BegunTag.h"
#include "commands/storage/OperatorExchange.h"
#include "commands/tables/PutBackFields.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "link/Drivers.h"
#include "link/PPPDriver.h"
#include "link/RemoteDriver.h"

namespace talvex {

std::unique_ptr<IPrinterDriver> TFiscalPrinter::CreateDriver() {
    logger_.Debug("CreateDriver: {}", ConnectionType);
    // Set before the driver is made, since its constructor is given these parameters.
    connectionParams_.UseTCP =
        ConnectionType == connection::TcpSocket || ConnectionType == connection::Ppp;
    // GetDriver compares this and the protocol type below with the current settings to see whether
    // the driver still suits them.
    createdFor_ = ConnectionType;
    reachedAt_.clear();
    FCurrentProtocolType = connectionParams_.ProtocolType;
    switch (ConnectionType) {
        case connection::RemoteTcp:
            return std::make_unique<TTCPDriver>(connectionParams_);
        case connection::RemoteDcom:
            return std::make_unique<TDCOMDriver>(connectionParams_);
        case 3:
        case 4:
        case 5:
            throw std::runtime_error(GetRes(text::ConnectionNotSupported));
        case connection::TcpSocket:
            return std::make_unique<TTCPSocketDriver>(connectionParams_);
        case connection::Ppp:
            return std::make_unique<TPPPDriver>(connectionParams_);
        default:
            return std::make_unique<TLocalDriver>(connectionParams_);
    }
}

// While no register has answered, the host may still be saying how it is reached.
IPrinterDriver& TFiscalPrinter::GetDriver() {
    // Only a new connection type or protocol replaces the driver here, and only before FConnected
    // is set. Callers hold sendLock_ while they use the reference, because dropConnection destroys
    // what it refers to.
    const bool isAsSet =
        createdFor_ == ConnectionType && FCurrentProtocolType == connectionParams_.ProtocolType;
    if (!FConnected && !isAsSet) connection_.reset();
    if (!connection_) connection_ = CreateDriver();
    return *connection_;
}

void TFiscalPrinter::dropConnection() {
    // ServerDisconnect already holds this lock when it calls here, so sendLock_ must let the same
    // thread in again.
    const std::lock_guard guard(sendLock_);
    connection_.reset();
}

int TFiscalPrinter::onDriver(FunctionRef<void(IPrinterDriver&)> work) try {
    // Released before the handler below runs, as a function's `try` block destroys its locals
    // first. Failures to create the driver end up there too.
    const std::lock_guard guard(sendLock_);
    work(GetDriver());
    return ClearResult();
} catch (const std::exception& error) {
    return HandleException(error);
}

// Where the link settings lead, however fast and patiently.
std::string TFiscalPrinter::addressAsSet() const {
    const TConnectionParams& link = connectionParams_;
    return ConnectionType == connection::TcpSocket
               ? fmt::format("{} {}:{}", ConnectionType, link.GetHost(), link.TCPPort)
               : fmt::format("{} COM{}", ConnectionType, link.ComNumber);
}

int TFiscalPrinter::Connect() {
    ClearResult();
    if (FConnected && !isSetElsewhere()) return result::Success;
    // Also forgets what was learnt of the register, since the next one to answer may be another.
    letGo();
    return explainFailure(DoConnect());
}

int TFiscalPrinter::DoConnect() {
    int code = GetDeviceMetrics();
    if (code == result::Success) code = GetECRStatus();
    // Both answers are needed: a register that tells its metrics but refuses its status does not
    // count as connected.
    FConnected = code == result::Success;
    // Only negative codes close the port. A refusal with a positive code leaves it open, though
    // FConnected is false.
    if (code < 0) {
        const std::lock_guard guard(sendLock_);
        // There is no driver when creating it has failed.
        if (connection_) connection_->ClosePort();
    }
    if (FConnected) {
        logger_.Debug("Connected");
        // Done once FConnected is set; the code returned stays that of the two requests above.
        tables::PutBackFields(*this);
        if (PluginsEnabled) plugins_.Connect();
    }
    return code;
}

int TFiscalPrinter::Connect2() {
    // Opens the port without asking the register anything, and leaves FConnected as it was.
    return onDriver([](IPrinterDriver& driver) { driver.OpenPort(); });
}

// A register that is being started has no address or no port yet.
bool TFiscalPrinter::isLinkLost(int code) const {
    return code == result::NoConnection || code == result::PortUnavailable ||
           (code == result::OtherFailure && systemFailed_);
}

int TFiscalPrinter::WaitConnection() {
    constexpr auto pause = std::chrono::milliseconds(100);
    const Patience patience(std::chrono::milliseconds(ConnectionTimeout), pause);
    for (;;) {
        // Each round starts with a new driver. The test comes after the attempt, so even a
        // ConnectionTimeout of 0 tries once.
        letGo();
        const int code = Connect();
        // Success or any failure other than a lost link ends the waiting at once.
        if (!isLinkLost(code) || !patience.again()) return code;
    }
}

int TFiscalPrinter::CheckConnection() {
    if (!CheckFMConnection && !CheckEJConnection) return GetDeviceMetrics();
    if (CheckFMConnection)
        if (const int code = GetShortECRStatus()) return code;
    if (!CheckEJConnection) return result::Success;
    FCheckEJConnStatus = true;
    const int code = WithPassword<0xAD>();  // the journal's state
    FCheckEJConnStatus = false;
    return code;
}

int TFiscalPrinter::Disconnect() {
    // Only here is the tag dropped: Connect and the idle timer use letGo, which keeps it.
    hostTag_->drop();
    return letGo();
}

// Also in the middle of a receipt, when the link has to be made anew.
int TFiscalPrinter::letGo() {
    logger_.Debug("Disconnect");
    // Registers of the second family need a moment before they can be reached again.
    const bool waits =
        known_.FGetDeviceMetrics && known_.FGetExDeviceMetrics && IsModelType2(model_.ModelID);
    ServerDisconnect();
    // With this empty, later commands ask again for the model and the money units.
    known_ = {};
    FECRInput.reset(), FECROutput.reset();
    if (waits) std::this_thread::sleep_for(std::chrono::milliseconds(DelayOnDisconnect));
    return ClearResult();
}

int TFiscalPrinter::ServerDisconnect() {
    logger_.Debug("ServerDisconnect");
    operatorExchange_->OFDStopPoll();
    // FConnected and the driver change under one lock, so nobody holding it sees a connected
    // printer whose driver has just gone.
    const std::lock_guard guard(sendLock_);
    FConnected = false;
    dropConnection();
    return ClearResult();
}

int TFiscalPrinter::ServerConnect() {
    return onDriver([this](IPrinterDriver& driver) {
        // The flag is read and cleared in one step, so a changed name costs one Disconnect and
        // later calls go straight to Connect.
        if (std::exchange(connectionParams_.ComputerNameChanged, false)) driver.Disconnect();
        driver.Connect();
    });
}

bool TFiscalPrinter::GetConnected() {
    const std::lock_guard guard(sendLock_);
    // Tells of the port, not of FConnected, and creates a driver if there is none.
    return GetDriver().GetPortOpened();
}

bool TFiscalPrinter::GetPortLocked() {
    const std::lock_guard guard(sendLock_);
    return GetDriver().GetPortLocked();
}

void TFiscalPrinter::SetConnected(bool value) { value ? Connect() : Disconnect(); }

std::string TFiscalPrinter::GetServerVersion() {
    const std::lock_guard guard(sendLock_);
    return GetDriver().ServerVersion();
}

bool TFiscalPrinter::betweenCalls(FunctionRef<void()> work, std::stop_token stop,
                                  std::chrono::milliseconds patience) {
    // One deadline for both locks: if the first takes 300 ms of a patience of 500, 200 remain for
    // the second. False means that `work` did not run.
    const auto deadline = FairLock::Clock::now() + patience;
    if (!callLock_.lockUntil(deadline, stop)) return false;
    // Takes over the lock already held, so that it is released on every way out, also when `work`
    // throws.
    const std::lock_guard call(callLock_, std::adopt_lock);
    if (!sendLock_.lockUntil(deadline, stop)) return false;
    const std::lock_guard send(sendLock_, std::adopt_lock);
    work();
    return true;
}

// The host may switch the idle disconnect on at any time; from then on it counts.
void TFiscalPrinter::RestartIdleTime() try {
    if (DisconnectOnIdle) {
        // Started anew with the current time-out, so a changed value counts from the next call.
        idleTimer_.Start(std::chrono::milliseconds(DisconnectOnIdleTimeout));
    } else {
        idleTimer_.Restart();
    }
} catch (const std::exception& error) {
    logger_.Error("{}", error.what());
}

// On the idle timer's thread. The host must still be able to read how its last command ended, so
// result and exchange stay as they are.
bool TFiscalPrinter::disconnectIdle(std::stop_token stop) {
    // Or a slow operator would never get a document.
    if (!operatorExchange_->waitForCycle(stop)) return false;
    bool done = false;
    betweenCalls(
        [&] {
            // Asked again under the locks: while this thread waited for them, a command may have
            // restarted the timer or another cycle may have begun.
            if (!idleTimer_.IsExpired() || operatorExchange_->isInCycle()) return;
            // Set before the next test, because having nothing to disconnect also settles the
            // matter.
            done = true;
            if (!connection_ || !DisconnectOnIdle) return;
            logger_.Debug("On Disconnect Timer event");
            // letGo clears the result and both buffers; this puts them back at the end of the
            // block.
            const Kept outcome(ResultCode, ResultCodeDescription, FECRInput, FECROutput);
            letGo();
        },
        stop);
    return done;
}

}  // namespace talvex
