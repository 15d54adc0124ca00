// A TCP connection or a UDP address for data that nobody answers. Every wait ends when a stop is
// requested, which counts as a failure like any other: std::system_error. One thread at a time.
#pragma once

#include <chrono>
#include <stop_token>
#include <string>

#include "platform/Bytes.h"
#include "platform/Descriptor.h"

namespace talvex {

enum class Transport { Udp, Tcp };

class SendingSocket {
  public:
    // The host is an IPv4 address in digits, the port a number or the name of a service.
    SendingSocket(Transport transport, const std::string& host, const std::string& port,
                  std::chrono::milliseconds timeout, std::stop_token stop);

    void send(ByteView data, std::stop_token stop);  // all of it; over UDP as one datagram
    bool endedByPeer();                              // what the peer has said is thrown away

  private:
    Descriptor socket_;
};

}  // namespace talvex
