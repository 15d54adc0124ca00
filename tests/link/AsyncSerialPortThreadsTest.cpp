// The serial port for firmware, which tells by itself what arrives.

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <system_error>
#include <thread>

#include "DeviceEnd.h"
#include "TestFolder.h"
#include "link/AsyncSerialPort.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

TEST(AsyncSerialPortThreads, TellsWhatArrivesWhileItIsRead) {
    const TestFolder folder;
    Terminal terminal("COM3");
    TAsyncSerialPort port;
    port.SetPortName("COM3");
    port.SetReadTimeout(3000);
    port.Write(Bytes{5});
    EXPECT_EQ(terminal.receive(1), Bytes{5});
    terminal.send({1, 2, 3});
    Bytes read = port.Read(10);
    while (read.size() < 3) read.push_back(port.Read(1).at(0));
    EXPECT_EQ(read, (Bytes{1, 2, 3}));

    std::atomic<int> sum = 0;
    port.SetOnRxChar([&](TAsyncSerialPort& sender, int count) {
        for (const std::uint8_t byte : sender.Read(count)) sum += byte;
    });
    for (int i = 0; i < 50; ++i) terminal.send({1, 1});
    for (int i = 0; i < 1000 && sum < 100; ++i) std::this_thread::sleep_for(5ms);
    EXPECT_EQ(sum, 100);

    port.SetOnRxChar(nullptr);
    terminal.send({9});
    EXPECT_EQ(port.Read(10), Bytes{9});
    port.SetReadTimeout(20);
    EXPECT_THROW(port.Read(1), std::system_error);
    port.Close();
    EXPECT_EQ(port.InQueCount(), -1);
}

TEST(AsyncSerialPort, SaysWhyAPortCannotBeOpened) {
    const TestFolder folder;
    TAsyncSerialPort port;
    port.SetPortName("COM250");
    try {
        port.Open();
        ADD_FAILURE() << "a missing port was opened";
    } catch (const std::exception& error) {
        EXPECT_STREQ(error.what(), "Ошибка открытия порта COM250. No such file or directory");
    }
}

}  // namespace
