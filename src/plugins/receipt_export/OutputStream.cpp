/*
 * Sends packets to the receiver from a background thread fed by a bounded queue. Write and Open
 * change the shared state under the mutex and wake the thread, which connects when needed, sends
 * from the front and pauses after a failure before it tries again. The mutex is released during
 * network calls, so callers are not held up by them. Close ends the thread and hands back what is
 * left.
 */
#include "plugins/receipt_export/OutputStream.h"

#include <exception>

#include "foundation/Log.h"

namespace talvex {

namespace {

using namespace std::chrono_literals;

const TLogger logger("TOutputStream");
constexpr auto connectionTimeout = 5s, pauseAfterFailure = 1s;

}  // namespace

// The thread starts inside the constructor. It is the last member declared, so everything it uses
// exists by then.
TOutputStream::TOutputStream(ReceiverAddress address, Packets waiting)
    : address_(std::move(address)),
      waiting_(std::move(waiting)),
      thread_([this](std::stop_token stop) { run(std::move(stop)); }) {}

void TOutputStream::Open() {
    const std::lock_guard guard(mutex_);
    opens_ = true;
    changed_.notify_all();
}

void TOutputStream::Write(Bytes data) {
    const std::lock_guard guard(mutex_);
    // Counting the dropped packet tells sendWaiting that the front is no longer the one it is
    // sending.
    if (waiting_.size() == MostWaiting) waiting_.pop_front(), ++taken_;
    waiting_.push_back(std::move(data));
    changed_.notify_all();
}

TOutputStream::Packets TOutputStream::Close() {
    thread_.request_stop();
    thread_.join();
    // No lock is needed: the thread has been joined.
    return std::move(waiting_);
}

void TOutputStream::Flush(std::chrono::milliseconds most) {
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, most, [this] { return waiting_.empty() || isAway_; });
}

void TOutputStream::run(std::stop_token stop) {
    std::unique_lock lock(mutex_);
    // On a stop request the wait still returns true if packets are waiting, hence the second
    // check.
    while (changed_.wait(lock, stop, [this] { return opens_ || !waiting_.empty(); }) &&
           !stop.stop_requested()) {
        opens_ = false;
        lock.unlock();
        const bool done = work(stop);
        lock.lock();
        isAway_ = !done;
        // Nobody expects datagrams to arrive late.
        if (isAway_ && address_.transport == Transport::Udp) waiting_.clear();
        changed_.notify_all();
        // The condition is always false, so new packets do not shorten the pause; a stop request
        // does.
        if (isAway_) changed_.wait_for(lock, stop, pauseAfterFailure, [] { return false; });
    }
}

bool TOutputStream::work(std::stop_token stop) try {
    if (!socket_ || socket_->endedByPeer()) connect(stop);
    sendWaiting(stop);
    return true;
} catch (const std::exception& error) {
    socket_.reset();
    // isAway_ still holds the outcome of the previous round, so an outage is logged once and not
    // every second.
    if (!isAway_ && !stop.stop_requested())
        logger.Error("Receipt export: the receiver is lost. {}", error.what());
    return false;
}

void TOutputStream::connect(std::stop_token stop) {
    socket_.reset();
    socket_.emplace(address_.transport, address_.host, address_.port, connectionTimeout, stop);
    if (isAway_) logger.Info("Receipt export: the receiver is back");
}

void TOutputStream::sendWaiting(std::stop_token stop) {
    std::unique_lock lock(mutex_);
    while (!waiting_.empty() && !stop.stop_requested()) {
        // A copy, because Write may drop the front while the mutex is free. If sending throws, the
        // packet is still in the queue and goes first next time.
        const Bytes packet = waiting_.front();
        const std::uint64_t number = taken_;
        lock.unlock();
        socket_->send(packet, stop);
        lock.lock();
        // While it was sent, newer packets may have pushed it out.
        if (taken_ == number) waiting_.pop_front(), ++taken_;
    }
}

}  // namespace talvex
