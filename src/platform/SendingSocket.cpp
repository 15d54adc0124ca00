#include "platform/SendingSocket.h"

#include <fmt/format.h>
#include <netdb.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>

#include <cerrno>
#include <memory>
#include <system_error>

namespace talvex {

namespace {

[[noreturn]] void fail(int error, const std::string& what) {
    throw std::system_error(error, std::generic_category(), what);
}

// Until the socket can be written to. Nothing is waited for once a stop is requested.
void waitToSend(int socket, int timeout, std::stop_token stop) {
    const Descriptor wake(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
    if (!wake) fail(errno, "eventfd");
    const std::stop_callback callback(stop, [&] { eventfd_write(wake.get(), 1); });
    pollfd items[] = {{socket, POLLOUT, 0}, {wake.get(), POLLIN, 0}};
    int ready;
    do {
        ready = poll(items, std::size(items), timeout);
    } while (ready < 0 && errno == EINTR);
    if (ready < 0) fail(errno, "poll");
    if (ready == 0) fail(ETIMEDOUT, "poll");
    if (items[1].revents) fail(ECANCELED, "stopped");
}

}  // namespace

SendingSocket::SendingSocket(Transport transport, const std::string& host, const std::string& port,
                             std::chrono::milliseconds timeout, std::stop_token stop) {
    const std::string name = fmt::format("{}:{}", host, port);
    addrinfo wanted = {};
    wanted.ai_flags = AI_NUMERICHOST;
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = transport == Transport::Tcp ? SOCK_STREAM : SOCK_DGRAM;
    addrinfo* found = nullptr;
    if (const int error = getaddrinfo(host.c_str(), port.c_str(), &wanted, &found))
        fail(EADDRNOTAVAIL, fmt::format("{}: {}", name, gai_strerror(error)));
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> address(found, &freeaddrinfo);

    socket_ = Descriptor(
        socket(address->ai_family, address->ai_socktype | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    if (!socket_) fail(errno, name);
    if (connect(socket_.get(), address->ai_addr, address->ai_addrlen) == 0) return;
    if (errno != EINPROGRESS) fail(errno, name);
    waitToSend(socket_.get(), static_cast<int>(timeout.count()), stop);
    int error = 0;
    socklen_t size = sizeof error;
    getsockopt(socket_.get(), SOL_SOCKET, SO_ERROR, &error, &size);
    if (error) fail(error, name);
}

void SendingSocket::send(ByteView data, std::stop_token stop) {
    while (!data.empty()) {
        const ssize_t sent = ::send(socket_.get(), data.data(), data.size(), MSG_NOSIGNAL);
        if (sent >= 0) {
            data = data.subspan(sent);
        } else if (errno == EAGAIN) {
            waitToSend(socket_.get(), -1, stop);
        } else if (errno != EINTR && errno != ECONNREFUSED) {
            // A refused datagram is told with the next one, which must go out all the same.
            fail(errno, "send");
        }
    }
}

bool SendingSocket::endedByPeer() {
    constexpr int mostReads = 100;  // of a peer that does not stop talking
    std::uint8_t ignored[4096];
    for (int i = 0; i < mostReads; ++i) {
        const ssize_t count = recv(socket_.get(), ignored, sizeof ignored, 0);
        if (count > 0 || (count < 0 && errno == EINTR)) continue;
        return count == 0 || errno != EAGAIN;
    }
    return false;
}

}  // namespace talvex
