// What the serial port and the TCP socket have in common: a stream of bytes read under the time-out
// that the protocol sets.
#pragma once

#include "link/ConnectionParams.h"
#include "link/Interfaces.h"
#include "platform/ByteStream.h"

namespace talvex {

class StreamPort : public ISerialPort {
  public:
    explicit StreamPort(TConnectionParams& params) : params_(params) {}

    void SetCmdTimeout(std::int32_t milliseconds) override {
        timeout_ = ByteStream::Time(milliseconds);
    }

  protected:
    TConnectionParams& params_;
    ByteStream stream_;
    ByteStream::Time timeout_{0};  // kept when the port is opened anew within a command
};

}  // namespace talvex
