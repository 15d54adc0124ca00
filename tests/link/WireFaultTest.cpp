// Every byte of an exchange, lost, doubled, changed, late, or the last one before the line ends: no
// failure may pass for a success, no command may run twice, and the next command must succeed.

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <thread>
#include <vector>

#include "TestFolder.h"
#include "link/LinkHost.h"

using namespace talvex;
using emulator::Protocol;
using emulator::Slip;

namespace {

const std::string first = "13 1E 00 00 00 8F", second = "13 1E 00 00 00 02";
const std::string firstAnswer = "13 00 15 06 9F", secondAnswer = "13 00 1E 02 02";

struct Line {
    const char* name;
    Protocol protocol;
    bool serial;
    bool plain = false;  // nothing there tells a damaged byte from a good one, only silence is seen
};

void PrintTo(const Line& line, std::ostream* out) { *out << line.name; }

std::unique_ptr<LinkHost> tillOn(const Line& line, int number) {
    auto till = std::make_unique<LinkHost>(line.protocol, line.serial ? number : 0);
    till->params.PlainTransferMode = line.plain;
    till->device.answer(first, firstAnswer);
    till->device.answer(second, secondAnswer);
    // Shorter than a byte can be late.
    till->params.Timeout = till->commandTimeout = 200;
    return till;
}

int bytesSaid(const std::string& transcript, char who) {
    int count = 0;
    for (std::size_t at = 0; at < transcript.size(); at = transcript.find('\n', at) + 1)
        if (transcript[at] == who) count += (transcript.find('\n', at) - at - 1) / 3;
    return count;
}

// Empty when all went well.
std::string troubleWith(const Line& line, int number, char who, int position, Slip slip) try {
    const auto till = tillOn(line, number);
    till->device.disturb(who, position, slip);
    std::string answer;
    try {
        answer = till->answer(first);
    } catch (const std::exception&) {
        // A failure that says so is all right.
    }
    std::string trouble;
    if (!answer.empty() && answer != firstAnswer) trouble += "answered " + answer + "; ";
    if (!answer.empty() && till->device.executed(first) == 0) trouble += "never ran; ";
    // The line is well again, only this computer may be busy.
    till->device.disturb(who, 0, Slip::None);
    till->params.Timeout = till->commandTimeout = 3000;
    try {
        const std::string next = till->answer(second);
        if (next != secondAnswer) trouble += "then answered " + next + "; ";
    } catch (const std::exception& error) {
        trouble += std::string("then failed: ") + error.what() + "; ";
    }
    if (till->device.executed(first) > 1) trouble += "ran twice; ";
    return trouble.empty() ? trouble : trouble + "\n" + till->device.transcript();
} catch (const std::exception& error) {
    return error.what();
}

class WireFaults : public testing::TestWithParam<Line> {};

TEST_P(WireFaults, NeitherDeceiveNorLast) {
    const TestFolder folder;
    const Line& line = GetParam();
    const auto sample = tillOn(line, 1);
    sample->params.Timeout = sample->commandTimeout = 3000;
    ASSERT_EQ(sample->answer(first), firstAnswer);
    const std::string transcript = sample->device.transcript();

    struct Case {
        std::string name;
        char who;
        int position;
        Slip slip;
        std::string trouble = {};
    };
    std::vector<Case> cases;
    const std::pair<const char*, Slip> slips[] = {{"missing", Slip::Missing},
                                                  {"doubled", Slip::Doubled},
                                                  {"changed", Slip::Changed},
                                                  {"delayed", Slip::Delayed},
                                                  {"the end", Slip::HangUp}};
    for (const char who : {'H', 'R'})
        for (int position = 0; position < bytesSaid(transcript, who); ++position)
            for (const auto& [name, slip] : slips) {
                if (slip == Slip::HangUp && line.serial) continue;
                if (slip != Slip::HangUp && slip != Slip::Delayed && line.plain) continue;
                cases.push_back({who + std::to_string(position) + " " + name, who, position, slip});
            }
    ASSERT_GT(cases.size(), 50u);

    // They mostly wait, so many can do it at once.
    std::atomic<std::size_t> next = 0;
    std::vector<std::jthread> workers;
    for (int i = 0; i < 40; ++i)
        workers.emplace_back([&] {
            for (std::size_t at; (at = next++) < cases.size();) {
                Case& each = cases[at];
                each.trouble =
                    troubleWith(line, static_cast<int>(at) + 2, each.who, each.position, each.slip);
            }
        });
    workers.clear();
    for (const Case& each : cases)
        EXPECT_TRUE(each.trouble.empty()) << each.name << ": " << each.trouble;
}

// A receipt that closes, or a report, takes the register longer than any byte takes on the line.
TEST_P(WireFaults, AreNotSeenInARegisterThatThinks) {
    const TestFolder folder;
    const auto till = tillOn(GetParam(), 1);
    till->params.Timeout = 100;
    till->commandTimeout = 5000;
    till->device.misbehave("13", emulator::Fault::Late, 600);
    EXPECT_EQ(till->answer(first), firstAnswer);
    EXPECT_EQ(till->device.executed(first), 1);
}

INSTANTIATE_TEST_SUITE_P(Lines, WireFaults,
                         testing::Values(Line{"StandardTcp", Protocol::Standard, false},
                                         Line{"StandardSerial", Protocol::Standard, true},
                                         Line{"PlainTcp", Protocol::Standard, false, true},
                                         Line{"SecondTcp", Protocol::Second, false},
                                         Line{"SecondSerial", Protocol::Second, true},
                                         Line{"ThirdTcp", Protocol::Third, false},
                                         Line{"ThirdSerial", Protocol::Third, true}),
                         [](const auto& info) { return std::string(info.param.name); });

TEST(BabblingDevice, IsNotWaitedForUntilItFallsSilent) {
    const struct {
        int protocol;
        const char* failure;
    } cases[] = {{0, "-1 Нет связи"},
                 {1, "-1 Нет связи"},
                 {2, "Многоканальный протокол не поддерживается."}};
    for (const auto& [protocol, failure] : cases) {
        LinkHost till(Protocol::Babble);
        till.params.ProtocolType = protocol;
        till.params.MaxENQCount = 0;
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(till.failure(), failure) << protocol;
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5)) << protocol;
    }
}

}  // namespace
