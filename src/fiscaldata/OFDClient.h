// Hands one message to the server of the fiscal data operator and brings back the answer, which
// only the two of them understand: 30 bytes, which tell how many follow.
//
// One thread at a time. SendData ends within moments when CheckCancelProc says so, whatever it is
// waiting for. Failures are exceptions.
#pragma once

#include <chrono>
#include <functional>
#include <string>

#include "platform/Bytes.h"

namespace talvex {

class ByteStream;
class Descriptor;

class TOFDClient {
  public:
    std::string Server;
    int Port = 0;
    std::chrono::milliseconds Timeout{10'000};  // without a byte from the server
    std::function<bool()> CheckCancelProc;

    Bytes SendData(ByteView message) const;

  private:
    Descriptor connect() const;
    void write(ByteStream& stream, ByteView message) const;
    void read(ByteStream& stream, std::size_t count, Bytes& answer) const;
    void checkCancelled() const;
};

}  // namespace talvex
