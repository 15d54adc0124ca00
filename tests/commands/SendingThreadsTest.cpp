// Host threads and the idle timer at one driver object, while the register misbehaves.

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <random>
#include <thread>

#include "commands/PrinterFixture.h"
#include "commands/service/Service.h"

using namespace talvex;
using emulator::Fault;

namespace {

class SendingThreads : public PrinterFixture {};

// SECONDS=60 in the environment makes it a long one.
TEST_F(SendingThreads, NeverMixAnswersOrWaitForEachOther) {
    const char* seconds = std::getenv("SECONDS");
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 2);
    printer.ConnectionParams().Timeout = 30;
    printer.FCommandTimeout = 50;
    printer.DisconnectOnIdle = true;
    printer.DisconnectOnIdleTimeout = 1;
    device.answer("13", "13 00 07");

    std::atomic<int> good = 0;
    const auto host = [&](auto command, int operatorNumber) {
        while (std::chrono::steady_clock::now() < end) {
            const std::lock_guard guard(printer.CallLock());
            printer.OperatorNumber = 0;
            if (std::invoke(command, printer) != 0) continue;
            ++good;
            EXPECT_EQ(printer.OperatorNumber, operatorNumber) << "the answer to another command";
        }
    };
    std::jthread first([&] { host(&service::Beep, 7); });
    std::jthread second([&] { host(&TFiscalPrinter::GetShortECRStatus, 30); });
    std::jthread trouble([&] {
        std::mt19937 random(1);
        constexpr Fault faults[] = {Fault::Deaf,  Fault::LoseAnswer, Fault::Late,
                                    Fault::Twice, Fault::Damage,     Fault::Cut};
        while (std::chrono::steady_clock::now() < end) {
            device.misbehave(random() % 2 ? "13" : "10", faults[random() % std::size(faults)], 3);
            std::this_thread::sleep_for(std::chrono::milliseconds(random() % 20));
        }
    });
    first.join(), second.join(), trouble.join();
    EXPECT_GT(good, 0);
}

TEST_F(SendingThreads, GiveUpWaitingForABusyHost) {
    const std::lock_guard guard(printer.CallLock());
    bool done = true;
    std::jthread([&] {
        done = printer.betweenCalls([] {}, {}, std::chrono::milliseconds(10));
    }).join();
    EXPECT_FALSE(done);
}

TEST_F(SendingThreads, WaitForARegisterThatIsBeingStarted) {
    {
        emulator::Register gone;
        printer.ConnectionParams().TCPPort = gone.listen();
    }
    EXPECT_EQ(printer.WaitConnection(), -8) << "it may not wait at all";
    printer.ConnectionTimeout = 20'000;
    std::jthread start([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        device.listen(printer.ConnectionParams().TCPPort);
    });
    EXPECT_EQ(printer.WaitConnection(), 0) << printer.ResultCodeDescription;
}

}  // namespace
