#include "platform/ByteStream.h"

#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <system_error>

namespace talvex {

namespace {

using Clock = std::chrono::steady_clock;

[[noreturn]] void fail(int error) { throw std::system_error(error, std::generic_category()); }

// True when the descriptor is ready for `events`, or has an error that the next call will tell.
bool waitFor(int descriptor, short events, Clock::time_point deadline) {
    for (;;) {
        const auto left = std::chrono::ceil<ByteStream::Time>(deadline - Clock::now()).count();
        pollfd item = {descriptor, events, 0};
        const int ready = poll(&item, 1, static_cast<int>(std::clamp<long>(left, 0, 1'000'000)));
        if (ready > 0) return true;
        if (ready == 0 && Clock::now() >= deadline) return false;
        if (ready < 0 && errno != EINTR) fail(errno);
    }
}

}  // namespace

void ByteStream::close() {
    descriptor_.reset();
    next_ = end_ = 0;
}

// False when nothing arrives in time.
bool ByteStream::fill(Time timeout) {
    // Waiting comes first, since an answer is hardly ever there already: one system call less.
    const bool waits = timeout > Time::zero();
    const auto deadline = waits ? Clock::now() + timeout : Clock::time_point();
    for (;;) {
        if (waits && !waitFor(descriptor_.get(), POLLIN, deadline)) return false;
        const ssize_t count = ::read(descriptor_.get(), buffer_.data(), buffer_.size());
        if (count > 0) {
            next_ = 0;
            end_ = static_cast<std::size_t>(count);
            return true;
        }
        if (count == 0) fail(ECONNRESET);
        if (errno == EINTR) continue;
        if (errno != EAGAIN && errno != EWOULDBLOCK) fail(errno);
        if (!waits) return false;
    }
}

std::optional<std::uint8_t> ByteStream::read(Time timeout) {
    if (!isOpen()) fail(ENOTCONN);
    if (next_ == end_ && !fill(timeout)) return std::nullopt;
    return buffer_[next_++];
}

void ByteStream::write(ByteView data, Time timeout) {
    if (!isOpen()) fail(ENOTCONN);
    const auto deadline = Clock::now() + timeout;
    while (!data.empty()) {
        const ssize_t count = ::write(descriptor_.get(), data.data(), data.size());
        if (count >= 0) {
            data = data.subspan(count);
        } else if (errno == EAGAIN || errno == EWOULDBLOCK) {
            if (!waitFor(descriptor_.get(), POLLOUT, deadline)) fail(ETIMEDOUT);
        } else if (errno != EINTR) {
            fail(errno);
        }
    }
}

std::size_t ByteStream::discardInput() {
    std::size_t count = 0;
    // Bounded, since a line may never fall silent.
    for (int reads = 0; reads < 256 && isOpen(); ++reads) {
        count += end_ - next_;
        next_ = end_ = 0;
        if (!fill(Time::zero())) break;
    }
    return count;
}

bool ByteStream::endedByPeer() {
    if (!isOpen()) return true;
    if (next_ != end_) return false;
    try {
        fill(Time::zero());
        return false;
    } catch (const std::system_error&) {
        return true;
    }
}

}  // namespace talvex
