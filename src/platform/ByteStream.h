// A serial line or a TCP connection as a stream of bytes with time-outs. What has arrived is taken
// from the kernel a whole buffer at a time. One thread at a time; failures are std::system_error.
#pragma once

#include <array>
#include <chrono>
#include <cstddef>
#include <optional>
#include <string>

#include "platform/Bytes.h"
#include "platform/Descriptor.h"

namespace talvex {

class ByteStream {
  public:
    using Time = std::chrono::milliseconds;

    ByteStream() = default;
    explicit ByteStream(Descriptor descriptor) : descriptor_(std::move(descriptor)) {}

    bool isOpen() const { return static_cast<bool>(descriptor_); }
    void close();

    // Nothing when no byte arrives in time. A connection that the other side ended is a failure.
    std::optional<std::uint8_t> read(Time timeout);
    void write(ByteView data, Time timeout);

    std::size_t discardInput();  // how many bytes were thrown away
    bool endedByPeer();          // without waiting, and without losing anything that arrived

  private:
    bool fill(Time timeout);

    Descriptor descriptor_;
    std::array<std::uint8_t, 4096> buffer_{};
    std::size_t next_ = 0;
    std::size_t end_ = 0;
};

enum class AddressFamily { Any, IPv4, IPv6 };

Descriptor connectTcp(const std::string& host, int port, AddressFamily family,
                      ByteStream::Time timeout);

// Opens the device for this program alone, as raw bytes with 8 data bits, no parity, one stop bit.
Descriptor openSerial(const std::string& device, int baudRate);

// The device that stands behind the port name COMn: an entry "COMn" of the key SerialPorts in the
// settings store, else ttyS0… for COM1…, ttyUSB0… for COM33…, ttyACM0… for COM65….
std::string serialDevice(int comNumber);

}  // namespace talvex
