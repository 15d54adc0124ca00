// Packets on their way to a receiver that is away, comes back, hangs up or does not read.

#include <gmock/gmock.h>

#include "plugins/ExportFixture.h"

using namespace talvex;
using emulator::Receiver;
using testing::ElementsAre;

namespace {

using namespace std::chrono_literals;

// Writes numbered packets to a TOutputStream and looks at what a local receiver gets and in which
// order. The receiver has its port before it is opened, so a stream can be given the address while
// nobody listens. The stream keeps packets until they can be sent, and Close returns those left
// over, for another stream to begin with. Nothing here may make the writer wait long.
Bytes packet(int number) {
    const std::string text = "packet " + std::to_string(number) + "\r\n";
    return {text.begin(), text.end()};
}

ReceiverAddress addressOf(const Receiver& receiver, Transport transport = Transport::Tcp) {
    return {transport, "127.0.0.1", receiver.port()};
}

TEST(OutputStreamThreads, KeepsTheNewestPacketsForAReceiverThatIsAway) {
    Receiver receiver;
    TOutputStream stream(addressOf(receiver));
    // These are 1001 packets, one more than is kept, so packet 0 is lost and packet i + 1 arrives
    // at place i.
    for (int i = 0; i <= 1000; ++i) stream.Write(packet(i));
    receiver.open();
    const std::vector<std::string> taken = receiver.take(1000);
    ASSERT_EQ(taken.size(), 1000);
    for (int i = 0; i < 1000; ++i) EXPECT_EQ(taken[i], "packet " + std::to_string(i + 1));
    EXPECT_TRUE(receiver.isQuiet());

    receiver.hangUp();
    stream.Write(packet(1001));
    EXPECT_THAT(receiver.take(1), ElementsAre("packet 1001")) << "on a new connection";
}

TEST(OutputStreamThreads, HandsOverWhatItHasNotSent) {
    Receiver receiver, other;
    TOutputStream stream(addressOf(receiver));
    stream.Write(packet(1));
    stream.Write(packet(2));
    other.open();
    // The first receiver never opens, so both packets are still there when Close returns them.
    // They must go out before packet 3.
    TOutputStream next(addressOf(other), stream.Close());
    next.Write(packet(3));
    EXPECT_THAT(other.take(3), ElementsAre("packet 1", "packet 2", "packet 3"));
}

TEST(OutputStreamThreads, BeginsACutPacketAnew) {
    Receiver receiver;
    receiver.open();
    TOutputStream stream(addressOf(receiver));
    Bytes large(5'000'000, 'x');  // more than the connection takes in without a reader
    large.insert(large.end(), {'\r', '\n'});
    stream.Write(large);
    // Part of the packet has arrived, so the connection is cut in the middle of it.
    EXPECT_FALSE(receiver.isQuiet());
    receiver.hangUp();
    const std::vector<std::string> taken = receiver.take(1);
    ASSERT_EQ(taken.size(), 1);
    // The full size shows that the packet was sent again from its first byte, not from where it
    // was cut.
    EXPECT_EQ(taken[0].size(), 5'000'000);
    EXPECT_TRUE(receiver.isQuiet());
}

TEST(OutputStreamThreads, SendsDatagrams) {
    Receiver receiver(Receiver::Kind::Udp);
    TOutputStream stream(addressOf(receiver, Transport::Udp));
    stream.Write(packet(1));
    stream.Write(packet(2));
    EXPECT_THAT(receiver.take(2), ElementsAre("packet 1", "packet 2"));
}

TEST(OutputStreamThreads, NobodyWaitsForAReceiverThatDoesNotRead) {
    Receiver receiver;
    receiver.open();
    const auto begin = std::chrono::steady_clock::now();
    {
        TOutputStream stream(addressOf(receiver));
        stream.Write(Bytes(8'000'000, 'x'));
        for (int i = 0; i < 2000; ++i) stream.Write(packet(i));
        stream.Flush(100ms);
    }
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 5s);
}

class ExportThreads : public ExportFixture {};

// Of a program that sells one thing and ends.
TEST_F(ExportThreads, LastPacketsArriveThoughTheDriverEnds) {
    {
        // A second plugin, not added to the printer. It is called directly, so only this one
        // reports.
        TCashControl last(printer, [this] { return now; });
        last.Params.Items[0].Port = receiver.port();
        last.SetEnabled(true);
        last.AfterCommand(0x28);
        // Close comes right after the command, so both frames, the cashier's 1001 and the drawer's
        // 3000, must get out while the plugin ends.
        last.Close();
    }
    const std::vector<std::string> frames = receiver.frames(2);
    ASSERT_EQ(frames.size(), 2);
    EXPECT_THAT(frames[1], testing::StartsWith("#CREP;3000;"));
}

}  // namespace
