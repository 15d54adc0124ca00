/*
 * Runs FairLock with real threads: the order of service, repeated locking by the owner and a wait
 * broken off through a stop token. Where a thread must be queued before the test goes on,
 * waiting() is polled rather than a sleep trusted.
 */
#include <gmock/gmock.h>

#include <atomic>
#include <mutex>
#include <vector>

#include "platform/FairLock.h"

using namespace talvex;
using namespace std::chrono_literals;

namespace {

auto in(std::chrono::milliseconds time) { return FairLock::Clock::now() + time; }

TEST(FairLockThreads, ServesThreadsInTheOrderInWhichTheyCame) {
    FairLock lock;
    std::vector<std::size_t> order;
    lock.lock();
    std::vector<std::jthread> threads;
    // The next thread is started only once this one counts as waiting, which fixes the order 0 to
    // 4.
    for (std::size_t i = 0; i < 5; ++i) {
        threads.emplace_back([&, i] {
            const std::lock_guard guard(lock);
            order.push_back(i);
        });
        while (lock.waiting() <= i) std::this_thread::yield();
    }
    lock.unlock();
    // Destroying a jthread joins it, so order is complete before it is compared.
    threads.clear();
    EXPECT_THAT(order, testing::ElementsAre(0, 1, 2, 3, 4));
}

TEST(FairLockThreads, OwnerMayTakeItAgain) {
    FairLock lock;
    lock.lock();
    EXPECT_TRUE(lock.lockUntil(in(0ms)));
    lock.unlock();
    // Two locks need two unlocks: after the first the owner still holds it.
    EXPECT_TRUE(lock.heldByThisThread());
    std::jthread([&] { EXPECT_FALSE(lock.lockUntil(in(10ms))); }).join();
    lock.unlock();
    std::jthread([&] {
        EXPECT_TRUE(lock.lockUntil(in(0ms)));
        lock.unlock();
    }).join();
}

TEST(FairLockThreads, WaitEndsWhenAStopIsRequested) {
    FairLock lock;
    const std::lock_guard guard(lock);
    std::atomic<bool> taken = true;
    std::jthread waiter([&](std::stop_token stop) { taken = lock.lockUntil(in(1h), stop); });
    while (lock.waiting() == 0) std::this_thread::yield();
    waiter.request_stop();
    waiter.join();
    EXPECT_FALSE(taken);
}

}  // namespace
