/*
 * Waits for two UDP sockets and an eventfd at once and hands out one datagram per call. The
 * constructor opens all three; only the IPv6 socket may be missing. The poll in receive has no
 * time limit, so a stop request must write to the eventfd to end it.
 */
#include "platform/Datagrams.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>

#include <cerrno>
#include <system_error>

#include "platform/NetworkAdapters.h"

namespace talvex {

namespace {

// The most that is kept of one datagram; recv drops what goes beyond it.
constexpr std::size_t longest = 8192;

[[noreturn]] void fail(const char* what) {
    throw std::system_error(errno, std::generic_category(), what);
}

template <class Address>
Descriptor openPort(const Address& address, int family) {
    Descriptor opened(socket(family, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    if (!opened) fail("UDP socket");
    const int on = 1;
    setsockopt(opened.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    // Leaves IPv4 traffic to the other socket. An IPv6 socket bound to no particular address may
    // otherwise receive it as well.
    if (family == AF_INET6) setsockopt(opened.get(), IPPROTO_IPV6, IPV6_V6ONLY, &on, sizeof on);
    if (bind(opened.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) < 0)
        fail("UDP port");
    return opened;
}

Descriptor openIPv4(int port) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    return openPort(address, AF_INET);
}

Descriptor openIPv6(int port, const std::string& group) try {
    sockaddr_in6 address = {};
    address.sin6_family = AF_INET6;
    address.sin6_port = htons(static_cast<std::uint16_t>(port));
    Descriptor opened = openPort(address, AF_INET6);
    ipv6_mreq membership = {};
    inet_pton(AF_INET6, group.c_str(), &membership.ipv6mr_multiaddr);
    for (const NetworkAdapter& adapter : networkAdapters()) {
        if (!adapter.hasIPv6) continue;
        membership.ipv6mr_interface = adapter.index;
        // One interface that refuses says nothing of the others.
        setsockopt(opened.get(), IPPROTO_IPV6, IPV6_ADD_MEMBERSHIP, &membership, sizeof membership);
    }
    return opened;
} catch (const std::system_error& error) {
    // Only a system without IPv6 is forgiven. A port that cannot be bound still fails.
    if (error.code() == std::errc::address_family_not_supported) return {};
    throw;
}

}  // namespace

DatagramReceiver::DatagramReceiver(int port, const std::string& group)
    : ipv4_(openIPv4(port)),
      ipv6_(openIPv6(port, group)),
      wake_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
    if (!wake_) fail("eventfd");
}

std::optional<Bytes> DatagramReceiver::receive(std::stop_token stop) {
    // Runs at once if the stop came earlier, and is withdrawn before this method returns, so it
    // does not touch the eventfd later on.
    const std::stop_callback wake(stop, [this] { eventfd_write(wake_.get(), 1); });
    while (!stop.stop_requested()) {
        // A missing socket has the number -1, which poll passes over.
        pollfd items[] = {
            {wake_.get(), POLLIN, 0}, {ipv4_.get(), POLLIN, 0}, {ipv6_.get(), POLLIN, 0}};
        if (poll(items, std::size(items), -1) < 0 && errno != EINTR) fail("poll");
        for (const pollfd& item : {items[1], items[2]}) {
            // Errors lead to recv as well as data does: reading takes a pending error off the
            // socket, which poll would otherwise report again at once.
            if (!item.revents || stop.stop_requested()) continue;
            Bytes data(longest);
            const ssize_t count = recv(item.fd, data.data(), data.size(), 0);
            if (count < 0) continue;  // told once, such as a host that could not be reached
            data.resize(count);
            return data;
        }
    }
    return std::nullopt;
}

}  // namespace talvex
