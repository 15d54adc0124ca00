#include "link/ComPort.h"

#include <cerrno>
#include <system_error>

#include "foundation/DriverError.h"
#include "foundation/Log.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

const TLogger logger("TComPort");

// Runs a piece of work on the line; whatever goes wrong there means that the register is out of
// reach, and the port is opened anew for the next command.
template <class Work>
auto onLine(ByteStream& stream, Work work) {
    try {
        return work();
    } catch (const std::system_error& error) {
        logger.Error("{}", error.what());
        stream.close();
        RaiseError(result::NoConnection, GetRes(text::NoConnection));
    }
}

}  // namespace

int IntToBaudRate(int index) {
    constexpr int rates[] = {2400, 4800, 9600, 19200, 38400, 57600, 115200, 230400, 460800, 921600};
    return index >= 0 && index < static_cast<int>(std::size(rates)) ? rates[index] : 4800;
}

void TComPort::Open() {
    if (GetOpened()) return;
    logger.Debug("Open COM{}", params_.ComNumber);
    try {
        stream_ = ByteStream(
            openSerial(serialDevice(params_.ComNumber), IntToBaudRate(params_.BaudRate)));
    } catch (const std::system_error& error) {
        logger.Error("{}", error.what());
        const bool busy = error.code().value() == EBUSY;
        RaiseError(busy ? result::PortBusy : result::PortUnavailable,
                   GetRes(busy ? text::PortBusy : text::PortUnavailable));
    }
}

void TComPort::Close() {
    logger.Debug("Close");
    stream_.close();
}

void TComPort::Purge() {
    onLine(stream_, [&] { return stream_.discardInput(); });
}

void TComPort::Write(ByteView data) {
    onLine(stream_,
           [&] { stream_.write(data, ByteStream::Time(params_.Timeout) * (data.size() + 1)); });
}

Bytes TComPort::Read(std::size_t count) {
    return ReadEx(count, static_cast<std::int32_t>(timeout_.count()));
}

Bytes TComPort::ReadEx(std::size_t count, std::int32_t timeout) {
    auto data = onLine(stream_, [&] { return readWithin(count, ByteStream::Time(timeout)); });
    if (!data) RaiseError(result::NoConnection, GetRes(text::NoConnection));
    return *std::move(data);
}

std::optional<std::uint8_t> TComPort::ReadChar() {
    return onLine(stream_, [&] { return stream_.read(timeout_); });
}

}  // namespace talvex
