// The one lock class for whatever host threads and background threads share: its owner may take it
// again, and waiting threads get it in the order in which they came, so that a background thread
// does not starve beside a busy host.
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <stop_token>
#include <thread>

namespace talvex {

class FairLock {
  public:
    using Clock = std::chrono::steady_clock;

    void lock();
    void unlock();

    // False when the deadline passes or a stop is requested first.
    bool lockUntil(Clock::time_point deadline, std::stop_token stop = {});

    bool heldByThisThread() const;
    std::size_t waiting() const;  // threads in the queue

  private:
    struct Waiter {
        std::condition_variable_any granted;
        bool isOwner = false;
    };

    template <class Wait>
    bool acquire(Wait wait);

    mutable std::mutex mutex_;
    std::thread::id owner_;
    int depth_ = 0;
    std::deque<Waiter*> queue_;
};

}  // namespace talvex
