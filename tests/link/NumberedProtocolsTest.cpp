// Protocols 2.0 and 3.0, whose frames carry numbers, over real lines against the emulated register.

#include <gmock/gmock.h>

#include "TestFolder.h"
#include "link/LinkHost.h"

using emulator::Fault;
using emulator::Protocol;
using testing::EndsWith;

namespace {

// Sends commands through LinkHost to the emulated register and checks the answers, the error texts
// and the bytes on the line, where H marks the host's frames and R the register's. A test first
// sets answers and faults for commands that begin with the given bytes, then sends. Numbers run on
// from command to command, so the expected ones depend on what went before.
const std::string beep = "13 1E 00 00 00", done = "13 00 1E", noConnection = "-1 Нет связи";
const std::string synchronisation = "H 8F 00 00 0F 1D\n";

// The length counts the two bytes of the number and the data before replacement: 8F 9F gives 2 + 2
// = 4, though it travels as 9F 81 9F 83.
TEST(SecondProtocol, TakesItsNumberFromTheRegisterAndReplacesReservedBytes) {
    LinkHost till(Protocol::Second);
    till.device.answer("8F", "8F 00 9F 8F");
    EXPECT_EQ(till.said("8F 9F"), synchronisation +
                                      "R 8F 02 00 00 00 A8 69\n"
                                      "H 8F 04 00 01 00 9F 81 9F 83 F5 07\n"
                                      "R 8F 06 00 01 00 9F 81 00 9F 83 9F 81 31 95\n");
    EXPECT_EQ(till.answer("8F 9F"), "8F 00 9F 8F");
    // After the drop the host asks for the number again and goes on with 65535, sent as FF FF; the
    // next command wraps to 0.
    till.device.takeNumber(65534);
    till.device.disconnectAll();
    EXPECT_THAT(till.said("01 02 03"), testing::HasSubstr("H 8F 05 00 FF FF 01 02 03 "));
    EXPECT_THAT(till.said("01 02 03"), testing::HasSubstr("H 8F 05 00 00 00 01 02 03 "));
}

// The answer takes 150 ms and the host waits 100, so the command goes out again under its number
// and is still done once. The spare answer is then passed over by command 10. The count of 3 is
// two beeps and that command.
TEST(SecondProtocol, RepeatsUnderTheSameNumberAndSkipsTheAnswerThatComesLate) {
    LinkHost till(Protocol::Second);
    till.device.answer("10", "10 00 1E 07");
    EXPECT_EQ(till.answer(), done);
    till.commandTimeout = 100;
    till.device.misbehave("13", Fault::Late, 150);
    EXPECT_EQ(till.answer(), done);
    till.commandTimeout = 3000;
    EXPECT_EQ(till.answer("10 1E 00 00 00"), "10 00 1E 07");
    EXPECT_EQ(till.device.executed(""), 3);
    EXPECT_EQ(count(till.device.transcript(), synchronisation), 1);
}

TEST(SecondProtocol, GivesUpOnForeignNumbersAfterTheFifth) {
    LinkHost till(Protocol::Second);
    for (int i = 0; i < 5; ++i) till.device.misbehave("13", Fault::Misnumber, 5);
    EXPECT_EQ(till.failure(), noConnection);
    EXPECT_EQ(count(till.device.transcript(), synchronisation), 5);
    EXPECT_EQ(count(till.device.transcript(), "H 8F 07 00"), 5);
    EXPECT_EQ(till.answer(), done);
}

TEST(SecondProtocol, NeverSendsACommandUnderANumberThatIsTaken) {
    LinkHost till(Protocol::Second);
    EXPECT_EQ(till.answer(), done);
    till.device.disconnectAll();
    till.device.takeNumber(2);
    EXPECT_EQ(till.answer(), done) << "another program had used the register";

    for (int i = 0; i < 4; ++i) till.device.misbehave("13", Fault::LoseAnswer);
    EXPECT_EQ(till.failure(), noConnection);
    // A command that failed has used up its number. Under the same one the register could hand out
    // 13 00 1E again, and 13 00 02 tells a new answer from that.
    till.device.answer("13 02", "13 00 02");
    EXPECT_EQ(till.answer("13 02"), "13 00 02") << "after a command that failed";
}

TEST(SecondProtocol, NeverRepeatsACommandThatTheRegisterMayHaveDoneBeforeItsRestart) {
    LinkHost till(Protocol::Second);
    EXPECT_EQ(till.answer(), done);
    till.device.misbehave("13", Fault::Restart);
    EXPECT_EQ(till.failure(), noConnection);
    // The first beep and the one that the restart cut off; a third would be a repeat of a command
    // that may already be done.
    EXPECT_EQ(till.device.executed("13"), 2);
    EXPECT_EQ(till.answer(), done);
}

TEST(NumberedProtocols, RefuseTheAnswerToAnotherCommand) {
    LinkHost second(Protocol::Second), third(Protocol::Third);
    second.device.answer("10", done);
    EXPECT_EQ(second.failure("10 1E 00 00 00"), noConnection);
    EXPECT_EQ(second.answer(), done);
    third.device.answer("10", done);
    EXPECT_EQ(third.answer("10 1E 00 00 00"), "");
    EXPECT_EQ(third.answer(), done);
}

TEST(ThirdProtocol, IsSelectedBeforeEachCommand) {
    LinkHost till(Protocol::Third);
    EXPECT_EQ(till.said(beep),
              "H 90\nR 91\nH 82 00 02 05 00 13 1E 00 00 00 5D EA\n"
              "R 82 00 02 03 00 13 00 1E B0 29\n");
    // The exchange above had number 2, so the loop takes 3 to 254. Then comes FF, and after it 1,
    // because 0 is left out.
    for (int number = 3; number < 255; ++number) EXPECT_EQ(till.answer(), done);
    EXPECT_THAT(till.said(beep), testing::HasSubstr("H 82 00 FF "));
    EXPECT_THAT(till.said(beep), testing::HasSubstr("H 82 00 01 "));
}

TEST(ThirdProtocol, LeavesTheAnswerEmptyWhenNoValidOneComes) {
    // For Damage the amount is a position counted from zero: in 82 00 02 03 00 13 00 1E B0 29, 7
    // is the last data byte and 8 the first of the checksum.
    const struct {
        const char* name;
        Fault fault;
        int amount;
    } cases[] = {{"lost", Fault::LoseAnswer, 0},
                 {"of the command before", Fault::Misnumber, -1},
                 {"damaged", Fault::Damage, 7},
                 {"damaged checksum", Fault::Damage, 8}};
    LinkHost till(Protocol::Third);
    for (const auto& [name, fault, amount] : cases) {
        till.device.misbehave("13", fault, amount);
        EXPECT_EQ(till.answer(), "") << name;
        EXPECT_EQ(till.answer(), done) << "after one that was " << name;
    }
}

TEST(ThirdProtocol, SaysWhenTheRegisterDoesNotSpeakIt) {
    LinkHost till(Protocol::Standard);
    till.params.ProtocolType = 2;
    EXPECT_EQ(till.failure(), "Многоканальный протокол не поддерживается.");
}

}  // namespace
