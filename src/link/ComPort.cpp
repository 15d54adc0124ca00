#include "link/ComPort.h"

#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <system_error>

#include "foundation/DriverError.h"
#include "foundation/Log.h"
#include "foundation/Texts.h"
#include "platform/SerialLine.h"

namespace talvex {

namespace {

const TLogger logger("TComPort");

// Mostly the account is not in the group that serial devices belong to.
std::string whyUnavailable(const std::system_error& error) {
    return error.code() == std::errc::permission_denied
               ? GetRes("Нет прав на порт: добавьте пользователя в группу dialout")
               : reasonOf(error);
}

}  // namespace

int IntToBaudRate(int index) {
    constexpr int rates[] = {2400, 4800, 9600, 19200, 38400, 57600, 115200, 230400, 460800, 921600};
    return index >= 0 && index < static_cast<int>(std::size(rates)) ? rates[index] : 4800;
}

// A piece of work on the line. Whether it may be tried again over a new one, only the protocol
// knows: the register may have heard something.
template <class Work>
auto TComPort::onLine(Work work) {
    const std::lock_guard guard(mutex_);
    try {
        return work();
    } catch (const std::system_error& error) {
        logger.Error("{}", error.what());
        stream_.close();
        RaiseError(result::NoConnection, GetRes(text::NoConnection));
    }
}

bool TComPort::GetOpened() {
    const std::lock_guard guard(mutex_);
    return stream_.isOpen() && !stream_.endedByPeer();
}

void TComPort::Open() {
    if (GetOpened()) return;
    Close();
    logger.Debug("Open COM{}", params_.ComNumber);
    openDevice();
    onLine([&] {
        SerialSettings settings;
        settings.baudRate = IntToBaudRate(params_.BaudRate);
        applySettings(stream_.descriptor(), settings);
    });
    watcher_ = std::jthread([this](std::stop_token stop) { watch(stop); });
}

void TComPort::openDevice() {
    for (int attempts = params_.ReconnectPort ? 3 : 1;;) try {
            stream_ = ByteStream(openSerial(serialDevice(params_.ComNumber)));
            return;
        } catch (const std::system_error& error) {
            logger.Error("{}", error.what());
            if (error.code().value() == EBUSY) RaiseError(result::PortBusy, GetRes(text::PortBusy));
            if (--attempts == 0)
                RaiseError(result::PortUnavailable,
                           GetRes(text::PortUnavailable) + ". " + whyUnavailable(error));
        }
}

void TComPort::Close() {
    watcher_ = {};
    if (!stream_.isOpen()) return;
    logger.Debug("Close");
    stream_.close();
}

// The system keeps the name of a USB device for whoever has it open: plugged in again, or started
// anew, the register would get another name, and this port would never find it.
void TComPort::watch(std::stop_token stop) {
    constexpr auto pause = std::chrono::milliseconds(100);
    std::mutex mutex;
    std::condition_variable_any stopped;
    std::unique_lock waiting(mutex);
    while (!stopped.wait_for(waiting, stop, pause, [&] { return stop.stop_requested(); })) {
        const std::unique_lock guard(mutex_, std::try_to_lock);
        if (!guard) continue;  // whoever uses the line will notice
        if (!stream_.isOpen()) return;
        if (!stream_.endedByPeer()) continue;
        logger.Debug("The device was unplugged");
        return stream_.close();
    }
}

// What is on its way out stays: it may be the acknowledgement of the last answer.
void TComPort::Purge() {
    onLine([&] { stream_.discardInput(); });
}

void TComPort::Write(ByteView data) {
    if (data.empty()) return;
    onLine([&] { stream_.write(data, ByteStream::Time(params_.Timeout)); });
}

Bytes TComPort::Read(std::size_t count) {
    const bool linkTimeout = !params_.AdjustRITimeout && params_.Timeout > 0;
    return read(count, timeout_, linkTimeout ? ByteStream::Time(params_.Timeout) : timeout_);
}

Bytes TComPort::ReadEx(std::size_t count, std::int32_t timeout) {
    return read(count, ByteStream::Time(timeout), ByteStream::Time(timeout));
}

Bytes TComPort::read(std::size_t count, ByteStream::Time total, ByteStream::Time silence) {
    Bytes data(count);
    if (onLine([&] { return stream_.readAll(data, total, silence); }) < count)
        RaiseError(result::NoConnection, GetRes(text::NoConnection));
    return data;
}

std::optional<std::uint8_t> TComPort::ReadChar() {
    return onLine([&] { return stream_.read(timeout_); });
}

}  // namespace talvex
