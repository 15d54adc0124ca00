// The register behind a network connection, in the clear and through TLS.

#include <gmock/gmock.h>
#include <openssl/ssl.h>

#include <chrono>
#include <system_error>

#include "emulator/Register.h"
#include "emulator/TlsGateway.h"
#include "link/Drivers.h"
#include "link/TCPSocketPort.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

// Connects the socket driver to an emulated register that listens on a local port, directly or
// through a TLS gateway. The device comes first among the members, as its port goes into the
// settings; the driver reads those when it opens, so a test can change them between two
// connections. The helper beep opens the port and sends one command, which also brings back a
// dropped connection. Other tests use the port without the driver to check its time limits and the
// reasons it gives for a failure.
class TCPSocket : public testing::Test {
  protected:
    TCPSocket() {
        params.ComputerName = "localhost";
        params.TCPPort = plainPort;
        params.Timeout = 200;
        params.UseTCP = true;
    }

    Bytes beep() {
        TCommandRec command;
        command.Code = 0x13;
        command.Command = {0x13, 0x1E, 0, 0, 0};
        command.Timeout = 300;
        driver.OpenPort();
        driver.Send(command);
        return command.Answer;
    }

    emulator::Register device;
    const int plainPort = device.listen();
    TConnectionParams params;
    TTCPSocketDriver driver{params};
};

const Bytes done = {0x13, 0x00, 0x1E};

TEST_F(TCPSocket, CarriesCommandsThroughTls) {
    const emulator::TlsGateway gateway(plainPort, TLS1_2_VERSION);
    params.TCPPort = gateway.port();
    params.TLSMode = 1;
    params.PlainTransferMode = 1;
    EXPECT_EQ(beep(), done);
    device.disconnectAll();
    while (driver.GetPortOpened()) std::this_thread::sleep_for(1ms);  // the gateway passes it on
    EXPECT_EQ(beep(), done);
    // One for each call, so connecting anew did not repeat the first command.
    EXPECT_EQ(device.executed("13"), 2);
}

TEST_F(TCPSocket, FailsToConnectWithTheReason) {
    // The first port is the register's own plus 65536: cut to 16 bits it would connect. With 0
    // attempts one is still made, since the refusal is reported.
    struct {
        const char* host;
        int port;
        int attempts;
        const char* reason;
    } cases[] = {
        {"127.0.0.1", 65536 + plainPort, 1, "Cannot assign requested address"},
        {"127.0.0.1", 1, 4, "Connection refused"},
        {"127.0.0.1", 1, 0, "Connection refused"},
        {"::1", 1, 1, "Connection refused"},
        {"", 1, 1, "Name or service not known"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.host);
        params.ComputerName = c.host;
        params.TCPPort = c.port;
        params.CommandRetryCount = c.attempts;
        try {
            driver.OpenPort();
            ADD_FAILURE() << "connected";
        } catch (const std::system_error& error) {
            EXPECT_THAT(error.what(), testing::EndsWith(c.reason));
        }
        EXPECT_FALSE(driver.GetPortOpened());
    }
}

// The cashier reads why the register that was there a moment ago is gone.
TEST_F(TCPSocket, SaysWhyItCouldNotConnectAgain) {
    TTCPSocketPort port(params);
    port.Open();
    port.Close();
    params.TCPPort = 1;
    EXPECT_THROW(port.Open(), std::system_error);
    // The write fails with the reason of the failed Open; a later Open that succeeds clears it.
    EXPECT_THAT([&] { port.Write(Bytes{0x05}); },
                testing::ThrowsMessage<std::system_error>(testing::EndsWith("Connection refused")));
    params.TCPPort = plainPort;
    port.Open();
    EXPECT_NO_THROW(port.Write(Bytes{0x05}));
}

TEST_F(TCPSocket, DoesNotWaitForAnAnswerThatDribbles) {
    device.speak(emulator::Protocol::Babble);  // a byte every ten milliseconds
    TTCPSocketPort port(params);
    port.Open();
    port.SetCmdTimeout(200);
    // Three bytes take about 30 ms of the 200 allowed. Two hundred would take two seconds, so the
    // limit has to cover the whole read and not start again with each byte.
    EXPECT_EQ(port.Read(3).size(), 3u);
    EXPECT_THROW(port.Read(200), std::system_error);
}

TEST_F(TCPSocket, ClosesWhenAnAnswerStaysAway) {
    TTCPSocketPort port(params);
    port.Open();
    port.SetCmdTimeout(50);
    port.Write(Bytes{0x05});
    EXPECT_EQ(port.Read(1), Bytes{0x15});
    // A single byte that stays away is no error and leaves the connection open; the failed ReadEx
    // below closes it.
    EXPECT_EQ(port.ReadChar(), std::nullopt);
    EXPECT_TRUE(port.GetOpened());
    const auto start = std::chrono::steady_clock::now();
    EXPECT_THROW(port.ReadEx(20'000, 10'000), std::system_error) << "a damaged length";
    // The read was allowed an extra ten seconds, but silence has to end it sooner.
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
    EXPECT_FALSE(port.GetOpened());
}

}  // namespace
