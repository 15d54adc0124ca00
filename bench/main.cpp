// What a command costs beyond its bytes: the bare exchange of the same frames over loopback, alone
// and after the look for old input that every command begins with, the command through the driver
// object, and the same through the automation object, in turns in one run, so that all of them meet
// the same conditions.

#include <arpa/inet.h>
#include <dlfcn.h>
#include <netinet/tcp.h>
#include <sched.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <stdexcept>
#include <thread>
#include <vector>

#include <talvex/client.h>
#include <talvex/talvex.h>

#include "commands/FiscalPrinter.h"
#include "commands/service/Service.h"

using namespace talvex;

namespace {

constexpr int rounds = 200, exchanges = 50;

void setNoDelay(int socket) {
    const int on = 1;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
}

// The quickest possible register: it knows only the frames of this exchange.
void serve(int connection) {
    setNoDelay(connection);
    std::uint8_t piece[64];
    for (;;) {
        const ssize_t count = read(connection, piece, sizeof piece);
        if (count <= 0) break;
        // The acknowledgement of the last answer may arrive together with what follows it.
        const std::uint8_t first = piece[piece[0] == 0x06 && count > 1];
        if (first == 0x05) {
            [[maybe_unused]] const auto sent = write(connection, "\x15", 1);
        } else if (first == 0x02 && piece[count - 2] == 0xFC) {
            // What device it is, asked once by the driver.
            [[maybe_unused]] const auto sent =
                write(connection, "\x06\x02\x09\xFC\x00\x00\x00\x01\x0C\xFA\x00\x41\x43", 13);
        } else if (first == 0x02) {
            [[maybe_unused]] const auto sent = write(connection, "\x06\x02\x03\x13\x00\x1E\x0E", 7);
        }
    }
    close(connection);
}

sockaddr_in loopback(int port) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

int startRegister() {
    const int listener = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = loopback(0);
    socklen_t size = sizeof address;
    auto* raw = reinterpret_cast<sockaddr*>(&address);
    if (bind(listener, raw, size) < 0 || listen(listener, 4) < 0 ||
        getsockname(listener, raw, &size))
        throw std::runtime_error("cannot listen");
    std::thread([listener] {
        for (;;) std::thread(serve, accept(listener, nullptr, nullptr)).detach();
    }).detach();
    return ntohs(address.sin_port);
}

class BareClient {
  public:
    explicit BareClient(int port) : socket_(socket(AF_INET, SOCK_STREAM, 0)) {
        const sockaddr_in address = loopback(port);
        if (connect(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address) < 0)
            throw std::runtime_error("cannot connect");
        setNoDelay(socket_);
    }
    void look() {
        char old[64];
        while (recv(socket_, old, sizeof old, MSG_DONTWAIT) > 0) {
        }
    }
    void beep() {
        send("\x05", 1);
        receive(1);
        send("\x02\x05\x13\x1E\x00\x00\x00\x08", 8);
        receive(7);
        send("\x06", 1);
    }

  private:
    void send(const char* data, std::size_t size) {
        if (write(socket_, data, size) < 0) throw std::runtime_error("cannot write");
    }
    void receive(ssize_t size) {
        char buffer[64];
        while (size > 0) size -= std::max<ssize_t>(read(socket_, buffer, size), 0);
    }
    int socket_;
};

double microseconds(const std::function<void()>& exchange) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < exchanges; ++i) exchange();
    const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
    return time.count() / exchanges;
}

double median(std::vector<double> times) {
    std::nth_element(times.begin(), times.begin() + times.size() / 2, times.end());
    return times[times.size() / 2];
}

// Else the result depends on where the system happens to place the threads.
void stayOnOneProcessor() {
    cpu_set_t one;
    CPU_ZERO(&one);
    CPU_SET(sched_getcpu(), &one);
    sched_setaffinity(0, sizeof one, &one);
}

void check(LONG result) {
    if (result != 0) throw std::runtime_error("the register did not beep");
}

}  // namespace

int main() try {
    stayOnOneProcessor();
    const int port = startRegister();
    BareClient bare(port);

    TFiscalPrinter printer;
    printer.ConnectionType = 6;
    printer.ConnectionParams().ComputerName = "127.0.0.1";
    printer.ConnectionParams().TCPPort = port;
    printer.ConnectionParams().Timeout = 1000;
    printer.Set_Password(30);

    void* library = dlopen(TALVEX_LIBRARY, RTLD_NOW);
    using GetClassObject = HRESULT (*)(const CLSID&, const IID&, void**);
    const auto get = reinterpret_cast<GetClassObject>(dlsym(library, "DllGetClassObject"));
    Ptr<IClassFactory> factory;
    Ptr<ITalvex49> object;
    get(CLSID_VXTalvex, IID_IClassFactory, factory.receiveVoid());
    factory->CreateInstance(nullptr, IID_ITalvex49, object.receiveVoid());
    object->Set_ConnectionType(6);
    object->Set_UseIPAddress(VARIANT_TRUE);
    object->Set_IPAddress(String("127.0.0.1").get());
    object->Set_TCPPort(port);
    object->Set_Timeout(1000);
    object->Set_Password(30);

    struct {
        const char* name;
        std::function<void()> exchange;
        std::vector<double> times;
    } ways[] = {{"bare exchange", [&] { bare.beep(); }, {}},
                {"with a look",
                 [&] {
                     bare.look();
                     bare.beep();
                 },
                 {}},
                {"driver object", [&] { check(service::Beep(printer)); }, {}},
                {"automation object",
                 [&] {
                     LONG result = -1;
                     object->Beep(&result);
                     check(result);
                 },
                 {}}};
    for (int round = 0; round < rounds; ++round)
        for (auto& way : ways) way.times.push_back(microseconds(way.exchange));

    const double base = median(ways[0].times);
    for (const auto& way : ways)
        std::printf("%-18s %7.1f us  %.3f\n", way.name, median(way.times),
                    median(way.times) / base);
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
