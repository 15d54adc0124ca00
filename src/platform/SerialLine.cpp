#include "platform/SerialLine.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <termios.h>

#include <cerrno>
#include <system_error>

namespace talvex {

namespace {

[[noreturn]] void fail(int error, const std::string& what) {
    throw std::system_error(error, std::generic_category(), what);
}

speed_t speedOf(int baudRate) {
    constexpr struct {
        int baudRate;
        speed_t speed;
    } speeds[] = {
        {2400, B2400},   {4800, B4800},     {9600, B9600},     {19200, B19200},   {38400, B38400},
        {57600, B57600}, {115200, B115200}, {230400, B230400}, {460800, B460800}, {921600, B921600},
    };
    for (const auto& entry : speeds)
        if (entry.baudRate == baudRate) return entry.speed;
    fail(EINVAL, fmt::format("baud rate {}", baudRate));
}

tcflag_t flagsOf(const SerialSettings& settings) {
    constexpr tcflag_t sizes[] = {CS5, CS6, CS7, CS8};
    if (settings.dataBits < 5 || settings.dataBits > 8)
        fail(EINVAL, fmt::format("{} data bits", settings.dataBits));
    tcflag_t flags = CLOCAL | CREAD | sizes[settings.dataBits - 5];
    switch (settings.parity) {
        case Parity::None:
            break;
        case Parity::Odd:
            flags |= PARENB | PARODD;
            break;
        case Parity::Even:
            flags |= PARENB;
            break;
        case Parity::Mark:
            flags |= PARENB | CMSPAR | PARODD;
            break;
        case Parity::Space:
            flags |= PARENB | CMSPAR;
            break;
    }
    if (settings.stopBits != StopBits::One) flags |= CSTOPB;  // one and a half with 5 data bits
    return flags;
}

int bitOf(SerialWire wire) {
    constexpr int bits[] = {TIOCM_DTR, TIOCM_RTS, TIOCM_CTS, TIOCM_DSR, TIOCM_RNG, TIOCM_CAR};
    return bits[static_cast<int>(wire)];
}

Descriptor openLine(const std::string& device) {
    Descriptor line(open(device.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
    if (!line) fail(errno, device);
    // There are more names than ports: one without a port behind it opens, and does nothing else.
    termios terminal = {};
    if (tcgetattr(line.get(), &terminal) < 0) fail(ENODEV, device);
    return line;
}

Descriptor openAlone(const std::string& device) {
    Descriptor line = openLine(device);
    // The terminal's own exclusive mode does not stop root, so a lock on the file decides; programs
    // that know only that mode are found by asking for it.
    if (flock(line.get(), LOCK_EX | LOCK_NB) < 0) fail(errno == EAGAIN ? EBUSY : errno, device);
    int exclusive = 0;
    if (ioctl(line.get(), TIOCGEXCL, &exclusive) == 0 && exclusive) fail(EBUSY, device);
    return line;
}

thread_local SerialHold* hold = nullptr;

}  // namespace

SerialHold::SerialHold() { hold = this; }
SerialHold::~SerialHold() { hold = nullptr; }

void SerialHold::take(const std::string& device) {
    pollfd item = {line_.get(), 0, 0};
    if (line_ && device == device_ && poll(&item, 1, 0) == 0) return;
    release();
    line_ = openAlone(device);
    device_ = device;
}

Descriptor openSerial(const std::string& device) {
    if (!hold) return openAlone(device);
    hold->take(device);
    Descriptor line = openLine(device);
    tcflush(line.get(), TCIFLUSH);  // as if nobody had held it
    return line;
}

void applySettings(int line, const SerialSettings& settings) {
    termios terminal = {};
    if (tcgetattr(line, &terminal) < 0) fail(errno, "line settings");
    cfmakeraw(&terminal);
    terminal.c_iflag &= ~(IXOFF | IXANY);
    terminal.c_cflag = flagsOf(settings);
    cfsetspeed(&terminal, speedOf(settings.baudRate));
    if (tcsetattr(line, TCSANOW, &terminal) < 0) fail(errno, "line settings");
    setWire(line, SerialWire::DTR, settings.dtr);
    setWire(line, SerialWire::RTS, false);
}

void setWire(int line, SerialWire wire, bool on) {
    const int bit = bitOf(wire);
    if (ioctl(line, on ? TIOCMBIS : TIOCMBIC, &bit) == 0) return;
    // A device may lack them, which one on USB tells by EPIPE.
    if (errno != ENOTTY && errno != EINVAL && errno != EPIPE) fail(errno, "modem lines");
}

bool wireIsOn(int line, SerialWire wire) {
    int bits = 0;
    return ioctl(line, TIOCMGET, &bits) == 0 && (bits & bitOf(wire));
}

void setBreak(int line, bool on) {
    if (ioctl(line, on ? TIOCSBRK : TIOCCBRK) < 0) fail(errno, "break");
}

int unsentBytes(int line) {
    int count = 0;
    if (ioctl(line, TIOCOUTQ, &count) < 0) fail(errno, "output queue");
    return count;
}

void discardOutput(int line) {
    if (tcflush(line, TCOFLUSH) < 0) fail(errno, "output queue");
}

void waitUntilSent(int line) {
    while (tcdrain(line) < 0)
        if (errno != EINTR) fail(errno, "output queue");
}

}  // namespace talvex
