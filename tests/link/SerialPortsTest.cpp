// The serial ports over pseudo-terminals: the register's, the one for simple devices, and the list
// of them.

#include <gmock/gmock.h>
#include <sys/ioctl.h>

#include <chrono>

#include "DeviceEnd.h"
#include "TestFolder.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "link/ComPort.h"
#include "link/DevicePorts.h"
#include "link/Drivers.h"
#include "link/SerialPort.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

// Opens serial ports by names such as COM7, which Terminal and nameDevice tie to pseudo-terminals
// or other paths, and checks data, errors and lists. The first fixture tries the register's port,
// whose failures errorCodeOf turns into numbers, with 0 for none. The last one does the same for
// the port for simple devices, which throws an error type of its own. Between them the lists of
// port names are compared with the devices tied to them. The Terminal is the far end of the line
// and has to exist before the port is opened.
template <class Call>
int errorCodeOf(Call call) {
    try {
        call();
        return 0;
    } catch (const EDriverError& error) {
        return error.ErrorCode();
    }
}

class ComPort : public testing::Test {
  protected:
    // The port was built before this body ran and still opens COM7, so it reads the number from
    // params when it opens.
    ComPort() {
        params.ComNumber = 7;
        params.Timeout = 50;
        port.SetCmdTimeout(300);
    }

    const TestFolder folder;
    TConnectionParams params;
    TComPort port{params};
};

TEST_F(ComPort, TellsABusyPortFromAMissingOne) {
    // No device bears the name yet, which gives -2; a device that somebody else holds gives -3.
    EXPECT_EQ(errorCodeOf([&] { port.Open(); }), -2);
    nameDevice("COM7", "/dev/null");  // opens, as the names of ports do that the board lacks
    EXPECT_THAT([&] { port.Open(); },
                testing::ThrowsMessage<EDriverError>(GetRes(text::PortUnavailable) +
                                                     ". /dev/null: Нет такого устройства"));
    Terminal terminal("COM7");
    // Settings of its own, so the two ports can get in each other's way only through the device.
    TConnectionParams sameParams = params;
    TComPort other(sameParams);
    other.Open();
    EXPECT_EQ(errorCodeOf([&] { port.Open(); }), -3);
    other.Close();
    port.Open();
    port.Close();

    const Descriptor stranger(open(terminal.path().c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC));
    // TIOCEXCL makes the kernel refuse further opens of this terminal, without a lock on the file.
    // The port had to be closed first, or the stranger could not have come in.
    ASSERT_EQ(ioctl(stranger.get(), TIOCEXCL), 0);
    EXPECT_EQ(errorCodeOf([&] { port.Open(); }), -3) << "a program that does not lock the file";
}

TEST_F(ComPort, FindsAnUnpluggedDeviceAgainWhenItIsOpenedAnew) {
    Terminal first("COM7");
    port.Open();
    first.unplug();
    // The new device takes over the name while the port still holds the old one. Bytes must not
    // slip over to it: writing fails until Open is called again, for which no Close is needed.
    const Terminal second("COM7");
    EXPECT_FALSE(port.GetOpened());
    EXPECT_EQ(errorCodeOf([&] { port.Write(Bytes{1}); }), -1) << "the new one has heard nothing";
    port.Open();
    EXPECT_TRUE(port.GetOpened());
}

TEST_F(ComPort, ReadsAllOrFailsInTime) {
    Terminal terminal("COM7");
    port.Open();
    EXPECT_EQ(port.ReadEx(0, 0), Bytes());
    terminal.send({1, 2, 3});
    EXPECT_EQ(port.Read(2), (Bytes{1, 2}));
    const auto start = std::chrono::steady_clock::now();
    // One byte of three is left and two are wanted. The failed read uses up that byte, so ReadChar
    // then finds nothing.
    EXPECT_EQ(errorCodeOf([&] { port.ReadEx(2, 100); }), -1);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 1s);
    EXPECT_EQ(port.ReadChar(), std::nullopt);
}

TEST(DevicePorts, ListsThePortsUnderTheNamesThatOpenThem) {
    const TestFolder folder;
    // COM10 is made first and would also come first by the alphabet; the list goes by number. COM8
    // leads to no device and is left out.
    const Terminal ten("COM10"), nine("COM9");
    nameDevice("COM8", "/dev/gone");
    EXPECT_THAT(TDevicePorts::GetSystemPortNames(), testing::HasSubstr("COM9\r\nCOM10\r\n"));
    EXPECT_THAT(TDevicePorts::GetSystemPortNames(), testing::Not(testing::HasSubstr("COM8\r\n")));
    TConnectionParams params;
    EXPECT_EQ(TLocalDriver(params).GetPortNames(), TDevicePorts::GetSystemPortNames());

    const auto names = TDevicePorts::GetPorts();
    // Unlike the list above, this one has an entry for each number from 1 to 256, with or without
    // a device.
    ASSERT_EQ(names.size(), 256u);
    EXPECT_EQ(names.back().Name, "COM 256");
    EXPECT_EQ(names.back().Number, 256);
}

class SerialPortOfADevice : public testing::Test {
  protected:
    SerialPortOfADevice() { port.SetPortName("\\\\.\\COM5"); }

    // Gives -1 when nothing was thrown, otherwise the code from the ECommError.
    template <class Call>
    int failureOf(Call call) {
        try {
            call();
            return -1;
        } catch (const ECommError& error) {
            return error.Error;
        }
    }

    const TestFolder folder;
    // Stands before the port, so it is made earlier and goes away only after the port has been
    // destroyed.
    Terminal terminal{"COM5"};
    TSerialPort port{100, 100};
};

TEST_F(SerialPortOfADevice, CarriesBytesAndText) {
    port.Open();
    port.WriteString("Ok, кот");
    port.PutByte(0xFF);
    // Each Cyrillic letter becomes one question mark, although it takes two bytes in UTF-8.
    // PutByte sends 0xFF as it is, while ReadString below turns it into a question mark.
    EXPECT_EQ(terminal.receive(8), (Bytes{'O', 'k', ',', ' ', '?', '?', '?', 0xFF}));
    terminal.send({'a', 'b', 0xFF, 1});
    EXPECT_EQ(port.ReadString(3), "ab?");
    EXPECT_EQ(port.ReadByte(), 1);
}

TEST_F(SerialPortOfADevice, NamesTheStepThatFailed) {
    const Bytes data = {1};
    EXPECT_EQ(failureOf([&] { port.WriteBuffer({}); }), ECommError::PORT_NOT_OPEN);
    port.Open();
    // An empty write succeeds on an open port; on the closed one above even that was an error.
    port.WriteBuffer({});
    terminal.send({1, 2, 3});
    EXPECT_EQ(failureOf([&] { port.ReadBytes(5); }), ECommError::READ_ERROR);
    EXPECT_EQ(failureOf([&] { port.SetBaudRate(7); }), ECommError::BAD_BAUD_RATE);
    // The refused speed has left the old setting in place.
    EXPECT_EQ(port.GetSettings().baudRate, 115200);
    EXPECT_EQ(failureOf([&] {
                  TSerialPort second(0, 0);
                  second.SetPortName("COM5"), second.Open();
              }),
              ECommError::OPEN_ERROR);
    try {
        port.SetPortName("COM6");
        ADD_FAILURE() << "an open port was renamed";
    } catch (const ECommError& error) {
        EXPECT_THAT(error.what(),
                    testing::StartsWith("Serial port \"\\\\.\\COM5\" failed with code "
                                        "6, PORT_ALREADY_OPEN: "));
    }
}

// Nobody reads at the other end, so the line takes only what its buffers hold.
TEST_F(SerialPortOfADevice, ReportsAWriteThatWasCutShort) {
    port.Open();
    EXPECT_EQ(failureOf([&] { port.WriteBuffer(Bytes(1'000'000)); }), ECommError::WRITE_ERROR);
}

}  // namespace
