// The way to wait for a register: a pause between two tries, and an end.
//
//     const Patience patience(most, pause);
//     while (isBusy(ask()) && patience.again()) {
//     }
#pragma once

#include <algorithm>
#include <chrono>
#include <thread>

namespace talvex {

class Patience {
  public:
    using Clock = std::chrono::steady_clock;
    using Time = std::chrono::milliseconds;

    Patience(Clock::time_point deadline, Time pause) : deadline_(deadline), pause_(pause) {}
    Patience(Time most, Time pause) : Patience(Clock::now() + most, pause) {}

    // Pauses before the next try; false when the time is over.
    bool again() const {
        const auto now = Clock::now();
        if (now >= deadline_) return false;
        std::this_thread::sleep_until(std::min(now + pause_, deadline_));
        return true;
    }

  private:
    Clock::time_point deadline_;
    Time pause_;
};

}  // namespace talvex
