// Receives what is sent to one UDP port of this computer, over IPv4 and IPv6. Other programs may
// listen on the port as well. One thread receives.
#pragma once

#include <optional>
#include <stop_token>
#include <string>

#include "platform/Bytes.h"
#include "platform/Descriptor.h"

namespace talvex {

class DatagramReceiver {
  public:
    // Joins the IPv6 group on every interface. A computer without IPv6 listens over IPv4 alone.
    // Failures are std::system_error.
    DatagramReceiver(int port, const std::string& group);

    std::optional<Bytes> receive(std::stop_token stop);  // nothing once a stop is requested

  private:
    Descriptor ipv4_;
    Descriptor ipv6_;
    Descriptor wake_;
};

}  // namespace talvex
