// The standard protocol over real lines against the emulated register.

#include <gmock/gmock.h>

#include <chrono>

#include "TestFolder.h"
#include "emulator/Register.h"
#include "foundation/DriverError.h"
#include "link/Drivers.h"
#include "platform/SettingsStore.h"

using namespace talvex;
using emulator::Fault;

namespace {

TCommandRec beep() {
    TCommandRec command;
    command.Code = 0x13;
    command.Command = {0x13, 0x1E, 0, 0, 0};
    command.Timeout = 300;
    return command;
}

class StandardProtocol : public testing::Test {
  protected:
    StandardProtocol() {
        params.UseIPAddress = true;
        params.IPAddress = "127.0.0.1";
        params.TCPPort = device.listen();
        params.Timeout = 100;
        params.UseTCP = true;
    }

    Bytes exchange() {
        TCommandRec command = beep();
        driver.OpenPort();
        driver.Send(command);
        return command.Answer;
    }

    emulator::Register device;
    TConnectionParams params;
    TTCPSocketDriver driver{params};
};

const Bytes done = {0x13, 0x00, 0x1E};

TEST_F(StandardProtocol, CarriesACommand) {
    EXPECT_EQ(exchange(), done);
    EXPECT_THAT(
        device.transcript(),
        testing::StartsWith("H 05\nR 15\nH 02 05 13 1E 00 00 00 08\nR 06\nR 02 03 13 00 1E 0E\n"));
}

TEST_F(StandardProtocol, AsksAgainForALostOrDamagedAnswerAndNeverRepeatsTheCommand) {
    device.misbehave("13", Fault::LoseAnswer);
    EXPECT_EQ(exchange(), done);
    device.misbehave("13", Fault::Damage, 4);
    EXPECT_EQ(exchange(), done);
    device.misbehave("13", Fault::Damage, 5);
    EXPECT_EQ(exchange(), done);
    EXPECT_EQ(device.executed("13"), 3);
}

TEST_F(StandardProtocol, ThrowsAwayAnAnswerThatCameTwice) {
    device.misbehave("13", Fault::Twice);
    device.answer("10", "10 00 1E 07");
    EXPECT_EQ(exchange(), done);
    TCommandRec status = beep();
    status.Command[0] = 0x10;
    driver.OpenPort();
    driver.Send(status);
    EXPECT_EQ(status.Answer, (Bytes{0x10, 0x00, 0x1E, 0x07}));
}

TEST_F(StandardProtocol, GivesUpOnASilentRegisterAndRecovers) {
    device.fallSilent(true);
    const auto start = std::chrono::steady_clock::now();
    try {
        exchange();
        ADD_FAILURE() << "a silent register answered";
    } catch (const EDriverError& error) {
        EXPECT_EQ(error.ErrorCode(), -1);
        EXPECT_STREQ(error.what(), "Нет связи");
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));
    device.fallSilent(false);
    EXPECT_EQ(exchange(), done);
}

TEST_F(StandardProtocol, PlainTransferStartsAnewOnEachConnection) {
    params.PlainTransferMode = 1;
    EXPECT_EQ(exchange(), done);
    EXPECT_EQ(exchange(), done);
    device.disconnectAll();
    device.clearTranscript();
    EXPECT_EQ(exchange(), done);
    EXPECT_EQ(device.transcript(),
              "H 05\nR 15\nH 02 06 FE 05 00 00 00 00 FD\nR 06\nR 02 02 FE 00 FC\nH 06\n"
              "H 05 13 1E 00 00 00\nR 03 13 00 1E\n");
}

TEST_F(StandardProtocol, RefusesACommandThatItsLengthByteCannotHold) {
    TCommandRec command = beep();
    command.Command.resize(256);
    driver.OpenPort();
    EXPECT_THROW(driver.Send(command), EDriverError);
    EXPECT_EQ(device.transcript(), "");
}

TEST(SerialLine, CarriesEveryByteUnchanged) {
    const TestFolder folder;
    emulator::Register device;
    const std::string terminal = device.openTerminal();
    changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
        root.make("SOFTWARE\\Veltaria\\Talvex\\SerialPorts").values["COM7"] = terminal;
    });
    device.answer("13", "13 00 03 0D 11 13 7F FF 0A");
    TConnectionParams params;
    params.ComNumber = 7;
    params.Timeout = 100;
    TLocalDriver driver(params);
    TCommandRec command = beep();
    command.Command = {0x13, 0x03, 0x0D, 0x11, 0x13, 0x7F, 0xFF, 0x0A};
    driver.OpenPort();
    driver.Send(command);
    EXPECT_EQ(command.Answer, (Bytes{0x13, 0x00, 0x03, 0x0D, 0x11, 0x13, 0x7F, 0xFF, 0x0A}));
    EXPECT_NE(device.transcript().find("H 02 08 13 03 0D 11 13 7F FF 0A"), std::string::npos);

    TLocalDriver second(params);
    try {
        second.OpenPort();
        ADD_FAILURE() << "a port in use was opened";
    } catch (const EDriverError& error) {
        EXPECT_EQ(error.ErrorCode(), -3);
    }
}

}  // namespace
