#include "platform/NetworkAdapters.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netpacket/packet.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <memory>
#include <system_error>

namespace talvex {

namespace {

std::string textOf(const sockaddr* address) {
    if (!address) return {};
    char text[INET_ADDRSTRLEN] = {};
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(address)->sin_addr, text, sizeof text);
    return text;
}

std::string driverOf(const std::string& name) {
    std::error_code error;
    const auto link =
        std::filesystem::read_symlink("/sys/class/net/" + name + "/device/driver", error);
    return link.filename().string();
}

}  // namespace

std::vector<NetworkAdapter> networkAdapters() {
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) < 0) throw std::system_error(errno, std::generic_category());
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> entries(first, &freeifaddrs);

    std::vector<NetworkAdapter> adapters;
    for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
        auto adapter = std::find_if(adapters.begin(), adapters.end(), [&](const auto& known) {
            return known.name == entry->ifa_name;
        });
        if (adapter == adapters.end()) {
            adapters.push_back({.name = entry->ifa_name, .index = if_nametoindex(entry->ifa_name)});
            adapter = adapters.end() - 1;
            adapter->driver = driverOf(adapter->name);
            adapter->isLoopback = entry->ifa_flags & IFF_LOOPBACK;
        }
        if (!entry->ifa_addr) continue;
        switch (entry->ifa_addr->sa_family) {
            case AF_PACKET: {
                const auto* link = reinterpret_cast<const sockaddr_ll*>(entry->ifa_addr);
                adapter->hasHardwareAddress = link->sll_halen > 0 && !adapter->isLoopback;
                break;
            }
            case AF_INET:
                if (!adapter->address.empty()) break;
                adapter->address = textOf(entry->ifa_addr);
                adapter->mask = textOf(entry->ifa_netmask);
                break;
            case AF_INET6:
                adapter->hasIPv6 = true;
                break;
        }
    }
    return adapters;
}

std::vector<std::string> onEachAdapter(const std::string& host) {
    in6_addr address;
    if (inet_pton(AF_INET6, host.c_str(), &address) != 1 || !IN6_IS_ADDR_LINKLOCAL(&address))
        return {host};
    std::vector<std::string> hosts;
    for (const NetworkAdapter& adapter : networkAdapters())
        if (adapter.hasIPv6 && !adapter.isLoopback) hosts.push_back(host + "%" + adapter.name);
    return hosts;
}

}  // namespace talvex
