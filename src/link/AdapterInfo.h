// The computer's network adapters by the names that people know them by: a register on a USB cable
// appears as one of them.
#pragma once

#include <string>
#include <vector>

#include "platform/NetworkAdapters.h"

namespace talvex {

struct TAdapter {
    std::string Name;  // its description
    std::string Ip;
    std::string Mask;
};

class TAdapters : public std::vector<TAdapter> {
  public:
    TAdapters() = default;
    // Those with a hardware address.
    explicit TAdapters(const std::vector<NetworkAdapter>& adapters);

    int FindNdisIndex() const;  // the first whose description contains "NDIS", or -1
};

TAdapters ReadAdaptersInfo();  // throws when the computer has none
std::string GetNDISIP();       // the address of the one on the USB cable, or empty

}  // namespace talvex
