#include "link/SerialPort.h"

#include <fmt/format.h>

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "foundation/CodePage.h"

namespace talvex {

namespace {

constexpr const char* ErrorString[] = {
    "BAD_SERIAL_PORT", "BAD_BAUD_RATE",     "BAD_PORT_NUMBER", "BAD_STOP_BITS",    "BAD_PARITY",
    "BAD_BYTESIZE",    "PORT_ALREADY_OPEN", "PORT_NOT_OPEN",   "OPEN_ERROR",       "WRITE_ERROR",
    "READ_ERROR",      "CLOSE_ERROR",       "PURGECOMM",       "FLUSHFILEBUFFERS", "GETCOMMSTATE",
    "SETCOMMSTATE",    "SETUPCOMM",         "SETCOMMTIMEOUTS", "CLEARCOMMERROR",
};
static_assert(std::size(ErrorString) == ECommError::CLEARCOMMERROR + 1);

Bytes ascii(Bytes bytes) {
    std::ranges::replace_if(
        bytes, [](std::uint8_t byte) { return byte > 0x7F; }, '?');
    return bytes;
}

}  // namespace

ECommError::ECommError(ErrorType type, const std::string& portName, int systemError)
    : std::runtime_error(fmt::format("Serial port \"{}\" failed with code {}, {}: {}", portName,
                                     static_cast<int>(type), ErrorString[type],
                                     std::generic_category().message(systemError))),
      Error(type),
      Errno(systemError) {}

TSerialPort::TSerialPort(std::uint32_t readTimeout, std::uint32_t writeTimeout)
    : readTimeout_(readTimeout), writeTimeout_(writeTimeout) {
    settings_.baudRate = 115200;
}

template <class Work>
auto TSerialPort::onLine(ECommError::ErrorType failure, Work work) {
    if (!GetConnected()) throw ECommError(ECommError::PORT_NOT_OPEN, portName_, ENOTCONN);
    try {
        return work();
    } catch (const std::system_error& error) {
        throw ECommError(failure, portName_, error.code().value());
    }
}

void TSerialPort::Open() {
    if (GetConnected()) return;
    try {
        stream_ = ByteStream(openSerial(serialDevice(portName_)));
    } catch (const std::system_error& error) {
        throw ECommError(ECommError::OPEN_ERROR, portName_, error.code().value());
    }
    try {
        onLine(ECommError::SETCOMMSTATE, [&] { applySettings(stream_.descriptor(), settings_); });
    } catch (...) {
        Close();
        throw;
    }
}

void TSerialPort::SetPortName(const std::string& name) {
    if (GetConnected()) throw ECommError(ECommError::PORT_ALREADY_OPEN, portName_, EISCONN);
    portName_ = name;
}

template <class Value>
void TSerialPort::change(Value SerialSettings::*setting, Value value,
                         ECommError::ErrorType refusal) {
    SerialSettings changed = settings_;
    changed.*setting = value;
    if (GetConnected()) onLine(refusal, [&] { applySettings(stream_.descriptor(), changed); });
    settings_ = changed;
}

void TSerialPort::SetBaudRate(int bitsPerSecond) {
    change(&SerialSettings::baudRate, bitsPerSecond, ECommError::BAD_BAUD_RATE);
}

void TSerialPort::SetParity(Parity parity) {
    change(&SerialSettings::parity, parity, ECommError::BAD_PARITY);
}

void TSerialPort::SetByteSize(int dataBits) {
    change(&SerialSettings::dataBits, dataBits, ECommError::BAD_BYTESIZE);
}

void TSerialPort::SetStopBits(StopBits bits) {
    change(&SerialSettings::stopBits, bits, ECommError::BAD_STOP_BITS);
}

void TSerialPort::WriteBuffer(ByteView data) {
    onLine(ECommError::WRITE_ERROR, [&] { stream_.write(data, writeTimeout_); });
}

void TSerialPort::WriteString(const std::string& text) {
    WriteBuffer(ascii(encode(text, AnsiPage)));
}

Bytes TSerialPort::ReadBytes(std::size_t count) {
    Bytes data(count);
    const std::size_t arrived =
        onLine(ECommError::READ_ERROR, [&] { return stream_.readAll(data, readTimeout_); });
    if (arrived < count) throw ECommError(ECommError::READ_ERROR, portName_, ETIMEDOUT);
    return data;
}

std::string TSerialPort::ReadString(std::size_t count) {
    return decode(ascii(ReadBytes(count)), AnsiPage);
}

void TSerialPort::Purge() {
    onLine(ECommError::PURGECOMM, [&] { stream_.discardInput(); });
}

void TSerialPort::Flush() {
    onLine(ECommError::FLUSHFILEBUFFERS, [&] { waitUntilSent(stream_.descriptor()); });
}

std::size_t TSerialPort::BytesAvailable() {
    return onLine(ECommError::CLEARCOMMERROR, [&] { return stream_.available(); });
}

}  // namespace talvex
