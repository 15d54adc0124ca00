/*
 * Drives the connection commands of a printer against emulated registers and checks the result
 * codes together with the bytes that arrive. The fixture's device is the register the printer
 * leads to at first; some tests let a second one listen on a port of its own, to see which of the
 * two a command reaches. sent() hands over what has been sent since its last call, so a bare call
 * throws earlier traffic away before a check. executed() keeps counting through the whole test
 * instead.
 */
#include "Accounts.h"
#include "DeviceEnd.h"
#include "commands/PrinterFixture.h"
#include "commands/connection/Connection.h"
#include "commands/service/Service.h"

using namespace talvex;
using testing::Contains;

namespace {

class Connection : public PrinterFixture {};

TEST_F(Connection, ActiveDeviceDecidesWhereCommandsGo) {
    printer.LoadParams();
    emulator::Register second;
    auto& values = printer.Devices();
    values.FLDName = "Вторая касса";
    values.FLDConnectionType = 6;
    values.FLDUseIPAddress = true;
    values.FLDIPAddress = "127.0.0.1";
    values.FLDTCPPort = second.listen();
    values.FLDTimeout = 100;
    EXPECT_EQ(connection::AddLD(printer), 0) << printer.ResultCodeDescription;
    // AddLD leaves the number of the new device in FLDNumber. It is kept here because the field is
    // overwritten below.
    const int number = values.FLDNumber;
    EXPECT_EQ(connection::SetActiveLD(printer), 0);
    EXPECT_EQ(service::Beep(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(second.executed("13"), 1);

    // A refused number must not disturb the choice made before: the active device is still the one
    // that was added.
    values.FLDNumber = 200;
    EXPECT_EQ(connection::SetActiveLD(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства LDNumber.");
    EXPECT_EQ(values.FActiveLDNumber, number);
}

TEST_F(Connection, LeadsWhereTheSettingsHaveComeToLead) {
    emulator::Register second;
    // Taken before SetTCPPort changes it, as the device set up below has to lead back to the first
    // register.
    const int port = printer.ConnectionParams().TCPPort;
    ASSERT_EQ(printer.Connect(), 0) << printer.ResultCodeDescription;
    sent();
    // A new timeout alone does not open the link again, whereas a new port does, although
    // Disconnect is not called in either case.
    printer.SetTimeout(200);
    EXPECT_EQ(printer.Connect(), 0);
    EXPECT_THAT(sent(), testing::IsEmpty()) << "it is still the same register";
    printer.SetTCPPort(second.listen());
    EXPECT_EQ(printer.Connect(), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(service::Beep(printer), 0);
    EXPECT_EQ(second.executed("13"), 1);

    // The last program has left a device active that leads to the first register.
    auto& values = printer.Devices();
    values.Load(SettingsRoot::User);
    values.FLDConnectionType = 6;
    values.FLDUseIPAddress = true;
    values.FLDIPAddress = "127.0.0.1";
    values.FLDTCPPort = port;
    values.FLDTimeout = 100;
    ASSERT_EQ(connection::SetParamLD(printer), 0) << printer.ResultCodeDescription;
    // The first round has to move the link from the second register to the first. In the second
    // round the same device is chosen again, and the beep must go out alone, without the commands
    // of a new connection.
    for (int beeps = 1; beeps <= 2; ++beeps) {
        EXPECT_EQ(connection::SetActiveLD(printer), 0);
        sent();
        EXPECT_EQ(service::Beep(printer), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(device.executed("13"), beeps);
    }
    EXPECT_THAT(sent(), testing::SizeIs(1)) << "the second time it was connected already";
}

TEST_F(Connection, ExchangeParametersAreEncodedInOneByteEach) {
    device.answer("14", "14 00");
    printer.ConnectionParams().Timeout = 1000;
    printer.ConnectionParams().BaudRate = 6;
    EXPECT_EQ(connection::SetExchangeParam(printer), 0);
    // After the command come the password 30 (1E), the port 0, the baud rate 6 and the timeout.
    // The timeout byte is 9C, or 156, which stands for 1050 ms: 1000 has no code of its own and
    // goes to a larger value.
    EXPECT_THAT(sent(), Contains("14 1E 00 00 00 00 06 9C"));
    EXPECT_EQ(printer.ShownTimeout(), 1050) << "what the register makes of it";

    printer.SetTimeout(999);
    EXPECT_EQ(connection::SetExchangeParam(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства Timeout.");
    // Back to a value that was accepted above, so that the baud rate is the one thing left to
    // refuse.
    printer.SetTimeout(1000);
    printer.ConnectionParams().BaudRate = 12;
    EXPECT_EQ(connection::SetExchangeParam(printer), -9);
    EXPECT_EQ(printer.ResultCodeDescription, "Неверное значение свойства BaudRate.");
}

TEST_F(Connection, LinkSurvivesWhatTheRegisterTellsOfItsPorts) {
    device.answer("14", "14 00");
    device.answer("15", "15 00 71 00");
    printer.PortNumber = 128;
    EXPECT_EQ(connection::GetExchangeParam(printer), 0);
    printer.Disconnect();
    EXPECT_EQ(printer.Connect(), 0) << printer.ResultCodeDescription;

    // The register reports a timeout of 0. That is shown to the host, but the link keeps its own
    // 100 ms.
    device.answer("15", "15 00 06 00");
    EXPECT_EQ(connection::GetExchangeParam(printer), 0);
    EXPECT_EQ(printer.ShownTimeout(), 0);
    EXPECT_EQ(printer.ShownBaudRate(), 6);
    EXPECT_EQ(printer.ConnectionParams().Timeout, 100) << "or the next command would fail at once";
    // The link already has 100, so a setter that returned early on an equal value would go on
    // showing 0.
    printer.SetTimeout(100);
    EXPECT_EQ(printer.ShownTimeout(), 100);

    // These differ from the bytes read before, so 01 07 in the command 14 proves that
    // ChangeProtocol asks the register afresh and writes back what it got.
    device.answer("15", "15 00 01 07");
    EXPECT_EQ(connection::ChangeProtocol(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), Contains("14 1E 00 00 00 00 01 07"));
    EXPECT_EQ(printer.ConnectionParams().Timeout, 100);
}

TEST_F(Connection, TimeoutsOfCommandsCanBeChangedAndKept) {
    EXPECT_EQ(printer.Catalogue().GetCount(), 204);
    // Indexes start at 0, so 203 is the last of 204 commands and 204 is refused below.
    printer.CommandIndex = 203;
    ASSERT_EQ(connection::GetCommandParams(printer), 0);
    EXPECT_EQ(printer.FCommandCode, 0xFF75);
    printer.FCommandTimeout = 4321;
    connection::SetCommandParams(printer);
    printer.Catalogue().TimeoutsUsing = 1;
    connection::SaveCommandParams(printer);

    TFiscalPrinter other;
    other.CommandIndex = 203;
    connection::GetCommandParams(other);
    EXPECT_EQ(other.FCommandTimeout, 4321);
    EXPECT_EQ(other.Catalogue().TimeoutsUsing, 1);
    other.CommandIndex = 204;
    EXPECT_EQ(connection::GetCommandParams(other), -9);

    // Taking on another user's identity needs root, so the rest is left out for ordinary users.
    if (!isRoot()) return;
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0755));
    expectDone(startAs(5010, 5010, [] {
        TFiscalPrinter till;
        till.CommandIndex = 203;
        connection::GetCommandParams(till);
        EXPECT_EQ(till.FCommandTimeout, 4321) << "a cashier can only read what was saved";
    }));
}

TEST_F(Connection, SearchFindsTheRegisterOnItsSerialPort) {
    hideSystemPorts();
    const std::string line = folder.path() / "register";
    nameDevice("COM5", line);
    device.plugIn(line);
    printer.ConnectionType = 6;
    EXPECT_EQ(connection::FindDevice(printer), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(printer.ConnectionType, 0);
    EXPECT_EQ(printer.ConnectionParams().ComNumber, 5);
    EXPECT_EQ(service::Beep(printer), 0) << printer.ResultCodeDescription;

    device.pullOut(line);
    printer.ConnectionType = 6;
    // Different from the 5 found above, so that a number left over from the first search would be
    // noticed.
    printer.ConnectionParams().ComNumber = 9;
    EXPECT_NE(connection::FindDevice(printer), 0);
    EXPECT_EQ(printer.ConnectionType, 6);
    EXPECT_EQ(printer.ConnectionParams().ComNumber, 9);
}

TEST_F(Connection, SearchWithoutPortsFindsNoRegister) {
    hideSystemPorts();
    printer.ConnectionType = 0;
    // A search that finds nothing has to leave the port and the timeout as they were.
    const int port = printer.PortNumber;
    EXPECT_EQ(connection::FindDevice(printer), -1);
    EXPECT_EQ(printer.ResultCodeDescription, "Нет связи");
    EXPECT_EQ(printer.PortNumber, port);
    EXPECT_EQ(printer.ConnectionParams().Timeout, 100);
}

}  // namespace
