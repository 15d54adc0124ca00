// A serial port for devices with a simple protocol: every call waits until it is done, and a
// failure names the step that failed. One thread at a time.
#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>

#include "platform/ByteStream.h"
#include "platform/SerialLine.h"

namespace talvex {

class ECommError : public std::runtime_error {
  public:
    enum ErrorType : std::uint8_t {
        BAD_SERIAL_PORT,
        BAD_BAUD_RATE,
        BAD_PORT_NUMBER,
        BAD_STOP_BITS,
        BAD_PARITY,
        BAD_BYTESIZE,
        PORT_ALREADY_OPEN,
        PORT_NOT_OPEN,
        OPEN_ERROR,
        WRITE_ERROR,
        READ_ERROR,
        CLOSE_ERROR,
        PURGECOMM,
        FLUSHFILEBUFFERS,
        GETCOMMSTATE,
        SETCOMMSTATE,
        SETUPCOMM,
        SETCOMMTIMEOUTS,
        CLEARCOMMERROR,
    };

    ECommError(ErrorType type, const std::string& portName, int systemError);

    const ErrorType Error;
    const int Errno;  // the system's reason
};

class TSerialPort {
  public:
    // ms: for a whole read, and for a write in which nothing moves.
    TSerialPort(std::uint32_t readTimeout, std::uint32_t writeTimeout);

    void Open();  // harmless when open
    void Close() { stream_.close(); }
    bool GetConnected() const { return stream_.isOpen(); }

    const std::string& GetPortName() const { return portName_; }
    void SetPortName(const std::string& name);  // only while closed

    // They hold at once, or from the next opening on. What the line refuses is not kept.
    const SerialSettings& GetSettings() const { return settings_; }
    void SetBaudRate(int bitsPerSecond);
    void SetParity(Parity parity);
    void SetByteSize(int dataBits);
    void SetStopBits(StopBits bits);

    void WriteBuffer(ByteView data);
    void WriteString(const std::string& text);  // what is not ASCII becomes "?"
    void PutByte(std::uint8_t byte) { WriteBuffer({&byte, 1}); }

    Bytes ReadBytes(std::size_t count);         // all of them, or a failure
    std::string ReadString(std::size_t count);  // ASCII, likewise
    std::uint8_t ReadByte() { return ReadBytes(1)[0]; }

    void Purge();  // throws away what has arrived
    void Flush();  // waits until all is sent
    std::size_t BytesAvailable();

  private:
    template <class Value>
    void change(Value SerialSettings::*setting, Value value, ECommError::ErrorType refusal);
    template <class Work>
    auto onLine(ECommError::ErrorType failure, Work work);

    ByteStream::Time readTimeout_, writeTimeout_;
    std::string portName_ = "\\\\.\\COM1";
    SerialSettings settings_;
    ByteStream stream_;
};

}  // namespace talvex
