#include "platform/MessageSocket.h"

#include <poll.h>
#include <sys/socket.h>

#include <cerrno>
#include <cstdint>
#include <cstring>
#include <system_error>

namespace talvex {

namespace {

// More than any message has; what claims to be longer is damage.
constexpr std::uint32_t longestMessage = 256 << 20;

[[noreturn]] void fail(const char* what) {
    throw std::system_error(errno, std::generic_category(), what);
}

}  // namespace

std::pair<MessageSocket, MessageSocket> MessageSocket::pair() {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) < 0) fail("socketpair");
    return {MessageSocket(Descriptor(ends[0])), MessageSocket(Descriptor(ends[1]))};
}

MessageSocket MessageSocket::inherited() { return MessageSocket(Descriptor(STDIN_FILENO)); }

void MessageSocket::send(std::string_view message) {
    const auto size = static_cast<std::uint32_t>(message.size());
    std::string data(sizeof size, '\0');
    std::memcpy(data.data(), &size, sizeof size);
    data += message;
    for (std::size_t sent = 0; sent < data.size();) {
        const ssize_t count =
            ::send(descriptor_.get(), data.data() + sent, data.size() - sent, MSG_NOSIGNAL);
        if (count < 0 && errno != EINTR) fail("send");
        if (count > 0) sent += count;
    }
}

std::optional<std::string> MessageSocket::receive() {
    std::uint32_t size = 0;
    if (!receiveExactly(reinterpret_cast<char*>(&size), sizeof size)) return {};
    if (size > longestMessage) return {};
    std::string message(size, '\0');
    if (!receiveExactly(message.data(), size)) return {};
    return message;
}

void MessageSocket::waitForEnd(int descriptor) {
    pollfd item = {descriptor, POLLRDHUP, 0};
    while (poll(&item, 1, -1) < 0 && errno == EINTR) {
    }
}

bool MessageSocket::receiveExactly(char* data, std::size_t size) {
    while (size > 0) {
        const ssize_t count = recv(descriptor_.get(), data, size, 0);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return false;
        data += count;
        size -= count;
    }
    return true;
}

}  // namespace talvex
