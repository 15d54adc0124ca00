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
    bool hasHardwareAddress = false;
    bool hasIPv6 = false;
};

// Failures are std::system_error.
std::vector<NetworkAdapter> networkAdapters();

}  // namespace talvex
