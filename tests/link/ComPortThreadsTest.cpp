// The register's serial port while nobody uses it.

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "DeviceEnd.h"
#include "TestFolder.h"
#include "link/ComPort.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

bool isHeld(const std::string& device) {
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
        const std::string path = std::filesystem::read_symlink(entry, error).string();
        if (path == device || path == device + " (deleted)") return true;
    }
    return false;
}

// Or the system would give the device another name when it is plugged in again.
TEST(ComPortThreads, LetsGoOfAnUnpluggedDeviceByItself) {
    const TestFolder folder;
    Terminal terminal("COM7");
    TConnectionParams params;
    params.ComNumber = 7;
    TComPort port(params);
    port.Open();
    std::this_thread::sleep_for(250ms);
    EXPECT_TRUE(port.GetOpened());
    EXPECT_TRUE(isHeld(terminal.path()));
    terminal.unplug();
    for (int i = 0; i < 1000 && isHeld(terminal.path()); ++i) std::this_thread::sleep_for(5ms);
    EXPECT_FALSE(isHeld(terminal.path()));

    const Terminal again("COM7");
    port.Open();
    EXPECT_TRUE(port.GetOpened());
}

}  // namespace
