// The serial port of this computer to which a register is attached. It is closed after a failure,
// and by itself when the device is unplugged.
#pragma once

#include <mutex>
#include <stop_token>
#include <thread>

#include "link/StreamPort.h"

namespace talvex {

// The rates by index, in the order in which registers are most likely to use them.
inline constexpr int SearchedRates[] = {6, 1, 3, 2, 4, 5, 7, 8, 9, 0};

int IntToBaudRate(int index);  // bits per second; 4800 for an index that the table does not have

class TComPort final : public StreamPort {
  public:
    explicit TComPort(TConnectionParams& params) : StreamPort(params) {}

    void Open() override;
    void Close() override;
    bool GetOpened() override;  // false when the device was unplugged, even if it is back
    void Purge() override;
    void Write(ByteView data) override;
    Bytes Read(std::size_t count) override;
    Bytes ReadEx(std::size_t count, std::int32_t timeout) override;
    std::optional<std::uint8_t> ReadChar() override;

  private:
    template <class Work>
    auto onLine(Work work);
    Bytes read(std::size_t count, ByteStream::Time total, ByteStream::Time silence);

    void openDevice();
    void watch(std::stop_token stop);

    std::mutex mutex_;  // guards the stream
    std::jthread watcher_;
};

}  // namespace talvex
