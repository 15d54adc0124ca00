// Protocol 3.0, of the newer registers with several channels. It is selected anew before every
// command; a frame is neither acknowledged nor repeated, and a command without a valid answer is
// left with an empty one.
#pragma once

#include "link/FrameProtocol.h"

namespace talvex {

class TPrinterProtocol3 final : public FrameProtocol {
  public:
    TPrinterProtocol3(std::shared_ptr<ISerialPort> port, TConnectionParams& params)
        : FrameProtocol("TPrinterProtocol3", std::move(port), params) {}

    void Send(TCommandRec& command) override;
    Bytes Encode(ByteView data) const override;

  private:
    bool CheckVer();  // whether the register speaks this protocol
    void exchange(TCommandRec& command);
    bool readAnswer(Bytes& answer, std::int32_t timeout);

    std::uint8_t frameNumber_ = 1;  // of the last command; never 0
};

}  // namespace talvex
