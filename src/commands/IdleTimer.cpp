#include "commands/IdleTimer.h"

namespace talvex {

void IdleTimer::Start(std::chrono::milliseconds time) {
    time_ = time;
    Restart();
    const std::lock_guard guard(mutex_);
    if (armed_) return;
    armed_ = true;
    if (thread_.joinable()) {
        wake_.notify_one();
    } else {
        thread_ = std::jthread([this](std::stop_token stop) { run(stop); });
    }
}

void IdleTimer::Stop() {
    thread_.request_stop();
    if (thread_.joinable()) thread_.join();
}

void IdleTimer::run(std::stop_token stop) {
    std::unique_lock guard(mutex_);
    while (!stop.stop_requested()) {
        if (!armed_) {
            wake_.wait(guard, stop, [this] { return armed_; });
        } else if (!IsExpired()) {
            wake_.wait_until(guard, stop, due(), [] { return false; });
        } else {
            armed_ = false;
            guard.unlock();
            const bool done = expired_(stop);
            guard.lock();
            armed_ = armed_ || !done;
        }
    }
}

}  // namespace talvex
