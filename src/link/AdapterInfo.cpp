/*
 * Lists the network adapters that have a hardware address and finds the register's USB cable among
 * them. The constructor marks such an adapter in its name, and FindNdisIndex looks for that mark.
 */
#include "link/AdapterInfo.h"

#include <algorithm>
#include <stdexcept>

namespace talvex {

TAdapters::TAdapters(const std::vector<NetworkAdapter>& adapters) {
    for (const NetworkAdapter& adapter : adapters) {
        if (!adapter.hasHardwareAddress) continue;
        // The system gives no description; its driver tells which adapter is a USB cable.
        const bool isUsbCable = adapter.driver == "rndis_host";
        // "usb0" becomes "usb0 (RNDIS)", which contains the "NDIS" that FindNdisIndex searches
        // for; changing the suffix would break the search.
        push_back({adapter.name + (isUsbCable ? " (RNDIS)" : ""), adapter.address, adapter.mask});
    }
}

int TAdapters::FindNdisIndex() const {
    const auto found = std::find_if(begin(), end(), [](const TAdapter& adapter) {
        return adapter.Name.find("NDIS") != std::string::npos;
    });
    return found == end() ? -1 : static_cast<int>(found - begin());
}

TAdapters ReadAdaptersInfo() {
    TAdapters adapters(networkAdapters());
    if (adapters.empty()) throw std::runtime_error("No network adapter on the local computer.");
    return adapters;
}

std::string GetNDISIP() {
    const TAdapters adapters = ReadAdaptersInfo();
    const int index = adapters.FindNdisIndex();
    // No cable gives an empty text, whereas no adapter at all has thrown above.
    return index < 0 ? "" : adapters[index].Ip;
}

}  // namespace talvex
