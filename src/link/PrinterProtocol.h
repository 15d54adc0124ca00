// The standard frame protocol, which most registers speak: start byte, length, data, XOR checksum,
// an ENQ handshake before a command, and every frame acknowledged. Over TCP a register can be asked
// for plain transfer, in which only length and data remain.
#pragma once

#include <memory>

#include "foundation/Log.h"
#include "link/ConnectionParams.h"
#include "link/Interfaces.h"

namespace talvex {

class TPrinterProtocol final : public IPrinterProtocol {
  public:
    TPrinterProtocol(std::shared_ptr<ISerialPort> port, TConnectionParams& params);

    void Send(TCommandRec& command) override;
    Bytes Encode(ByteView data) const override;
    void Reset() override { plainTransfer_ = false; }

  private:
    enum class Handshake { BeforeCommand, RepeatAnswer };

    void exchange(TCommandRec& command);
    void switchToPlainTransfer();
    void handshake(Handshake purpose);
    void reconnect();
    void sendFrame(const Bytes& frame, std::size_t commandLength);
    bool readAnswerFrame();
    std::optional<std::uint8_t> readControl();  // ACK, NAK or ENQ
    std::optional<std::uint8_t> readByte();
    void drainInput();
    void writeControl(std::uint8_t byte);
    void setTimeout(std::int32_t milliseconds);

    TLogger logger_{"TPrinterProtocol"};
    std::shared_ptr<ISerialPort> port_;
    TConnectionParams& params_;
    Bytes answer_;    // the data of the last answer
    Bytes sent_;      // the last frame, as written
    Bytes received_;  // all that came for the last answer
    bool switching_ = false;
    bool plainTransfer_ = false;
    bool extendShortStatus_ = false;
};

}  // namespace talvex
