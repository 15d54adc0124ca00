/*
 * Grants the lock in order of arrival. A thread that cannot have it at once queues a Waiter from
 * its own stack and sleeps until unlock makes it the owner; mutex_ guards all the fields.
 */
#include "platform/FairLock.h"

namespace talvex {

template <class Wait>
bool FairLock::acquire(Wait wait) {
    const auto self = std::this_thread::get_id();
    std::unique_lock guard(mutex_);
    if (depth_ == 0 || owner_ == self) {
        owner_ = self;
        ++depth_;
        return true;
    }
    Waiter waiter;
    queue_.push_back(&waiter);
    wait(waiter, guard);
    // The entry must leave the queue before this stack frame ends, or unlock would write to a
    // Waiter that is gone.
    if (!waiter.isOwner) {
        std::erase(queue_, &waiter);
        return false;
    }
    // unlock has set depth_ to 1 already but cannot know the thread, so the new owner enters
    // itself.
    owner_ = self;
    return true;
}

void FairLock::lock() {
    acquire([](Waiter& waiter, std::unique_lock<std::mutex>& guard) {
        waiter.granted.wait(guard, [&] { return waiter.isOwner; });
    });
}

bool FairLock::lockUntil(Clock::time_point deadline, std::stop_token stop) {
    return acquire([&](Waiter& waiter, std::unique_lock<std::mutex>& guard) {
        waiter.granted.wait_until(guard, stop, deadline, [&] { return waiter.isOwner; });
    });
}

void FairLock::unlock() {
    std::lock_guard guard(mutex_);
    if (--depth_ > 0) return;
    owner_ = {};
    if (queue_.empty()) return;
    // Handed over rather than freed, so that no later thread can slip in between.
    Waiter* next = queue_.front();
    queue_.pop_front();
    depth_ = 1;
    next->isOwner = true;
    // Told under mutex_, since the Waiter may vanish as soon as its thread can go on.
    next->granted.notify_one();
}

std::size_t FairLock::waiting() const {
    std::lock_guard guard(mutex_);
    return queue_.size();
}

bool FairLock::heldByThisThread() const {
    std::lock_guard guard(mutex_);
    return depth_ > 0 && owner_ == std::this_thread::get_id();
}

}  // namespace talvex
