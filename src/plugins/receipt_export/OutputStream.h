// The way to the receiver of the receipt export. Packets wait here until a thread of the stream's
// own has sent them, so whoever writes never waits for the receiver. It may be away for hours: the
// newest packets are kept and arrive in their order once it is back.
//
// One thread uses a stream.
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "platform/SendingSocket.h"

namespace talvex {

struct ReceiverAddress {
    Transport transport;
    std::string host, port;
};

class TOutputStream {
  public:
    using Packets = std::deque<Bytes>;
    static constexpr std::size_t MostWaiting = 1000;

    explicit TOutputStream(ReceiverAddress address, Packets waiting = {});

    void Open();  // connects, also when there is nothing to send
    void Write(Bytes data);
    Packets Close();  // gives what is not sent yet

    // Waits until everything is sent, the receiver turns out to be away, or this time is over.
    void Flush(std::chrono::milliseconds most);

  private:
    void run(std::stop_token stop);
    bool work(std::stop_token stop);
    void connect(std::stop_token stop);
    void sendWaiting(std::stop_token stop);

    const ReceiverAddress address_;

    std::mutex mutex_;
    std::condition_variable_any changed_;
    Packets waiting_;
    std::uint64_t taken_ = 0;  // packets that have left the queue
    bool opens_ = false;
    bool isAway_ = false;

    std::optional<SendingSocket> socket_;  // of the thread alone
    std::jthread thread_;
};

}  // namespace talvex
