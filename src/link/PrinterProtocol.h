// The standard frame protocol, which most registers speak: start byte, length, data, XOR checksum,
// an ENQ handshake before a command, and every frame acknowledged. Over TCP a register can be asked
// for plain transfer, in which only length and data remain.
#pragma once

#include "link/FrameProtocol.h"

namespace talvex {

class TPrinterProtocol final : public FrameProtocol {
  public:
    TPrinterProtocol(std::shared_ptr<ISerialPort> port, TConnectionParams& params);

    void Send(TCommandRec& command) override;
    Bytes Encode(ByteView data) const override;
    void Reset() override { plainTransfer_ = plainRefused_ = params_.ENQSent = false; }

  private:
    enum class Reply {
        None,
        Ack,
        Nak,
        Unclear,  // ENQ, or a NAK that may be part of something else
        Noise,
    };

    void exchange(TCommandRec& command);
    void switchToPlainTransfer();
    void askForAnswer(const TCommandRec* lost);
    void reconnect();
    void sendFrame(const TCommandRec& command);
    bool frameAccepted();
    bool readAnswerFrame(const TCommandRec* asked);
    void readLostAnswer(const TCommandRec& command);
    Reply readReply();
    void writeControl(std::uint8_t byte) { write({&byte, 1}); }

    Bytes answer_;  // the data of the last answer
    bool switching_ = false;
    bool plainTransfer_ = false;
    bool plainRefused_ = false;
};

}  // namespace talvex
