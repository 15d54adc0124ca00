// A serial line or a TCP connection, with or without TLS, as a stream of bytes with time-outs. What
// has arrived is taken from the kernel a whole buffer at a time. One thread at a time; failures are
// std::system_error, and a connection that the other side ended is one. After a failure the stream
// is closed and opened anew: it may stand in the middle of something.
#pragma once

#include <array>
#include <chrono>
#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <stop_token>
#include <string>

#include "platform/Bytes.h"
#include "platform/Descriptor.h"

namespace talvex {

class TlsSession;
struct Moved;

class ByteStream {
  public:
    using Time = std::chrono::milliseconds;

    ByteStream();
    explicit ByteStream(Descriptor descriptor);
    ByteStream(ByteStream&&) noexcept;
    ~ByteStream();
    ByteStream& operator=(ByteStream&&) noexcept;

    // From now on everything goes through TLS. The other side's certificate is not checked.
    void startTls(Time timeout);

    bool isOpen() const { return static_cast<bool>(descriptor_); }
    int descriptor() const { return descriptor_.get(); }  // for what only serial lines can do
    void close();

    // Nothing when no byte arrives in time.
    std::optional<std::uint8_t> read(Time timeout);
    // As many bytes as are there, waiting for the first. Tells how many.
    std::size_t readSome(std::span<std::uint8_t> target, Time timeout);
    // Fills the target. Fewer bytes when they take longer than `total`, or when the line is silent
    // for longer than `silence` after the first.
    std::size_t readAll(std::span<std::uint8_t> target, Time total, Time silence);
    std::size_t readAll(std::span<std::uint8_t> target, Time total) {
        return readAll(target, total, total);
    }

    // All of it. The time-out is for each wait in which nothing moves.
    void write(ByteView data, Time timeout);
    // As many bytes as there is room for, waiting for some. Tells how many.
    std::size_t writeSome(ByteView data, Time timeout);

    // None of these waits.
    std::size_t available();     // how many bytes can be read at once, as far as the buffer reaches
    std::size_t discardInput();  // how many bytes were thrown away
    bool endedByPeer();          // also when something that came before it is still unread

  private:
    using Clock = std::chrono::steady_clock;

    void requireOpen() const;
    bool fill(Time timeout);
    Moved receive(std::span<std::uint8_t> target, bool mayWait);
    Moved transmit(ByteView data);
    bool movesOn(short events, Time timeout);

    Descriptor descriptor_;
    bool isSocket_ = false;
    std::unique_ptr<TlsSession> tls_;
    std::array<std::uint8_t, 4096> buffer_;
    std::size_t next_ = 0;
    std::size_t end_ = 0;
    std::int64_t silentAt_ = 0;  // the tick in which the line had no input; unset by a write
};

enum class AddressFamily { Any, IPv4, IPv6 };

Descriptor connectTcp(const std::string& host, int port, AddressFamily family,
                      ByteStream::Time timeout);
// A stop ends the wait at once, also that for the address of a name. It is a std::system_error.
Descriptor connectTcp(const std::string& host, int port, AddressFamily family,
                      ByteStream::Time timeout, std::stop_token stop);

}  // namespace talvex
