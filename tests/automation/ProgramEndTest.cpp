// Programs that end, or go on as two, without having let go of what they hold.

#include <sys/wait.h>

#include <thread>

#include "automation/Host.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

// Destroyed when the library's own objects are gone.
struct LastWords {
    ~LastWords() {
        if (!driver) return;
        LONG code = 0;
        for (int i = 0; i < 2; ++i) {
            driver->RenderDeclarativeDocument(&code);
            EXPECT_THROW(create<IDispatch>("Addin.Unknown", IID_IDispatch), std::runtime_error);
        }
    }
    Ptr<ITalvex49> driver;
} global;

class ProgramEnd : public Host {
  protected:
    ProgramEnd() {
        testing::GTEST_FLAG(death_test_style) = "threadsafe";
        connectTo(device.listen());
        driver->Set_ComLogFile(String((folder.path() / "log.txt").string()).get());
        driver->Set_LogOn(VARIANT_TRUE);
        driver->Set_DisconnectOnIdle(VARIANT_TRUE);
        driver->Set_DisconnectOnIdleTimeout(60);
        EXPECT_EQ(call(&ITalvex::Beep), 0) << resultText();
    }
};

TEST_F(ProgramEnd, ReleasesAGlobalObjectLast) {
    const auto leave = [this] {
        global.driver = std::move(driver);
        std::exit(0);
    };
    EXPECT_EXIT(leave(), testing::ExitedWithCode(0), "");
}

TEST_F(ProgramEnd, OfAForkedChildWaitsForNoThreadOfItsParent) {
    const auto leave = [this] {
        global.driver = driver;
        driver = {};
        const pid_t child = fork();
        if (child == 0) std::exit(0);
        int status = 0;
        bool hasEnded = false;
        for (int i = 0; i < 500 && !hasEnded; ++i) {
            std::this_thread::sleep_for(10ms);
            hasEnded = waitpid(child, &status, WNOHANG) == child;
        }
        if (!hasEnded) kill(child, SIGKILL);
        LONG code = -1;
        global.driver->Beep(&code);
        std::exit(hasEnded && WIFEXITED(status) && code == 0 ? 0 : 1);
    };
    EXPECT_EXIT(leave(), testing::ExitedWithCode(0), "");
}

TEST_F(ProgramEnd, LastReleaseLetsOtherCallsFinish) {
    device.misbehave("13", emulator::Fault::Late, 300);
    LONG codes[] = {-1, -1};
    std::vector<std::jthread> callers;
    for (LONG& code : codes)
        callers.emplace_back([&, object = driver.get()] { object->Beep(&code); });
    std::this_thread::sleep_for(100ms);  // one is waiting for the other
    driver = {};
    callers.clear();
    EXPECT_THAT(codes, testing::Each(0));
    EXPECT_EQ(callLibrary("DllCanUnloadNow"), S_OK);
}

}  // namespace
