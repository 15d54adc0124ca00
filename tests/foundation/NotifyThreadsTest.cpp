#include <gtest/gtest.h>

#include <future>

#include "foundation/NotifyThread.h"

using namespace talvex;

namespace {

TEST(NotifyThreads, TellOfTheEndOfAJobHoweverItEnds) {
    struct Case {
        const char* name;
        std::function<void(std::stop_token)> job;
    };
    const Case cases[] = {
        {"returns", [](std::stop_token) {}},
        {"fails", [](std::stop_token) { throw std::runtime_error("broken"); }},
        {"throws something else", [](std::stop_token) { throw 5; }},
        {"is stopped",
         [](std::stop_token stop) {
             while (!stop.stop_requested()) std::this_thread::yield();
         }},
    };
    for (const auto& [name, job] : cases) {
        std::promise<std::thread::id> ended;
        TNotifyThread thread =
            AsyncAwait(job, [&] { ended.set_value(std::this_thread::get_id()); });
        const auto worker = thread.get_id();
        thread.request_stop();
        EXPECT_EQ(ended.get_future().get(), worker) << name;
    }
}

}  // namespace
