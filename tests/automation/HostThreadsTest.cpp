#include <thread>

#include "automation/Host.h"

using namespace talvex;

namespace {

class HostThreads : public Host {};

TEST_F(HostThreads, MayShareAnObject) {
    connectTo(device.listen());
    constexpr int calls = 50;
    std::vector<std::jthread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back([&] {
            for (int i = 0; i < calls; ++i) {
                LONG result = -1;
                driver->Beep(&result);
                EXPECT_EQ(result, 0);
                driver->Get_ResultCode(&result);
            }
        });
    threads.clear();
    EXPECT_EQ(device.executed("13"), 4 * calls);
}

}  // namespace
