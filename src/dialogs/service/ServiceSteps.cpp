#include "dialogs/service/ServiceSteps.h"

#include <algorithm>

#include "dialogs/connection/Answers.h"

namespace talvex {

namespace {

// Calls back whatever happened.
class Finally {
  public:
    explicit Finally(std::function<void()> job) : job_(std::move(job)) {}
    ~Finally() {
        try {
            job_();
        } catch (const std::exception&) {
            // The host is gone.
        }
    }
    Finally(const Finally&) = delete;
    Finally& operator=(const Finally&) = delete;

  private:
    std::function<void()> job_;
};

}  // namespace

void WithLockedPort(Driver& driver, const std::function<void()>& job) {
    driver.Check({Call("ServerConnect"), Call("LockPort")});
    const Finally unlock([&] { driver.Call("UnlockPort"); });
    driver.Check({Call("Connect2")});
    const Finally disconnect([&] { driver.Call("Disconnect"); });
    job();
}

SpeedChange SetRegisterSpeed(Driver& driver, int speed) {
    constexpr int leastTimeout = 1000;           // ms, that a register takes for its port
    constexpr int portParam = 32, ownPort = 19;  // the status tells which port it is
    const auto ours = driver.Run({Get("BaudRate"), Get("Timeout")});
    const int before = ours.value<int>(0);
    SpeedChange change;
    {
        // What the register keeps for its port must not become the connection's own.
        const Finally restore([&] {
            driver.Run({Set("BaudRate", before), Set("Timeout", ours.value<int>(1))});
        });
        const auto port = driver.Do({Set("ModelParamNumber", portParam),
                                     Call("ReadModelParamValue"), Get("ModelParamValue")});
        if (port.value<int>(0) == ownPort) {
            driver.Do({Call("GetECRStatus")});
        } else {
            driver.Set("PortNumber", 0);
        }
        const auto theirs = driver.Do({Call("GetExchangeParam"), Get("Timeout")});
        change.code = driver
                          .Run({Set("BaudRate", speed),
                                Set("Timeout", std::max(leastTimeout, theirs.value<int>(0))),
                                Call("SetExchangeParam")})
                          .code;
        change.text = driver.Get<std::string>("ResultCodeDescription");
    }
    change.isSet = !IsRefused(change.code) && AnswersAt(driver, "BaudRate", speed);
    if (!change.isSet && !AnswersAt(driver, "BaudRate", before) && change.code == 0)
        driver.Set("BaudRate", speed);
    driver.Call("Disconnect");
    return change;
}

}  // namespace talvex
