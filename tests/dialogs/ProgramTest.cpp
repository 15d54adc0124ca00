// The real program of the windows, as a host meets it.

#include <signal.h>

#include <fstream>

#include "automation/WindowProgram.h"
#include "dialogs/WindowHost.h"

using namespace talvex;

namespace {

// The process that this one has started.
int child() {
    // A process is found by its parent: stat begins with the number, the name in brackets, the
    // state and the parent's number. A line "812 (x) S 640" makes 812 a child of 640. Entries of
    // /proc that are no processes fail to parse and are passed over. The first match wins, so the
    // test should have one child at a time.
    for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
        std::ifstream file(entry.path() / "stat");
        std::string name, state;
        int process = 0, parent = 0;
        if (file >> process >> name >> state >> parent && parent == getpid()) return process;
    }
    return 0;
}

// A file that does not exist yet reads as an empty text, so a caller may poll for a log before the
// driver has begun it.
std::string readFile(const std::filesystem::path& name) {
    std::ifstream file(name);
    return {std::istreambuf_iterator<char>(file), {}};
}

class Program : public Host {
  protected:
    // The variable must be set before the fixture is made, since a std::string cannot be built
    // from a null pointer.
    Program() : platform_(getenv("QT_QPA_PLATFORM")) {}
    // The environment belongs to the whole test process, so the old platform is put back for the
    // tests that follow.
    ~Program() override { setenv("QT_QPA_PLATFORM", platform_.c_str(), 1); }

  private:
    std::string platform_;
};

TEST_F(Program, WithoutAScreenLosesOnlyTheWindow) {
    connectTo(device.listen());
    setenv("QT_QPA_PLATFORM", "xcb", 1);
    setenv("DISPLAY", ":nowhere", 1);
    // The same -12 stands for a program that is not installed; the text tells the two cases apart.
    EXPECT_EQ(call(&ITalvex48::ShowAdditionalParams), -12);
    EXPECT_EQ(resultText(), "Окно не может быть показано: нет экрана или пакета libqt6widgets6");
    EXPECT_EQ(call(&ITalvex::Beep), 0);
}

TEST_F(Program, MayCrashWithoutTheTill) {
    connectTo(device.listen());
    const auto log = folder.path() / "log.txt";
    driver->Set_ComLogFile(String(log.string()).get());
    driver->Set_LogOn(VARIANT_TRUE);
    LONG result = 0;
    // The call lasts as long as the window, so it needs a thread of its own. That thread writes
    // result, which may be read here only after join.
    std::thread host([&] { driver->ShowAdditionalParams(&result); });
    // Its first calls stand in the log.
    while (readFile(log).find("ParamsPageIndex") == std::string::npos)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    // The log has shown that the program is already talking to the driver, so it dies in the
    // middle of its work and not while starting.
    EXPECT_EQ(kill(child(), SIGKILL), 0);
    host.join();
    driver->Set_LogOn(VARIANT_FALSE);
    EXPECT_EQ(result, -8);
    EXPECT_EQ(resultText(), "Окно драйвера закрылось из-за ошибки");
    EXPECT_EQ(call(&ITalvex::Beep), 0);
}

TEST_F(WindowHost, IsToldThatTheProgramIsNotInstalled) {
    WindowProgram program("/nowhere/talvex-dialogs");
    // driverWindows merely points to the local object, which must therefore outlive the call
    // below.
    driverWindows = &program;
    EXPECT_EQ(call(&ITalvex::ShowProperties), -12);
    EXPECT_EQ(resultText(), "Окно не может быть показано: программа окон драйвера не установлена");
}

}  // namespace
