// The standard protocol over real lines against the emulated register.

#include <gmock/gmock.h>

#include <thread>

#include "DeviceEnd.h"
#include "TestFolder.h"
#include "foundation/DriverError.h"
#include "link/LinkHost.h"

using emulator::Fault;
using emulator::Protocol;
using testing::EndsWith;
using testing::StartsWith;

namespace {

// Runs the standard protocol between a driver and the emulated register, mostly with faults set on
// the register beforehand. The host enquires with 05; the register replies 15 when it is ready for
// a command, or 06 when it still has an answer to hand over. A frame is 02, the length, the data
// and a checksum; the receiver confirms it with 06. One test plays the register by hand, one group
// covers plain transfer, which does without most of this, and the last test uses a serial line.
const std::string beep = "13 1E 00 00 00", done = "13 00 1E", noConnection = "-1 Нет связи";

TEST(StandardProtocol, CarriesACommand) {
    LinkHost till;
    const talvex::TCommandRec record = till.exchange(beep);
    EXPECT_EQ(emulator::toHex(record.Answer), done);
    // The last byte is the exclusive or of the length and the data: 05 ^ 13 ^ 1E = 08, and for the
    // answer 03 ^ 13 ^ 00 ^ 1E = 0E.
    EXPECT_EQ(emulator::toHex(record.TxData), "02 05 13 1E 00 00 00 08");
    EXPECT_EQ(emulator::toHex(record.RxData), "02 03 13 00 1E 0E");
    EXPECT_THAT(till.device.transcript(),
                StartsWith("H 05\nR 15\nH 02 05 13 1E 00 00 00 08\nR 06\nR 02 03 13 00 1E 0E\n"));
}

TEST(StandardProtocol, AsksAgainForALostOrDamagedAnswerAndNeverRepeatsTheCommand) {
    LinkHost till;
    till.device.misbehave("13", Fault::LoseAnswer);
    EXPECT_EQ(till.answer(), done);
    // Counted from zero in 02 03 13 00 1E 0E, position 4 is the last data byte and 5 the checksum.
    till.device.misbehave("13", Fault::Damage, 4);
    EXPECT_EQ(till.answer(), done);
    till.device.misbehave("13", Fault::Damage, 5);
    EXPECT_EQ(till.answer(), done);
    // One for each of the three commands: a new enquiry fetches the answer again without the work
    // being done twice.
    EXPECT_EQ(till.device.executed("13"), 3);
}

TEST(StandardProtocol, ReadsAndThrowsAwayAnOldAnswerBeforeTheCommand) {
    const TestFolder folder;
    LinkHost till(Protocol::Standard, 7);
    till.device.answer("10", "10 00 1E 07");
    // With a single try the host does not ask again, so the lost answer stays in the register for
    // the next command to find.
    till.params.MaxAnsCount = 1;
    till.device.misbehave("13", Fault::LoseAnswer);
    EXPECT_EQ(till.failure(), noConnection);
    // The first enquiry brings 06 and the old answer, which the host confirms and drops. Only the
    // 15 after the second enquiry lets command 10 go out.
    EXPECT_THAT(till.said("10 1E 00 00 00"),
                StartsWith("H 05\nR 06\nR 02 03 13 00 1E 0E\nH 06\nH 05\nR 15\n"
                           "H 02 05 10 1E 00 00 00 0B\nR 06\nR 02 04 10 00 1E 07 0D\n"));
}

TEST(StandardProtocol, GivesUpOnASilentRegisterAfterFiveEnquiriesAndRecovers) {
    LinkHost till;
    till.device.fallSilent(true);
    EXPECT_EQ(till.failure(), noConnection);
    EXPECT_EQ(till.device.transcript(), "H 05\nH 05\nH 05\nH 05\nH 05\n");
    till.device.fallSilent(false);
    EXPECT_EQ(till.answer(), done);
}

TEST(StandardProtocol, DoesNotWaitForAnAnswerWhereThereIsNone) {
    LinkHost till;
    till.device.answer("FE FB", "");
    const talvex::TCommandRec record = till.exchange("FE FB 01");
    EXPECT_TRUE(record.Answer.empty() && record.TxData.empty() && record.RxData.empty());
    EXPECT_THAT(till.device.transcript(), EndsWith("H 02 03 FE FB 01 07\nR 06\n"));
}

TEST(StandardProtocol, CountsARefusedFrameAndSendsItAgain) {
    LinkHost till;
    // The enquiry is a single byte, so position 4 falls into the command's frame, whose checksum
    // then no longer fits.
    till.device.disturb('H', 4, emulator::Slip::Changed);
    EXPECT_EQ(till.answer(), done);
    EXPECT_EQ(till.params.NakCount, 1);
}

// The NAK answers an enquiry that the register was late to read.
TEST(StandardProtocol, SendsNothingTwiceForANakThatComesLate) {
    const TestFolder folder;
    Terminal terminal("COM9");
    talvex::TConnectionParams params;
    params.ComNumber = 9;
    params.Timeout = 3000;
    talvex::TLocalDriver driver(params);
    driver.OpenPort();
    talvex::Bytes acknowledged;
    std::jthread device([&] {
        terminal.receive(1);
        terminal.send({0x15});
        terminal.receive(8);
        // A late 15 comes ahead of the 06 that accepts the frame. A host that took it for a
        // refusal would send the frame again, and the next byte here would be 02 instead of 06.
        terminal.send({0x15, 0x06, 0x02, 0x03, 0x13, 0x00, 0x1E, 0x0E});
        acknowledged = terminal.receive(1);
    });
    talvex::TCommandRec record;
    record.Command = emulator::fromHex(beep);
    record.Code = record.Command[0];
    record.Timeout = 3000;
    driver.Send(record);
    // The thread writes acknowledged, so it has to end before the value is read.
    device.join();
    EXPECT_EQ(emulator::toHex(record.Answer), done);
    EXPECT_EQ(emulator::toHex(acknowledged), "06");
}

TEST(StandardProtocol, EnquiresOnceWhenToldSoAndAgainAfterALostAnswer) {
    LinkHost till;
    till.params.DoNotSendENQ = true;
    till.device.answer("10", "10 00 1E 07");
    EXPECT_THAT(till.said(beep), StartsWith("H 05\n"));
    EXPECT_THAT(till.said(beep), testing::Not(testing::HasSubstr("H 05\n")));

    till.device.misbehave("13", Fault::LoseAnswer);
    EXPECT_EQ(till.answer(), "") << "reported as too short";
    // The enquiry left out before is needed again here, as the register still holds the lost
    // answer.
    EXPECT_THAT(till.said("10 1E 00 00 00"), StartsWith("H 05\nR 06\nR 02 03 13 00 1E 0E\n"));
    EXPECT_EQ(till.device.executed("13"), 3);
}

TEST(StandardProtocol, RefusesTheAnswerToAnotherCommand) {
    LinkHost till;
    till.device.answer("FF 0A", "FF 37");
    // An answer of FF and an error code names only the first byte of a two-byte command and is
    // accepted. FF 0B below names another command of the series and is refused.
    EXPECT_EQ(till.answer("FF 0A 1E 00 00 00"), "FF 37") << "the series is unknown";
    till.device.answer("FF 0A", "FF 0B 00 01");
    EXPECT_EQ(till.failure("FF 0A 1E 00 00 00"), noConnection);
    till.device.answer("10", done);
    EXPECT_EQ(till.failure("10 1E 00 00 00"), noConnection);
    EXPECT_EQ(till.answer(), done);
}

TEST(StandardProtocol, ExtendsTheShortStatus) {
    LinkHost till;
    till.device.answer("02", "02 00 05 01 02 03 04");
    // The first five bytes stay, 03 04 are dropped and 32 bytes of FF follow, 37 in all. An answer
    // of three bytes is left as it is.
    std::string full = "02 00 05 01 02";
    for (int i = 0; i < 32; ++i) full += " FF";
    EXPECT_EQ(till.answer("02 1E 00 00 00"), full);
    till.device.answer("02", "02 00 05");
    EXPECT_EQ(till.answer("02 1E 00 00 00"), "02 00 05");
}

TEST(StandardProtocol, RefusesACommandThatItsLengthByteCannotHold) {
    LinkHost till;
    std::string command = "13";
    // With the 13 this makes 256 bytes, one more than a length byte can say, and the command fails
    // before anything is sent.
    for (int i = 0; i < 255; ++i) command += " 00";
    EXPECT_THAT(till.failure(command), StartsWith("-8 "));
    EXPECT_EQ(till.device.transcript(), "");
}

// In this mode a frame is just the length and the data, without enquiry, checksum or confirmation.
// The host asks for it with FE 05 in the standard protocol.
class PlainTransfer : public testing::Test {
  protected:
    PlainTransfer() {
        till.params.PlainTransferMode = 1;
        till.params.Timeout = till.commandTimeout = 3000;
    }
    LinkHost till;
    const std::string request = "H 02 06 FE 05 00 00 00 00 FD\n";
};

TEST_F(PlainTransfer, StartsAnewOnEachConnection) {
    EXPECT_EQ(till.answer(), done);
    EXPECT_EQ(till.said(beep), "H 05 13 1E 00 00 00\nR 03 13 00 1E\n");
    // The mode ends with the connection, so the host has to enquire and ask for it again before
    // the command.
    till.device.disconnectAll();
    EXPECT_EQ(till.said(beep), "H 05\nR 15\n" + request +
                                   "R 06\nR 02 02 FE 00 FC\nH 06\n"
                                   "H 05 13 1E 00 00 00\nR 03 13 00 1E\n");
}

TEST_F(PlainTransfer, NeverTakesALateAnswerForTheNextCommands) {
    // Both commands begin with 13, so the code alone could not tell the late answer from the right
    // one; the last byte does.
    till.device.answer("13 02", "13 00 02");
    EXPECT_EQ(till.answer(), done);
    till.device.misbehave("13", Fault::LoseAnswer);
    till.commandTimeout = 50;
    EXPECT_EQ(till.answer(), "");
    till.commandTimeout = 3000;
    EXPECT_EQ(till.answer("13 02"), "13 00 02");
}

TEST_F(PlainTransfer, IsAskedForOnceWhereItIsRefused) {
    till.device.answer("FE 05", "FE 37");
    EXPECT_EQ(till.answer(), done);
    EXPECT_EQ(till.answer(), done);
    EXPECT_EQ(count(till.device.transcript(), request), 1);
    // After the refusal both commands go out in standard frames, on the same connection and
    // without a second request.
    EXPECT_EQ(count(till.device.transcript(), "H 02 05 13"), 2);
}

TEST(SerialLine, CarriesEveryByteUnchanged) {
    const TestFolder folder;
    LinkHost till(Protocol::Standard, 7);
    // A terminal left in its usual mode would act on or change several of these: 03 interrupts, 0D
    // becomes 0A, 11 and 13 control the flow and 7F erases.
    till.device.answer("13", "13 00 03 0D 11 13 7F FF 0A");
    EXPECT_EQ(till.answer("13 03 0D 11 13 7F FF 0A"), "13 00 03 0D 11 13 7F FF 0A");
    EXPECT_EQ(till.device.executed("13 03 0D 11 13 7F FF 0A"), 1);

    talvex::TLocalDriver second(till.params);
    try {
        second.OpenPort();
        ADD_FAILURE() << "a port in use was opened";
    } catch (const talvex::EDriverError& error) {
        EXPECT_EQ(error.ErrorCode(), -3);
    }
}

}  // namespace
