// Calls back when nothing has been done for a while, once; the next Start arms it again. Its thread
// exists from the first Start on.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

namespace talvex {

class IdleTimer {
  public:
    using Clock = std::chrono::steady_clock;

    // `expired` runs on the timer's thread. It takes the lock of whatever it ends, looks at
    // IsExpired again, since work may have begun meanwhile, and tells whether it has done its part.
    explicit IdleTimer(std::function<bool(std::stop_token)> expired)
        : expired_(std::move(expired)) {}

    void Start(std::chrono::milliseconds time);
    void Restart() { last_.store(Clock::now(), std::memory_order_relaxed); }
    bool IsExpired() const { return Clock::now() >= due(); }
    void Stop();  // waits for the callback

  private:
    Clock::time_point due() const { return last_.load() + time_.load(); }
    void run(std::stop_token stop);

    std::function<bool(std::stop_token)> expired_;
    std::atomic<Clock::time_point> last_{};
    std::atomic<std::chrono::milliseconds> time_{};
    std::mutex mutex_;
    std::condition_variable_any wake_;
    bool armed_ = false;
    std::jthread thread_;
};

}  // namespace talvex
