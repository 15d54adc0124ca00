// Protocol 2.0: no handshake; every command frame has a number, which its answer repeats, so that a
// frame sent again does not run twice. An empty frame asks for the number that the register has
// reached.
#pragma once

#include <chrono>

#include "link/FrameProtocol.h"
#include "link/Frames.h"

namespace talvex {

class TPrinterProtocol2 final : public FrameProtocol {
  public:
    TPrinterProtocol2(std::shared_ptr<ISerialPort> port, TConnectionParams& params)
        : FrameProtocol("TPrinterProtocol2", std::move(port), params) {}

    void Send(TCommandRec& command) override;
    Bytes Encode(ByteView data) const override;
    void Sync() override;
    // Another program may have used the register since. Under a number that it has taken, the
    // register would answer this program's command without running it.
    void Reset() override { synchronized_ = false; }

  private:
    using Clock = std::chrono::steady_clock;

    void exchange(TCommandRec& command);
    void synchronize();
    void writeCommand(ByteView command);
    Frame readAnswer(std::int32_t timeout);
    Frame readFrame(Clock::time_point deadline, std::int32_t timeout);

    std::uint16_t frameNumber_ = 0;  // of the next command
    bool synchronized_ = false;      // the number has been taken from the register
};

}  // namespace talvex
