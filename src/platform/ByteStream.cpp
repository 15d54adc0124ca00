#include "platform/ByteStream.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <termios.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <system_error>

#include "platform/SerialLine.h"
#include "platform/Tls.h"
#include "platform/Waiting.h"

namespace talvex {

namespace {

// A socket waits this long within a read, which saves asking first whether something is there.
constexpr ByteStream::Time waitInRead{20};

// Of the system's timer, some milliseconds long: quicker to read than the time.
std::int64_t currentTick() {
    timespec time;
    clock_gettime(CLOCK_MONOTONIC_COARSE, &time);
    return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}

[[noreturn]] void fail(int error) { throw std::system_error(error, std::generic_category()); }

Moved outcome(ssize_t count, short waitFor) {
    if (count > 0) return {static_cast<std::size_t>(count), 0};
    if (count == 0) fail(ECONNRESET);
    if (errno != EAGAIN && errno != EWOULDBLOCK && errno != EINTR) fail(errno);
    return {0, waitFor};
}

}  // namespace

ByteStream::ByteStream() = default;
ByteStream::ByteStream(ByteStream&&) noexcept = default;
ByteStream::~ByteStream() = default;
ByteStream& ByteStream::operator=(ByteStream&&) noexcept = default;

ByteStream::ByteStream(Descriptor descriptor) : descriptor_(std::move(descriptor)) {
    const timeval wait = {0, std::chrono::microseconds(waitInRead).count()};
    isSocket_ = setsockopt(descriptor_.get(), SOL_SOCKET, SO_RCVTIMEO, &wait, sizeof wait) == 0;
    if (isSocket_) fcntl(descriptor_.get(), F_SETFL, 0);  // reads may wait
}

void ByteStream::startTls(Time timeout) {
    requireOpen();
    const auto deadline = Clock::now() + timeout;
    tls_ = std::make_unique<TlsSession>(descriptor_.get());
    while (const short events = tls_->connect().waitFor)
        if (!waitUntil(deadline, descriptor_.get(), events)) fail(ETIMEDOUT);
}

void ByteStream::close() {
    tls_.reset();
    if (isSocket_) shutdown(descriptor_.get(), SHUT_RDWR);  // a forked process may have it still
    descriptor_.reset();
    next_ = end_ = 0;
}

void ByteStream::requireOpen() const {
    if (!isOpen()) fail(ENOTCONN);
}

Moved ByteStream::receive(std::span<std::uint8_t> target, bool mayWait) {
    if (tls_) return tls_->read(target);
    const ssize_t count = isSocket_ ? recv(descriptor_.get(), target.data(), target.size(),
                                           mayWait ? 0 : MSG_DONTWAIT)
                                    : ::read(descriptor_.get(), target.data(), target.size());
    return outcome(count, POLLIN);
}

Moved ByteStream::transmit(ByteView data) {
    if (tls_) return tls_->write(data);
    // A connection that has ended must not raise a signal in the host's process.
    const ssize_t count =
        isSocket_ ? send(descriptor_.get(), data.data(), data.size(), MSG_NOSIGNAL | MSG_DONTWAIT)
                  : ::write(descriptor_.get(), data.data(), data.size());
    return outcome(count, POLLOUT);
}

std::size_t ByteStream::writeSome(ByteView data, Time timeout) {
    requireOpen();
    silentAt_ = 0;
    Moved moved = transmit(data);
    if (moved.waitFor && waitUntil(Clock::now() + timeout, descriptor_.get(), moved.waitFor))
        moved = transmit(data);
    return moved.count;
}

// Adds what arrives to the buffer. False when nothing does in time, or when the buffer is full.
bool ByteStream::fill(Time timeout) {
    requireOpen();
    if (next_ == end_) next_ = end_ = 0;
    const std::span room = std::span(buffer_).subspan(end_);
    if (room.empty()) return false;

    // An answer is hardly ever there already, so waiting comes first.
    const bool waits = timeout > Time::zero();
    const auto deadline = waits ? Clock::now() + timeout : Clock::time_point();
    bool waitsInRead = isSocket_ && !tls_ && timeout >= waitInRead;
    short events = waits && !waitsInRead && !(tls_ && tls_->hasPending()) ? POLLIN : 0;
    for (;;) {
        if (events && !waitUntil(deadline, descriptor_.get(), events)) return false;
        const Moved moved = receive(room, std::exchange(waitsInRead, false));
        end_ += moved.count;
        // A socket that had less than there was room for has nothing left.
        if (isSocket_ && !tls_ && moved.count < room.size()) silentAt_ = currentTick();
        if (moved.count) return true;
        if (!waits) return false;
        events = moved.waitFor;
    }
}

std::size_t ByteStream::readSome(std::span<std::uint8_t> target, Time timeout) {
    if (target.empty() || (next_ == end_ && !fill(timeout))) return 0;
    const std::size_t count = std::min(target.size(), end_ - next_);
    std::copy_n(buffer_.begin() + next_, count, target.begin());
    next_ += count;
    return count;
}

std::optional<std::uint8_t> ByteStream::read(Time timeout) {
    std::uint8_t byte = 0;
    return readSome({&byte, 1}, timeout) ? std::optional(byte) : std::nullopt;
}

std::size_t ByteStream::readAll(std::span<std::uint8_t> target, Time total, Time silence) {
    const auto deadline = Clock::now() + total;
    std::size_t done = 0;
    for (Time wait = total; const std::size_t count = readSome(target.subspan(done), wait);) {
        done += count;
        wait = std::min(std::chrono::ceil<Time>(deadline - Clock::now()), silence);
    }
    return done;
}

// A serial line takes more only when its buffer is nearly empty. On a slow one that lasts, so what
// has gone out meanwhile counts as well.
bool ByteStream::movesOn(short events, Time timeout) {
    const auto unsent = [&] { return isSocket_ ? 0 : unsentBytes(descriptor_.get()); };
    for (int before = unsent();;) {
        if (waitUntil(Clock::now() + timeout, descriptor_.get(), events)) return true;
        const int left = unsent();
        if (left >= before) return false;
        before = left;
    }
}

void ByteStream::write(ByteView data, Time timeout) {
    requireOpen();
    silentAt_ = 0;
    while (!data.empty()) {
        const Moved moved = transmit(data);
        data = data.subspan(moved.count);
        if (!moved.waitFor || movesOn(moved.waitFor, timeout)) continue;
        // Closing a serial line would wait half a minute for what is stuck there.
        if (!isSocket_) tcflush(descriptor_.get(), TCOFLUSH);
        fail(ETIMEDOUT);
    }
}

std::size_t ByteStream::available() {
    fill(Time::zero());
    return end_ - next_;
}

std::size_t ByteStream::discardInput() {
    requireOpen();
    // Before a command the connection has just been looked at or read empty.
    if (next_ == end_ && silentAt_ == currentTick()) return 0;
    std::size_t count = 0;
    // Bounded, since a line may never fall silent.
    for (int reads = 0; reads < 256; ++reads) {
        count += end_ - next_;
        next_ = end_;
        if (!fill(Time::zero())) break;
    }
    return count;
}

bool ByteStream::endedByPeer() try {
    while (fill(Time::zero())) {
    }
    silentAt_ = currentTick();
    return false;
} catch (const std::system_error&) {
    return true;
}

}  // namespace talvex
