/*
 * Opens TCP connections within a time limit. The connectTcp that takes a stop token runs the plain
 * one on a detached thread and waits for its outcome. The plain one goes through the texts that
 * onEachAdapter gives for the host, and connectToAddress through the addresses that each resolves
 * to, until one answers. Failures found here are std::system_error with the host in the text.
 */
#include <fmt/format.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <cerrno>
#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>

#include "platform/ByteStream.h"
#include "platform/NetworkAdapters.h"
#include "platform/Waiting.h"

namespace talvex {

namespace {

[[noreturn]] void fail(int error, const std::string& what) {
    throw std::system_error(error, std::generic_category(), what);
}

// Why no address belongs to a name.
class NameErrors : public std::error_category {
  public:
    const char* name() const noexcept override { return "host names"; }
    std::string message(int error) const override { return gai_strerror(error); }
    // Lets a caller test for every resolver error with one std::errc value, the same that a port
    // out of range gives, without knowing the resolver's own numbers.
    std::error_condition default_error_condition(int) const noexcept override {
        return std::errc::address_not_available;
    }
};

// Or a connection whose other end was switched off would look well until something is sent.
void keepAlive(int socket) {
    // A silent peer is given up after about 45 seconds: 30 of quiet, then 3 probes that are 5
    // apart. The results are not checked, as a connection works without these options too.
    constexpr int on = 1, quiet = 30, apart = 5, probes = 3;  // seconds
    setsockopt(socket, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
    setsockopt(socket, IPPROTO_TCP, TCP_KEEPIDLE, &quiet, sizeof quiet);
    setsockopt(socket, IPPROTO_TCP, TCP_KEEPINTVL, &apart, sizeof apart);
    setsockopt(socket, IPPROTO_TCP, TCP_KEEPCNT, &probes, sizeof probes);
}

// 0, or the error that ended the attempt.
int connectTo(int socket, const addrinfo& address, ByteStream::Time timeout) {
    // The time starts anew for each address: a name with three dead addresses and a timeout of 5
    // seconds can take 15.
    const auto deadline = std::chrono::steady_clock::now() + timeout;
    if (connect(socket, address.ai_addr, address.ai_addrlen) == 0) return 0;
    if (errno != EINPROGRESS) return errno;
    if (!waitUntil(deadline, socket, POLLOUT)) return ETIMEDOUT;
    // Being writable says only that the attempt is over. SO_ERROR holds its result, 0 if the
    // connection stands.
    int error = 0;
    socklen_t size = sizeof error;
    getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size);
    return error;
}

Descriptor connectToAddress(const std::string& host, int port, AddressFamily family,
                            ByteStream::Time timeout) {
    const std::string name = fmt::format("{}:{}", host, port);
    if (port < 1 || port > 65535) fail(EADDRNOTAVAIL, name);

    addrinfo wanted = {};
    wanted.ai_socktype = SOCK_STREAM;
    wanted.ai_family = family == AddressFamily::IPv4   ? AF_INET
                       : family == AddressFamily::IPv6 ? AF_INET6
                                                       : AF_UNSPEC;
    // Error codes refer to their category for as long as they live, so this one is never
    // destroyed.
    static const auto& nameErrors = *new NameErrors;
    addrinfo* found = nullptr;
    if (const int error = getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &found))
        throw std::system_error(error, nameErrors, name);
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> addresses(found, &freeaddrinfo);

    // Stands only if the list is empty; otherwise the error of the last address tried replaces it.
    int error = EHOSTUNREACH;
    for (const addrinfo* address = found; address; address = address->ai_next) {
        Descriptor connection(
            socket(address->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
        if (!connection) fail(errno, name);
        error = connectTo(connection.get(), *address, timeout);
        if (error) continue;
        // Small messages go out at once instead of waiting to be joined with later ones.
        const int on = 1;
        setsockopt(connection.get(), IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        keepAlive(connection.get());
        return connection;
    }
    fail(error, name);
}

}  // namespace

Descriptor connectTcp(const std::string& host, int port, AddressFamily family,
                      ByteStream::Time timeout) {
    const std::vector<std::string> addresses = onEachAdapter(host);
    // The last entry is tried outside the loop, so that its error reaches the caller. Written as i
    // + 1, the condition also holds for an empty list, where size() - 1 would wrap around.
    for (std::size_t i = 0; i + 1 < addresses.size(); ++i) try {
            return connectToAddress(addresses[i], port, family, timeout);
        } catch (const std::system_error&) {
            // It may lie behind the next adapter.
        }
    return connectToAddress(addresses.empty() ? host : addresses.back(), port, family, timeout);
}

Descriptor connectTcp(const std::string& host, int port, AddressFamily family,
                      ByteStream::Time timeout, std::stop_token stop) {
    struct Attempt {
        std::mutex mutex;
        std::condition_variable_any changed;
        bool isOver = false;
        Descriptor connection;
        std::exception_ptr failure;
    };
    // Shared, since either side may be the last to need it: after a stop the caller leaves, and
    // the thread still stores its result here. A connection that comes too late is closed with the
    // last reference.
    const auto attempt = std::make_shared<Attempt>();
    // The system's search for a name cannot be stopped. It ends by itself, and nobody waits for it.
    std::thread([=] {
        Descriptor connection;
        std::exception_ptr failure;
        try {
            connection = connectTcp(host, port, family, timeout);
        } catch (...) {
            failure = std::current_exception();
        }
        const std::lock_guard guard(attempt->mutex);
        attempt->connection = std::move(connection);
        attempt->failure = std::move(failure);
        attempt->isOver = true;
        attempt->changed.notify_all();
    }).detach();

    std::unique_lock guard(attempt->mutex);
    // The wait returns isOver and not whether a stop came, so an outcome that arrives together
    // with the stop still counts.
    if (!attempt->changed.wait(guard, stop, [&] { return attempt->isOver; })) fail(ECANCELED, host);
    if (attempt->failure) std::rethrow_exception(std::move(attempt->failure));
    return std::move(attempt->connection);
}

}  // namespace talvex
