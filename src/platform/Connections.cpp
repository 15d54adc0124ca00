#include <fcntl.h>
#include <fmt/format.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <termios.h>

#include <cerrno>
#include <memory>
#include <system_error>

#include "platform/ByteStream.h"
#include "platform/SettingsStore.h"

namespace talvex {

namespace {

[[noreturn]] void fail(int error, const std::string& what) {
    throw std::system_error(error, std::generic_category(), what);
}

// 0, or the error that ended the attempt.
int connectTo(int socket, const addrinfo& address, ByteStream::Time timeout) {
    if (connect(socket, address.ai_addr, address.ai_addrlen) == 0) return 0;
    if (errno != EINPROGRESS) return errno;
    pollfd item = {socket, POLLOUT, 0};
    const int ready = poll(&item, 1, static_cast<int>(timeout.count()));
    if (ready <= 0) return ready == 0 ? ETIMEDOUT : errno;
    int error = 0;
    socklen_t size = sizeof error;
    getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size);
    return error;
}

speed_t speedOf(int baudRate) {
    switch (baudRate) {
        case 2400:
            return B2400;
        case 4800:
            return B4800;
        case 9600:
            return B9600;
        case 19200:
            return B19200;
        case 38400:
            return B38400;
        case 57600:
            return B57600;
        case 115200:
            return B115200;
        case 230400:
            return B230400;
        case 460800:
            return B460800;
        case 921600:
            return B921600;
        default:
            fail(EINVAL, fmt::format("baud rate {}", baudRate));
    }
}

}  // namespace

Descriptor connectTcp(const std::string& host, int port, AddressFamily family,
                      ByteStream::Time timeout) {
    const std::string name = fmt::format("{}:{}", host, port);
    if (port < 1 || port > 65535) fail(EADDRNOTAVAIL, name);

    addrinfo wanted = {};
    wanted.ai_socktype = SOCK_STREAM;
    wanted.ai_family = family == AddressFamily::IPv4   ? AF_INET
                       : family == AddressFamily::IPv6 ? AF_INET6
                                                       : AF_UNSPEC;
    addrinfo* found = nullptr;
    if (const int error = getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &found))
        fail(EHOSTUNREACH, fmt::format("{}: {}", name, gai_strerror(error)));
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> addresses(found, &freeaddrinfo);

    int error = EHOSTUNREACH;
    for (const addrinfo* address = found; address; address = address->ai_next) {
        Descriptor connection(
            socket(address->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
        if (!connection) fail(errno, name);
        error = connectTo(connection.get(), *address, timeout);
        if (error) continue;
        const int on = 1;
        setsockopt(connection.get(), IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        return connection;
    }
    fail(error, name);
}

Descriptor openSerial(const std::string& device, int baudRate) {
    const speed_t speed = speedOf(baudRate);
    Descriptor port(open(device.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
    if (!port) fail(errno, device);
    // The terminal's own exclusive mode does not stop root, so the file is locked as well.
    if (flock(port.get(), LOCK_EX | LOCK_NB) < 0) fail(EBUSY, device);
    termios settings;
    if (tcgetattr(port.get(), &settings) < 0) fail(errno, device);
    cfmakeraw(&settings);
    settings.c_cflag |= CLOCAL | CREAD;
    settings.c_cflag &= ~(CSTOPB | CRTSCTS);
    cfsetspeed(&settings, speed);
    if (tcsetattr(port.get(), TCSANOW, &settings) < 0) fail(errno, device);
    return port;
}

std::string serialDevice(int comNumber) {
    const std::string name = fmt::format("COM{}", comNumber);
    for (const SettingsRoot root : {SettingsRoot::User, SettingsRoot::Machine}) try {
            const SettingsKey tree = readSettings(root);
            const SettingsKey* map = tree.find("SOFTWARE\\Veltaria\\Talvex\\SerialPorts");
            if (const auto device = map ? map->get<std::string>(name) : std::nullopt)
                return *device;
        } catch (const std::exception&) {
            // An unreadable map leaves the fixed rule.
        }
    if (comNumber > 64) return fmt::format("/dev/ttyACM{}", comNumber - 65);
    if (comNumber > 32) return fmt::format("/dev/ttyUSB{}", comNumber - 33);
    return fmt::format("/dev/ttyS{}", comNumber - 1);
}

}  // namespace talvex
