// A register with a network interface, as it announces itself.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/Bytes.h"

namespace talvex {

struct TTCPSearchRec {
    std::string SN;  // the serial number tells one register from another
    std::string IP;
    std::string IPV6LL;  // link-local
    std::string IPV6A;
    std::int32_t port = 0;

    bool IsIPv6() const { return IP.empty(); }

    // Nothing for what is no announcement, or lacks the serial number, the port or every address.
    static std::optional<TTCPSearchRec> Parse(ByteView datagram);
};

}  // namespace talvex
