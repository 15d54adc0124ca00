// The search for registers on serial ports.

#include <sys/ioctl.h>
#include <termios.h>

#include <thread>

#include "DeviceEnd.h"
#include "automation/Host.h"
#include "link/DeviceSearch.h"

using namespace talvex;
using namespace std::chrono_literals;
using testing::HasSubstr;

namespace {

// A serial port with a register that listens at one speed: what comes at another is lost.
class SlowPort : public Terminal {
  public:
    // The register's side is made raw, so that the terminal neither echoes nor changes the bytes
    // on their way.
    SlowPort(const std::string& name, const std::string& registerDevice, speed_t speed)
        : Terminal(name), register_(open(registerDevice.c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC)) {
        termios raw = {};
        tcgetattr(register_.get(), &raw);
        cfmakeraw(&raw);
        tcsetattr(register_.get(), TCSANOW, &raw);
        held_ = Descriptor(open(path().c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC));
        // One thread serves both directions in turn. Each pass() waits at most a millisecond, so
        // neither side holds up the other or a request to stop.
        bridge_ = std::jthread([this, speed](std::stop_token stop) {
            while (!stop.stop_requested()) {
                pass(descriptor_.get(), register_.get(), speed);
                pass(register_.get(), descriptor_.get(), speed);
            }
        });
    }

  private:
    void pass(int from, int to, speed_t speed) {
        pollfd item = {from, POLLIN, 0};
        if (poll(&item, 1, 1) <= 0) return;
        char bytes[256];
        const ssize_t count = read(from, bytes, sizeof bytes);
        termios line = {};
        // The speed is asked after the bytes were read: at a wrong speed they are taken off the
        // line and dropped, and do not turn up later at the right one.
        tcgetattr(descriptor_.get(), &line);
        if (count <= 0 || cfgetospeed(&line) != speed) return;
        EXPECT_EQ(write(to, bytes, count), count);
    }

    Descriptor register_;
    Descriptor held_;  // so that the port stays when the driver closes it
    // Declared last and so destroyed first: the thread is stopped and joined while the descriptors
    // it uses are still open.
    std::jthread bridge_;
};

class DeviceSearchThreads : public Host {
  protected:
    // The machine's own ports would otherwise be listed too and spoil the count of ports.
    DeviceSearchThreads() { hideSystemPorts(); }

    TSearchState find(TDeviceSearch& search, int port) {
        for (const auto& candidate : search.Ports)
            if (candidate->PortNumber == port) return candidate->State();
        ADD_FAILURE() << "COM" << port << " is not listed";
        return {};
    }
    void waitFor(const TDeviceSearch& search) {
        // A search that hangs fails the test after a minute and does not block the whole run.
        const auto deadline = std::chrono::steady_clock::now() + 60s;
        while (!search.Completed() && std::chrono::steady_clock::now() < deadline)
            std::this_thread::sleep_for(10ms);
        EXPECT_TRUE(search.Completed());
    }
};

TEST_F(DeviceSearchThreads, FindsTheOneRegisterAtItsSpeed) {
    const SlowPort slow("COM3", device.openTerminal(), B4800);
    const Terminal silent("COM4");
    const Terminal busy("COM5");
    const Descriptor stranger(open(busy.path().c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC));
    // Exclusive mode makes further opens fail with EBUSY for processes without administrator
    // rights, as when another program holds the port.
    ASSERT_EQ(ioctl(stranger.get(), TIOCEXCL), 0);

    TDeviceSearch search(false, true);
    search.Start();
    waitFor(search);

    const TSearchState found = find(search, 3);
    EXPECT_TRUE(found.DeviceFound);
    EXPECT_EQ(found.Text, "Эмулятор");
    EXPECT_EQ(found.BaudRateText, "4800");
    EXPECT_FALSE(find(search, 4).DeviceFound);
    EXPECT_EQ(find(search, 4).Text, "не найдено");
    EXPECT_THAT(find(search, 5).Text, HasSubstr("занят другим приложением"));
    EXPECT_EQ(search.Ports.size(), 3u);
}

TEST_F(DeviceSearchThreads, CanBeStoppedAndStartedAnew) {
    const Terminal silent("COM4");
    TDeviceSearch search(false, false);
    search.Start();
    // Stopped at once and started again: the end of the first search must not count as the end of
    // the second.
    search.Stop();
    search.Start();
    EXPECT_FALSE(search.Completed()) << "what the first search has left";
    search.Stop();
    waitFor(search);
    // The stop may come before a speed is tried or during the first one, so both texts are right.
    EXPECT_THAT(find(search, 4).BaudRateText, testing::AnyOf("", "115200")) << "no speed after it";
    EXPECT_EQ(find(search, 4).Text, "не найдено");
}

}  // namespace
