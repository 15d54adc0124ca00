// The same stream over a socket, through TLS and over a terminal.

#include <arpa/inet.h>
#include <dlfcn.h>
#include <gmock/gmock.h>
#include <netinet/tcp.h>
#include <openssl/ssl.h>
#include <poll.h>
#include <stdarg.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include <numeric>
#include <system_error>

#include "DeviceEnd.h"
#include "emulator/TlsGateway.h"
#include "platform/ByteStream.h"
#include "platform/SerialLine.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

// Zero lets every call through. MayLackItsWires sets it and puts it back to zero, or later tests
// could not set up their terminals.
int errorOfWires = 0;  // when a program sets one

}  // namespace

// In place of the system's, for the driver as well.
extern "C" int ioctl(int file, unsigned long request, ...) noexcept {
    va_list arguments;
    va_start(arguments, request);
    void* const argument = va_arg(arguments, void*);
    va_end(arguments);
    // Only the requests that raise or drop the control lines of a serial port fail. All others
    // reach the system.
    if (errorOfWires != 0 && (request == TIOCMBIS || request == TIOCMBIC)) {
        errno = errorOfWires;
        return -1;
    }
    // RTLD_NEXT finds the definition that comes after this one. Calling ioctl by name here would
    // only call this function again.
    static const auto real =
        reinterpret_cast<int (*)(int, unsigned long, ...)>(dlsym(RTLD_NEXT, "ioctl"));
    return real(file, request, argument);
}

namespace {

class Listener {
  public:
    // Port 0 lets the system choose a free one, which getsockname() then tells.
    Listener() : socket_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        auto* raw = reinterpret_cast<sockaddr*>(&address);
        if (bind(socket_.get(), raw, size) < 0 || listen(socket_.get(), 4) < 0 ||
            getsockname(socket_.get(), raw, &size) < 0)
            throw std::system_error(errno, std::generic_category());
        port_ = ntohs(address.sin_port);
    }
    int port() const { return port_; }
    // The system completes connections while they wait in the queue, so a test can connect first
    // and accept afterwards on the same thread. The wait is limited to 5 seconds so that a missing
    // connection fails the test instead of hanging it.
    Descriptor accept() const {
        pollfd item = {socket_.get(), POLLIN, 0};
        if (poll(&item, 1, 5000) <= 0) throw std::runtime_error("nobody connected");
        return Descriptor(accept4(socket_.get(), nullptr, nullptr, SOCK_CLOEXEC));
    }

  private:
    Descriptor socket_;
    int port_ = 0;
};

ByteStream connectTo(int port) {
    return ByteStream(connectTcp("127.0.0.1", port, AddressFamily::IPv4, 1s));
}

enum class Kind { Socket, Tls, Terminal };

// Runs each test over all three kinds of line. The driver's stream is host and the register's end
// is device. With TLS the gateway stands between them and connects to the listener, so device
// handles plain bytes in every case.
class EachStream : public testing::TestWithParam<Kind> {
  protected:
    EachStream() {
        if (GetParam() == Kind::Terminal) {
            Terminal terminal;
            // The path is needed before the terminal is moved into device.
            host = ByteStream(openSerial(terminal.path()));
            applySettings(host.descriptor(), {});
            device = std::move(terminal);
            return;
        }
        const bool tls = GetParam() == Kind::Tls;
        host = connectTo(tls ? gateway.port() : listener.port());
        if (tls) host.startTls(5s);
        device = DeviceEnd(listener.accept());
    }

    Listener listener;
    // Uses the port of the listener, which must therefore be declared before it.
    emulator::TlsGateway gateway{listener.port(), TLS1_2_VERSION};
    DeviceEnd device;
    ByteStream host;
};

// The names stand in the order of the enumerators, whose values index them.
std::string nameOf(const testing::TestParamInfo<Kind>& info) {
    const char* names[] = {"Socket", "Tls", "Terminal"};
    return names[static_cast<int>(info.param)];
}

INSTANTIATE_TEST_SUITE_P(Kinds, EachStream,
                         testing::Values(Kind::Socket, Kind::Tls, Kind::Terminal), nameOf);

TEST_P(EachStream, CarriesMoreThanItsBufferBothWays) {
    Bytes data(30'000);
    std::iota(data.begin(), data.end(), 0);
    // Sent from another thread, because sending this much may block until host reads. The values
    // run from 0 to 255 over and over, so the first byte is 0, and the rest is compared from the
    // second on.
    std::jthread sender([&] { device.send(data); });
    EXPECT_EQ(host.read(1s), 0);
    Bytes read(data.size() - 1);
    ASSERT_EQ(host.readAll(read, 5s), read.size());
    EXPECT_TRUE(std::equal(read.begin(), read.end(), data.begin() + 1));
    sender.join();

    std::jthread writer([&] { host.write(data, 5s); });
    EXPECT_EQ(device.receive(data.size()), data);
}

// The reader needs at least 50 * 30 ms = 1.5 s for everything, more than the 1 s given to the
// write. That limit has to count from the last progress, not from the start.
TEST_P(EachStream, WritesAsLongAsSomethingMoves) {
    std::jthread reader([&] {
        for (int i = 0; i < 50; ++i) {
            std::this_thread::sleep_for(30ms);
            EXPECT_EQ(device.receive(4000).size(), 4000u);
        }
    });
    host.write(Bytes(50 * 4000), 1s);
    reader.join();
    EXPECT_THROW(host.write(Bytes(50'000'000), 100ms), std::system_error) << "nobody reads";
}

TEST_P(EachStream, GivesWhatCameInTime) {
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(host.read(30ms), std::nullopt);
    device.send({1, 2, 3});
    Bytes data(5);
    // Three of five bytes came, so the full 300 ms pass. With the 30 ms of the empty read before,
    // that makes at least 330 ms.
    EXPECT_EQ(host.readAll(data, 300ms), 3u);
    const auto taken = std::chrono::steady_clock::now() - start;
    EXPECT_GE(taken, 330ms);
    EXPECT_LT(taken, 3s);

    std::jthread slow([&] {
        for (const std::uint8_t byte : {4, 5})
            std::this_thread::sleep_for(300ms), device.send({byte});
    });
    // The first byte takes 300 ms and may, as the 20 ms count only after it. The second comes
    // another 300 ms later and is left for the next read.
    EXPECT_EQ(host.readAll(data, 5s, 20ms), 1u) << "the silence after the first byte counts";
    EXPECT_EQ(host.read(5s), 5);
}

TEST_P(EachStream, ThrowsAwayWhatHasArrived) {
    device.send(Bytes(5000, 7));
    std::size_t count = 0;
    // The bytes may arrive in pieces, and discardInput() takes only what is there, so it is
    // repeated for up to 1000 * 5 ms = 5 s.
    for (int i = 0; i < 1000 && count < 5000; ++i) {
        count += host.discardInput();
        std::this_thread::sleep_for(5ms);
    }
    EXPECT_EQ(count, 5000u);
    device.send({8});
    EXPECT_EQ(host.read(5s), 8);
}

TEST_P(EachStream, NoticesThatTheOtherSideHasGone) {
    device.send({1});
    EXPECT_EQ(host.read(1s), 1);
    EXPECT_FALSE(host.endedByPeer());
    // Left unread on purpose: the end must be noticed even with a byte still waiting.
    device.send({2});
    device.unplug();
    for (int i = 0; i < 200 && !host.endedByPeer(); ++i) std::this_thread::sleep_for(5ms);
    EXPECT_TRUE(host.endedByPeer());
    // A signal that nobody handles would end this process.
    EXPECT_THROW(
        for (int i = 0; i < 200; ++i) {
            // The first writes after the other side has gone may still succeed, hence the
            // repetition.
            host.write(Bytes{1}, 1s);
            std::this_thread::sleep_for(5ms);
        },
        std::system_error);
    // The waiting byte may be read first. After it the stream must throw, because an empty result
    // would mean mere silence and end the loop.
    EXPECT_THROW(while (host.read(1s)){}, std::system_error);
}

TEST(ByteStream, LooksAgainForInputAfterAWrite) {
    const Listener listener;
    ByteStream host = connectTo(listener.port());
    DeviceEnd device(listener.accept());
    // This look finds nothing. What it found must not hide the byte that arrives after the write.
    EXPECT_FALSE(host.endedByPeer());
    host.write(Bytes{1}, 1s);
    device.send({2});
    EXPECT_EQ(host.discardInput(), 1u);
}

// A register that was switched off overnight says no goodbye.
TEST(ByteStream, NoticesInTimeThatNobodyIsThere) {
    const Listener listener;
    const ByteStream host = connectTo(listener.port());
    const auto option = [&](int level, int name) {
        int value = 0;
        socklen_t size = sizeof value;
        getsockopt(host.descriptor(), level, name, &value, &size);
        return value;
    };
    EXPECT_EQ(option(SOL_SOCKET, SO_KEEPALIVE), 1);
    // After 30 s of silence come 3 probes 5 s apart, so a dead connection is noticed after about
    // 30 + 3 * 5 = 45 s.
    EXPECT_EQ(option(IPPROTO_TCP, TCP_KEEPIDLE), 30);
    EXPECT_EQ(option(IPPROTO_TCP, TCP_KEEPINTVL), 5);
    EXPECT_EQ(option(IPPROTO_TCP, TCP_KEEPCNT), 3);
}

TEST(SerialLine, MayLackItsWires) {
    const Terminal terminal;
    const ByteStream host(openSerial(terminal.path()));
    errorOfWires = EPIPE;  // as devices on USB say it
    EXPECT_NO_THROW(applySettings(host.descriptor(), {}));
    // EPIPE means that the wires are absent and is tolerated. Any other failure must still be
    // reported, for which EIO stands here.
    errorOfWires = EIO;
    EXPECT_THROW(applySettings(host.descriptor(), {}), std::system_error);
    errorOfWires = 0;
}

TEST(Tls, SpeaksTheVersionsThatRegistersKnow) {
    const struct {
        const char* name;
        int version;
        bool accepted;
    } cases[] = {
        {"1.0", TLS1_VERSION, true},
        {"1.1", TLS1_1_VERSION, true},
        {"1.2", TLS1_2_VERSION, true},
        {"1.3", TLS1_3_VERSION, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const Listener listener;
        // Each case has a gateway of its own that is given just this one version.
        const emulator::TlsGateway gateway(listener.port(), c.version);
        ByteStream host = connectTo(gateway.port());
        if (c.accepted) {
            EXPECT_NO_THROW(host.startTls(5s));
        } else {
            EXPECT_THROW(host.startTls(1s), std::system_error);
        }
    }
}

TEST(Tls, GivesUpOnAServerThatDoesNotSpeakIt) {
    const Listener listener;
    ByteStream silent = connectTo(listener.port());
    // Nobody has accepted this connection yet. It is established all the same, and only the answer
    // to the handshake is missing.
    EXPECT_THROW(silent.startTls(50ms), std::system_error);

    ByteStream talking = connectTo(listener.port());
    // Connections are accepted in the order they were made, so second belongs to talking. It is
    // sent 20 bytes of text that are no TLS record.
    const Descriptor first = listener.accept(), second = listener.accept();
    ASSERT_EQ(write(second.get(), "Hello, who is there?", 20), 20);
    EXPECT_THROW(talking.startTls(1s), std::system_error);
}

}  // namespace
