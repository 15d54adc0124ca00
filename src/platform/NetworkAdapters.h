// The network adapters of this computer, as they are at the moment of the call.
#pragma once

#include <string>
#include <vector>

namespace talvex {

struct NetworkAdapter {
    std::string name;  // "eth0"
    unsigned index = 0;
    std::string driver;         // "rndis_host"; empty for one without a device
    std::string address, mask;  // the first IPv4 address, or empty
    bool isLoopback = false;
    bool hasHardwareAddress = false;
    bool hasIPv6 = false;
};

// Failures are std::system_error.
std::vector<NetworkAdapter> networkAdapters();

// The texts under which a host can be reached. A link-local IPv6 address says nothing of the
// adapter behind which it lies, so it stands there once for each: "fe80::1%eth0". Any other host is
// itself.
std::vector<std::string> onEachAdapter(const std::string& host);

}  // namespace talvex
