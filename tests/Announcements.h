// Registers that announce themselves on the loopback interface.
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <filesystem>
#include <mutex>
#include <string>

#include "platform/Descriptor.h"
#include "platform/NamedLock.h"

// All tests of this computer share the one port.
class AnnouncementPort {
  private:
    // The lock is declared before the guard because members are built in this order and destroyed
    // in reverse: the guard takes a lock that exists and lets go of it before it is gone.
    talvex::NamedLock port_ =
        talvex::NamedLock::besideFile(std::filesystem::temp_directory_path() / "talvex-16327");
    std::lock_guard<talvex::NamedLock> guard_{port_};
};

inline void announce(const char* address, const std::string& text) {
    constexpr int port = 16327;
    sockaddr_in ipv4 = {AF_INET, htons(port), {}, {}};
    sockaddr_in6 ipv6 = {AF_INET6, htons(port), 0, {}, 0};
    // Only a valid IPv4 text gives 1. With "::1" it gives 0, so the next line parses the text as
    // IPv6.
    const bool isIPv4 = inet_pton(AF_INET, address, &ipv4.sin_addr) == 1;
    if (!isIPv4) inet_pton(AF_INET6, address, &ipv6.sin6_addr);
    const talvex::Descriptor sender(socket(isIPv4 ? AF_INET : AF_INET6, SOCK_DGRAM, 0));
    const auto* target = isIPv4 ? reinterpret_cast<const sockaddr*>(&ipv4)
                                : reinterpret_cast<const sockaddr*>(&ipv6);
    // A failed ASSERT leaves only this function, which must return void for it; the calling test
    // goes on.
    ASSERT_EQ(sendto(sender.get(), text.data(), text.size(), 0, target,
                     isIPv4 ? sizeof ipv4 : sizeof ipv6),
              static_cast<ssize_t>(text.size()));
}
