/*
 * Holds the steps that frame protocols share: opening the port, checking lengths and answers, and
 * moving bytes with a log entry for each transfer. What receiveByte() and receive() read is added
 * to received_, while drainInput() throws its bytes away.
 */
#include "link/FrameProtocol.h"

#include <fmt/format.h>

#include <chrono>

#include "foundation/DriverError.h"
#include "foundation/Texts.h"

namespace talvex {

void FrameProtocol::Open() {
    // An open port keeps what the protocol has agreed on; a new opening begins with a reset.
    if (port_->GetOpened()) return;
    Reset();
    port_->Open();
}

void FrameProtocol::noConnection() { RaiseError(result::NoConnection, GetRes(text::NoConnection)); }

void FrameProtocol::refuseLongerThan(std::size_t most, ByteView command) {
    if (command.size() > most)
        RaiseError(result::OtherFailure, fmt::format("command longer than {} bytes", most));
}

// A register that does not know the FF series answers it with FF and the error alone.
bool FrameProtocol::isAnswerTo(ByteView command, ByteView answer) {
    if (command.empty() || answer.empty()) return true;
    if (answer[0] != command[0]) return false;
    // To FF 41 the answer FF 41 00 fits and FF 42 00 does not, but FF 37 is accepted, being only
    // two bytes long. An empty command or answer counts as fitting.
    const bool twoByteCode = command[0] == 0xFF && command.size() > 1 && answer.size() > 2;
    return !twoByteCode || answer[1] == command[1];
}

void FrameProtocol::setTimeout(std::int32_t milliseconds) {
    logger_.Debug("SetCmdTimeout: {}", milliseconds);
    port_->SetCmdTimeout(milliseconds);
}

std::optional<std::uint8_t> FrameProtocol::readByte() {
    const auto byte = port_->ReadChar();
    // A time-out is logged as well, as empty data.
    logger_.WriteRxData(byte ? ByteView(&*byte, 1) : ByteView());
    return byte;
}

bool FrameProtocol::receiveByte() {
    const auto byte = readByte();
    if (byte) received_.push_back(*byte);
    return byte.has_value();
}

void FrameProtocol::receive(std::size_t count, std::int32_t timeout) {
    // If the port throws, received_ stays as it was.
    const Bytes bytes = port_->ReadEx(count, timeout);
    logger_.WriteRxData(bytes);
    received_.insert(received_.end(), bytes.begin(), bytes.end());
}

void FrameProtocol::drainInput() {
    constexpr std::int32_t quietTime = 100;  // ms without a byte
    // A line may never fall silent. The longest answer at the lowest speed takes little more.
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(1);
    logger_.Debug("ReadBadAnswer");
    setTimeout(quietTime);
    // The clock is checked after each byte, so the loop ends at the first silence or soon after
    // the second is over.
    while (readByte() && std::chrono::steady_clock::now() < end) {
    }
    // Without this, later reads would give up after the short quiet time.
    setTimeout(params_.Timeout);
}

void FrameProtocol::write(ByteView bytes) {
    logger_.WriteTxData(bytes);
    port_->Write(bytes);
}

}  // namespace talvex
