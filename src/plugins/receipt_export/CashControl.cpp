/*
 * Runs around the driver's commands and turns them into packets for the receiver. HandlesBefore
 * and HandlesAfter tell whether a command matters; the hook then brings protocol and settings up
 * to date, lets the protocol queue its packets, and writes them to the stream. The stream is made
 * on first use, and what it could not send waits in waiting_ for its successor. Errors within a
 * hook end in the log.
 */
#include "plugins/receipt_export/CashControl.h"

#include <fmt/format.h>

#include "commands/Kept.h"
#include "foundation/Log.h"
#include "foundation/Text.h"
#include "platform/Machine.h"

namespace talvex {

DATE computerTime() { return toDate(localNow().time).value_or(0); }

// The protocol is made from driver_, now_ and protocolNumber_, so these must stay declared before
// it.
TCashControl::TCashControl(TFiscalPrinter& driver, LocalClock now)
    : driver_(driver),
      now_(std::move(now)),
      protocol_(createCashProtocol(protocolNumber_, driver_, now_)) {}

// The last receipt of the day should arrive, though the host has no more use for the driver.
TCashControl::~TCashControl() {
    constexpr auto most = std::chrono::seconds(1);
    try {
        // Packets left by Close are reason enough to make a stream again. Nothing may be thrown
        // out of a destructor, hence the catch.
        if (stream_ || !waiting_.empty()) GetStream().Flush(most);
    } catch (const std::exception& error) {
        Logger().Write(LogLevel::Error, error.what());
    }
}

// After a lost link the export leaves the line alone.
bool TCashControl::isActive() const {
    return Params.Enabled && !isInHook_ && driver_.ResultCode >= 0;
}

bool TCashControl::isAnotherProtocol(const TCashParam& param) const {
    return param.CashProtocol != protocolNumber_;
}

// The hook says in the log what is wrong with a port without settings.
bool TCashControl::handles(std::uint16_t command, bool (TCashProtocol::*wants)(Act) const) const {
    if (!isActive()) return false;
    const TCashParam* param = Params.FindParam(driver_.ConnectionParams().ComNumber);
    // The protocol at hand cannot judge for another one, so the hook has to run and replace it
    // first.
    return !param || isAnotherProtocol(*param) || (*protocol_.*wants)(actOf(command));
}

bool TCashControl::HandlesBefore(std::uint16_t command) const {
    return handles(command, &TCashProtocol::HandlesBefore);
}

bool TCashControl::HandlesAfter(std::uint16_t command) const {
    return handles(command, &TCashProtocol::HandlesAfter);
}

void TCashControl::BeforeCommand(std::uint16_t command) {
    hook(command, &TCashProtocol::BeforeCommand);
}

void TCashControl::AfterCommand(std::uint16_t command) {
    hook(command, &TCashProtocol::AfterCommand);
}

// What it throws would stop the command.
void TCashControl::hook(std::uint16_t command, void (TCashProtocol::*report)(std::uint16_t)) try {
    // Kept puts the flag back when the hook ends; left set, it would silence the export for good.
    // The questions a protocol asks pass through the same driver and must not be reported in turn.
    const Kept inHook(isInHook_);
    isInHook_ = true;
    const TCashParam& param = Params.GetCurrentParam(driver_.ConnectionParams().ComNumber);
    if (isAnotherProtocol(param)) {
        protocol_ = createCashProtocol(param.CashProtocol, driver_, now_);
        protocolNumber_ = param.CashProtocol;
    }
    // Copied for each command, so a change by the host holds from the next one on.
    protocol_->Params = param;
    driver_.RequestErrorDescription = false;  // nobody reads it
    (*protocol_.*report)(command);
    SendPackets();
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, fmt::format("CashControl: {}", error.what()));
}

void TCashControl::SendPackets() {
    // A packet leaves the queue only after it was written; if Write throws, it is still first in
    // line at the next hook.
    for (auto& packets = protocol_->Packets; !packets.empty(); packets.pop_front()) {
        Logger().Write(LogLevel::Debug,
                       fmt::format("CashControl -> {}", trimRight(packets.front())));
        GetStream().Write(encode(packets.front() + "\r\n", protocol_->Page));
    }
}

TOutputStream& TCashControl::GetStream() {
    if (!stream_) {
        // The receiver comes from the first set of settings, whichever port the protocol was
        // chosen for.
        const TCashParam& param = Params.Items[0];
        const bool isTcp = param.NetProtocol == TNetProtocol::npTCP;
        stream_ = std::make_unique<TOutputStream>(
            ReceiverAddress{isTcp ? Transport::Tcp : Transport::Udp, param.Host, param.Port},
            std::exchange(waiting_, {}));
    }
    return *stream_;
}

int TCashControl::Open() {
    return driver_.guarded([this] { GetStream().Open(); });
}

int TCashControl::Close() {
    // The unsent packets must be taken over before the stream is destroyed.
    if (stream_) waiting_ = stream_->Close();
    stream_.reset();
    return driver_.ClearResult();
}

int TCashControl::Reload() {
    Params.Load();
    return driver_.ClearResult();
}

std::string TCashControl::GetProtocolNames() const {
    return "Cash Control 1.31\r\nPos Control\r\nCash Control 2.11";
}

}  // namespace talvex
