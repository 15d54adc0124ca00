// The road of one command through the driver object.

#include <gtest/gtest.h>

#include "commands/FiscalPrinter.h"
#include "emulator/Register.h"

using namespace talvex;

namespace {

// A printer joined over TCP to an emulated register on this machine, with short timeouts so that
// the test with a silent register ends soon.
class CommandRoad : public testing::Test {
  protected:
    CommandRoad() {
        printer.ConnectionType = 6;
        printer.ConnectionParams().UseIPAddress = true;
        printer.ConnectionParams().IPAddress = "127.0.0.1";
        printer.ConnectionParams().TCPPort = device.listen();
        printer.ConnectionParams().Timeout = 100;
        printer.UseCommandTimeout = true;
        printer.FCommandTimeout = 300;
        printer.Set_Password(30);
    }

    // Declared before the printer and so destroyed after it: the register is still there when the
    // printer goes.
    emulator::Register device;
    TFiscalPrinter printer;
};

TEST_F(CommandRoad, GivesTheRegistersAnswerAsResult) {
    EXPECT_EQ(printer.Beep(), 0);
    EXPECT_EQ(printer.ResultCodeDescription, "Ошибок нет");
    // The frame is 02, the length, the bytes counted by it and a checksum, the XOR of all after
    // the 02: 05 ^ 13 ^ 1E = 08.
    EXPECT_EQ(printer.ECRInput, "02 05 13 1E 00 00 00 08 ");
    EXPECT_EQ(printer.ECROutput, "02 | 03 | 13 | 00 | 1E | 0E");

    device.answer("13", "13 37");
    EXPECT_EQ(printer.Beep(), 0x37);
    EXPECT_EQ(printer.ResultCodeDescription, "Команда не поддерживается в данной реализации");

    // An answer without the byte for the error code is too short, which is the driver's own error
    // -7.
    device.answer("13", "13");
    EXPECT_EQ(printer.Beep(), -7);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверная длина ответа");
}

TEST_F(CommandRoad, ReportsALostLinkAndRecovers) {
    device.fallSilent(true);
    EXPECT_EQ(printer.Beep(), -1);
    EXPECT_EQ(printer.ResultCodeDescription, "Нет связи");
    device.fallSilent(false);
    EXPECT_EQ(printer.Beep(), 0);
    device.disconnectAll();
    EXPECT_EQ(printer.Beep(), 0) << "a connection that the register ended is opened again";
}

TEST_F(CommandRoad, SendsNothingWhenAValueDoesNotFit) {
    ::talvex::Command command(printer, 0x6B);
    // Neither value fits a byte. The first failure is kept, so the text names ErrorCode.
    command.Byte("ErrorCode", 256).Byte("Other", -1);
    ASSERT_TRUE(command.failure());
    EXPECT_EQ(command.failure()->ErrorCode(), -9);
    EXPECT_STREQ(command.failure()->what(), "Неверное значение свойства ErrorCode.");
}

}  // namespace
