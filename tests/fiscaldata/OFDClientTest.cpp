// What the operator's client does while nothing comes: it ends when it is told to.

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include "emulator/DataOperator.h"
#include "fiscaldata/OFDClient.h"
#include "platform/ByteStream.h"

using namespace talvex;
using namespace std::chrono_literals;
using emulator::Manner;

namespace {

// Gives the text of the failure, or an empty string after success, so a comparison with an
// expected message also fails when nothing was thrown.
std::string failureOf(const TOFDClient& client) {
    try {
        client.SendData(Bytes(30));
    } catch (const std::exception& error) {
        return error.what();
    }
    return {};
}

TEST(OFDClient, BringsBackTheWholeAnswer) {
    emulator::DataOperator server;
    TOFDClient client{.Server = "127.0.0.1", .Port = server.port()};
    // The second size does not fit in 16 bits (65565 > 65535), yet the caller must get all of it.
    for (const auto& [manner, size] : {std::pair(Manner::Answers, 130), {Manner::TooLong, 65565}}) {
        server.behave(manner);
        const Bytes answer = client.SendData(Bytes(30));
        EXPECT_EQ(answer.size(), size);
        // The last byte shows that the end of the answer arrived, which the size alone would not.
        EXPECT_EQ(answer.back(), 0x5A);
    }
    server.behave(Manner::Silent);
    client.Timeout = 50ms;
    EXPECT_EQ(failureOf(client), "No answer from server");
}

// A server that takes no more connections lets the client wait, as a name look-up may.
TEST(OFDClient, IsCancelledWhileItConnects) {
    const Descriptor listener(socket(AF_INET, SOCK_STREAM, 0));
    // The port stays zero, so bind picks a free one and getsockname reads it back.
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    auto* raw = reinterpret_cast<sockaddr*>(&address);
    ASSERT_EQ(bind(listener.get(), raw, size), 0);
    ASSERT_EQ(listen(listener.get(), 0), 0);
    getsockname(listener.get(), raw, &size);
    const int port = ntohs(address.sin_port);
    // Fills the queue of a listener with backlog 0. It has to stay open until the end of the test,
    // or the client below could connect at once.
    const Descriptor only = connectTcp("127.0.0.1", port, AddressFamily::Any, 1000ms);

    TOFDClient client{.Server = "127.0.0.1", .Port = port};
    int asked = 0;
    // Says no five times and yes at the sixth, so the client has to ask repeatedly while it waits.
    client.CheckCancelProc = [&] { return ++asked > 5; };
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(failureOf(client), "TCP transer cancelled");
    EXPECT_LT(std::chrono::steady_clock::now() - start, 1s);
}

}  // namespace
