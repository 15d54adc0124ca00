// Documents reach the operator beside a host that works on and notices nothing.

#include <thread>

#include "commands/PrinterFixture.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/OperatorExchange.h"
#include "emulator/DataOperator.h"
#include "emulator/till/Till.h"

using namespace talvex;
using namespace std::chrono_literals;
using emulator::DataOperator;
using emulator::Manner;

namespace {

using Clock = std::chrono::steady_clock;

// Joins an emulated till to a local operator server. The till's table 19 holds the server's
// address and port, and the driver carries messages between the two on a background thread while
// the test plays the host.
class OperatorExchangeThreads : public PrinterFixture {
  protected:
    OperatorExchangeThreads() {
        printer.FCommandTimeout = 5000;  // a busy machine is no silent register
        printer.ConnectionParams().Timeout = 2000;
        till.set(19, 1, 1, "127.0.0.1");
        till.set(19, 1, 2, std::to_string(server.port()));
        // Pieces of 64 bytes explain the 40 in the FF 31 commands and the block counts further
        // down.
        till.putOutPieces(64);
        printer.OFDEnabled = 1;
        printer.OFDPollPeriod = 0;
        printer.OFDReadTimeout = 10'000;
        printer.AutoOpenSession = true;
    }

    // The lock covers the properties as well as the calls, so the exchange cannot step in between.
    // The first sale also opens the shift and so yields two documents.
    void sell(int count = 1) {
        for (; count > 0; --count) {
            const std::lock_guard guard(printer.CallLock());
            printer.CheckType = 1, printer.Quantity = 1, printer.Price = {10'000};
            printer.StringForPrinting = "Чай";
            ASSERT_EQ(sales::FNOperation(printer), 0) << printer.ResultCodeDescription;
            printer.Summ1 = {10'000};
            ASSERT_EQ(sales::FNCloseCheckEx(printer), 0) << printer.ResultCodeDescription;
        }
    }

    // Gives up after a time that even a busy computer keeps to.
    template <class Condition>
    static bool comes(Condition condition) {
        const auto deadline = Clock::now() + 20s;
        while (!condition() && Clock::now() < deadline) std::this_thread::sleep_for(2ms);
        // Asks once more, so a condition that came true just at the deadline still counts.
        return condition();
    }
    bool allSent() {
        return comes([this] { return till.messageForOperator().empty(); });
    }
    bool messagesCome(std::size_t count) {
        return comes([&] { return server.messages().size() >= count; });
    }

    emulator::Till till{device};
    DataOperator server;
};

TEST_F(OperatorExchangeThreads, CarryEveryDocumentOnceAndInOrder) {
    printer.OFDEnabled = 0;
    sell();
    // Taken while the exchange is off, to be compared with what the server receives first.
    const emulator::Bytes first = till.messageForOperator();
    sent();
    printer.OFDEnabled = 1;
    printer.DocumentNumber = 77, printer.DataLength = 78;
    // A host call follows the switch and gives the exchange its occasion; other tests here do the
    // same.
    service::Beep(printer);
    ASSERT_TRUE(allSent());
    EXPECT_EQ(printer.DocumentNumber + printer.DataLength, 77 + 78);
    const std::vector<std::string> commands = sent();
    EXPECT_THAT(commands, testing::Contains("FF 31 1E 00 00 00 00 00 40"));
    EXPECT_THAT(commands, testing::Contains("FF 31 1E 00 00 00 40 00 40"));
    // 82 00 is 130, the length of the operator's answer.
    EXPECT_THAT(commands, testing::Contains("FF 32 1E 00 00 00 82 00"));

    sell(3);
    ASSERT_TRUE(allSent());
    const std::vector<emulator::Bytes> messages = server.messages();
    ASSERT_EQ(messages.size(), till.documents().size() - 1) << "the registration was sent before";
    EXPECT_EQ(messages[0], first);
    // Neighbours that differ, together with the exact count, show that nothing was sent twice.
    for (std::size_t i = 1; i < messages.size(); ++i) EXPECT_NE(messages[i], messages[i - 1]);
}

TEST_F(OperatorExchangeThreads, SilentOperatorHoldsNobodyUp) {
    server.behave(Manner::Silent);
    sell();
    ASSERT_TRUE(messagesCome(1));
    device.answer("13", "13 4F");
    printer.RequestErrorDescription = false;
    service::Beep(printer);
    sell(3);
    // The exchange is still waiting for its first answer, for up to 10 seconds, while three sales
    // go through. Disconnect has to break off that wait, hence the limit of 500 ms.
    EXPECT_EQ(server.messages().size(), 1) << "the sales did not wait for it";
    const auto start = Clock::now();
    printer.Disconnect();
    EXPECT_LT(Clock::now() - start, 500ms);

    // The stop was for that run alone.
    server.behave(Manner::Answers);
    printer.Connect();
    EXPECT_TRUE(allSent());
}

TEST_F(OperatorExchangeThreads, DocumentsArriveInTheirTimeThoughTheOperatorDribbles) {
    // The answer takes 13 times 210 ms, or 2730 ms, longer than the 1000 ms allowed. It still
    // counts, because the limit applies to the silence between bytes. With the pause of one second
    // before the next document, the whole takes at least 3730 ms.
    constexpr std::chrono::milliseconds answer = 13 * 210ms, period = 1s;
    server.behave(Manner::Dribbles);
    printer.OFDReadTimeout = 1000;  // without a byte
    printer.OFDPollPeriod = 1;
    const auto start = Clock::now();
    sell();  // the shift and a receipt
    // The manner changes once the first answer is on its way into the till, so the dribbling
    // applies to the first document.
    ASSERT_TRUE(comes([this] { return device.executed("FF 32") > 0; }));
    server.behave(Manner::Answers);
    EXPECT_TRUE(allSent());
    EXPECT_GE(Clock::now() - start, answer + period);
}

TEST_F(OperatorExchangeThreads, BadAnswersConfirmNothing) {
    printer.OFDReadTimeout = 200;
    sell();
    ASSERT_TRUE(allSent());
    for (const Manner manner : {Manner::Silent, Manner::Cut, Manner::TooLong}) {
        server.behave(manner);
        sell();
        // The first attempt may or may not have arrived by now. Two further messages therefore
        // prove at least one repetition.
        const std::size_t before = server.messages().size();
        EXPECT_TRUE(messagesCome(before + 2)) << "it is sent again";
        // The till holds on to its message until a valid answer has been written back.
        EXPECT_FALSE(till.messageForOperator().empty());
        server.behave(Manner::Answers);
        EXPECT_TRUE(allSent());
    }
}

TEST_F(OperatorExchangeThreads, HostWaitsForOneBlockOfALongAnswer) {
    // 65030 bytes make 1016 full blocks of 64 and one of 6, so 1017. The first 20 are delayed by
    // 20 ms each, which keeps the transfer going for some 400 ms.
    constexpr int blocks = 65030 / 64 + 1, slowBlocks = 20, milliseconds = 20;
    for (int i = 1; i <= slowBlocks; ++i)
        device.misbehave("FF 33", emulator::Fault::Late, milliseconds, i);
    server.behave(Manner::Long);
    sell();
    ASSERT_TRUE(comes([this] { return device.executed("FF 33") > 0; }));
    server.behave(Manner::Answers);
    EXPECT_EQ(service::Beep(printer), 0);
    // Beep returned before the last block, so the host got its turn in the middle of the answer.
    EXPECT_LT(device.executed("FF 33"), blocks);
    EXPECT_TRUE(allSent());
    EXPECT_GE(device.executed("FF 33"), blocks);
}

TEST_F(OperatorExchangeThreads, SuspendedExchangeWritesNothingBack) {
    server.behave(Manner::Slow);
    sell();
    ASSERT_TRUE(messagesCome(1));
    // The message is out but its slow answer is not yet back. An answer that arrives during the
    // suspension must not be written to the till, and the document goes again afterwards.
    printer.OFDExchangeSuspended = true;
    std::this_thread::sleep_for(600ms);
    EXPECT_EQ(device.executed("FF 32"), 0);
    server.behave(Manner::Answers);
    printer.OFDExchangeSuspended = false;
    service::Beep(printer);
    EXPECT_TRUE(allSent());
}

TEST_F(OperatorExchangeThreads, IdleDisconnectWaitsForASlowOperator) {
    server.behave(Manner::Slow);
    // The long period keeps a second exchange out of the picture, so the three blocks of 64, 64
    // and 2 bytes belong to one answer.
    printer.OFDPollPeriod = 30;
    printer.DisconnectOnIdle = true;
    printer.DisconnectOnIdleTimeout = 50;
    printer.OFDEnabled = 0;
    sell();
    printer.OFDEnabled = 1;
    service::Beep(printer);
    EXPECT_TRUE(comes([this] { return !printer.FConnected; }));
    EXPECT_EQ(device.executed("FF 33"), 3) << "the answer of 130 bytes arrived before";
}

// While the host's call waits for them, no background thread gets its turn.
TEST_F(OperatorExchangeThreads, ChangeOfFormatFindsItsDocumentsSent) {
    till.set(17, 1, 17, "2");
    printer.FWUpdateFFDParams = 1;
    // Holding the lock through the opening shuts the background thread out, so the change has to
    // send its documents within this call.
    const std::lock_guard guard(printer.CallLock());
    EXPECT_EQ(shifts::OpenSession(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(till.setting(17, 1, 17), "4");
}

TEST_F(OperatorExchangeThreads, RegisterThatLeavesItToTheDriverNeedsNoSwitch) {
    printer.OFDEnabled = 0;
    sell();
    EXPECT_TRUE(server.messages().empty());
    // This model parameter starts the exchange although OFDEnabled is still 0.
    printer.KnownModel().SetParamValue(74, 1);
    service::Beep(printer);
    EXPECT_TRUE(allSent());
}

}  // namespace
