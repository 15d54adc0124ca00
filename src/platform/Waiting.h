// Waiting for a descriptor, for the streams of this folder.
#pragma once

#include <poll.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstddef>
#include <system_error>

namespace talvex {

// How far one try came: some bytes moved, or the events to wait for before the next try.
struct Moved {
    std::size_t count = 0;
    short waitFor = 0;
};

// True when the descriptor is ready for `events`, or has an error that the next call will tell.
inline bool waitUntil(std::chrono::steady_clock::time_point deadline, int descriptor,
                      short events) {
    using namespace std::chrono;
    for (;;) {
        const auto left = ceil<milliseconds>(deadline - steady_clock::now()).count();
        pollfd item = {descriptor, events, 0};
        const int ready = poll(&item, 1, static_cast<int>(std::clamp<long>(left, 0, 1'000'000)));
        if (ready > 0) return true;
        if (ready == 0 && steady_clock::now() >= deadline) return false;
        if (ready < 0 && errno != EINTR) throw std::system_error(errno, std::generic_category());
    }
}

}  // namespace talvex
