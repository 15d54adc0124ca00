// Sends firmware to a register's boot loader over a serial line: XMODEM with CRC-16, whose last
// block is as short as what is left. The register itself is first told to restart into its loader.
//
// One thread at a time. Failures are exceptions, and leave the port closed.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>

#include "foundation/Log.h"
#include "link/AsyncSerialPort.h"

namespace talvex {

class TXModem {
  public:
    using Time = std::chrono::milliseconds;

    int PortNumber = 1;
    int Baudrate = 115'200;
    Time Timeout{3000};                          // for a single byte
    Time HandshakeTimeout{25'000};               // for the register to listen
    Time LoaderTimeout{30'000};                  // for the loader to ask for the file, or a block
    std::function<bool()> OnCancel;              // asked between blocks; true ends the transfer
    std::function<void(int percent)> OnPercent;  // after each block

    // A loader that already waits for its file is told nothing. False when it has got all of it and
    // does not say whether it knows: it may have restarted already, or wait still.
    bool SendFile(ByteView data, bool isLoaderEntered = false);
    bool IsFileAwaited();  // what the port is open for, until LoaderTimeout

    // The register was told to restart: only a whole transfer, or its loader's own patience, brings
    // it back.
    bool IsLoaderEntered() const { return isLoaderEntered_; }

  private:
    struct BrokenOff;
    struct Opened;

    void enterLoader();
    void takeOldAnswer();
    void waitForLoader();
    bool transmit(ByteView data);
    void sendBlock(std::size_t index, ByteView data);
    bool sendEnd();
    std::optional<std::uint8_t> readByte();
    std::uint8_t readAcknowledgement();
    std::uint8_t readAnswer(bool mayBeAskedStill);
    void write(ByteView data);
    void checkCancelled() const;

    TLogger logger_{"TXModem"};
    TAsyncSerialPort port_;
    bool isLoaderEntered_ = false;
    bool logsBytes_ = false;  // only until the loader has taken over
};

}  // namespace talvex
