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
    // Nothing when the bytes are not all in by the deadline; those that came are lost.
    std::optional<Bytes> readWithin(std::size_t count, ByteStream::Time time);

    TConnectionParams& params_;
    ByteStream stream_;
    ByteStream::Time timeout_{0};
};

}  // namespace talvex
