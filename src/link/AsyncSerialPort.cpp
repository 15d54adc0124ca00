/*
 * Drives a serial port and reports received bytes to a handler from a thread of its own. Open
 * prepares the line and then starts the thread, which polls the input queue while a handler is
 * set; Close stops the thread before it closes the line. lineMutex_ guards the stream and
 * handlerMutex_ the handler. Settings are kept while the port is closed and applied at the next
 * opening.
 */
#include "link/AsyncSerialPort.h"

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

using namespace std::chrono_literals;

const TLogger logger("TAsyncSerialPort");
// Limits a write and caps the wait of a read, whatever read time-out is set.
constexpr ByteStream::Time longestSilence = 3s;

}  // namespace

TAsyncSerialPort::TAsyncSerialPort() { settings_.dtr = true; }

// Does the work under the lock, and nothing while the port is closed.
template <class Work>
void TAsyncSerialPort::whenOpen(Work work) {
    const std::lock_guard guard(lineMutex_);
    if (stream_.isOpen()) work();
}

void TAsyncSerialPort::Open() {
    if (Enabled()) return;
    // Assigning an empty thread stops and joins an earlier one, so that two never watch the same
    // line.
    thread_ = {};
    openLine();
    thread_ = std::jthread([this](const std::stop_token& stop) { watch(stop); });
}

void TAsyncSerialPort::openLine() {
    const std::lock_guard guard(lineMutex_);
    constexpr int attempts = 3;
    for (int attempt = 1; !stream_.isOpen(); ++attempt) try {
            stream_ = ByteStream(openSerial(serialDevice(portName_)));
        } catch (const std::system_error& error) {
            // Three attempts with two pauses of 100 ms; the third failure is reported with the
            // system's message.
            if (attempt == attempts)
                throw std::runtime_error(Format(GetRes("Ошибка открытия порта %s. %s"), portName_,
                                                error.code().message()));
            std::this_thread::sleep_for(100ms);
        }
    try {
        applySettings(stream_.descriptor(), settings_);
    } catch (...) {
        // A line left open without its settings would count as enabled, and the next Open would
        // return without applying them.
        stream_.close();
        throw;
    }
}

void TAsyncSerialPort::Close() {
    // The thread is joined before the line is locked, because it takes the same lock in
    // InQueCount. A thread cannot join itself, so the handler must not call this.
    thread_ = {};
    whenOpen([&] { stream_.close(); });
}

bool TAsyncSerialPort::Enabled() {
    const std::lock_guard guard(lineMutex_);
    return stream_.isOpen();
}

void TAsyncSerialPort::SetPortName(const std::string& name) {
    if (name == portName_) return;
    Close();
    portName_ = name;
}

void TAsyncSerialPort::SetSettings(const SerialSettings& settings) {
    // Applied before they are stored: if the open line refuses them, the old settings stay.
    whenOpen([&] { applySettings(stream_.descriptor(), settings); });
    settings_ = settings;
}

void TAsyncSerialPort::SetBaudRate(int bitsPerSecond) {
    SerialSettings settings = settings_;
    settings.baudRate = bitsPerSecond;
    SetSettings(settings);
}

void TAsyncSerialPort::SetOnRxChar(RxCharEvent handler) {
    // The handler runs under this lock, so when another thread returns from here, the previous
    // handler is no longer running and will not be called again.
    const std::lock_guard guard(handlerMutex_);
    onRxChar_ = std::move(handler);
    handlerSet_.notify_all();
}

// Looks at the line every few milliseconds while there is a handler. Such a port lives for one
// transfer, whose pace the register sets.
void TAsyncSerialPort::watch(const std::stop_token& stop) try {
    std::unique_lock guard(handlerMutex_);
    // When a stop is requested, wait returns the state of its condition, which is true while a
    // handler is set; hence the second test.
    while (handlerSet_.wait(guard, stop, [&] { return onRxChar_ != nullptr; }) &&
           !stop.stop_requested()) {
        const RxCharEvent handler = onRxChar_;  // it may replace itself
        if (const int count = InQueCount(); count > 0) handler(*this, count);
        // The condition is never true, so this waits the full 5 ms or until a stop, and releases
        // the lock for SetOnRxChar meanwhile.
        handlerSet_.wait_for(guard, stop, 5ms, [] { return false; });
    }
} catch (const std::exception& error) {
    // A failure ends the watch but not the program, as an exception that left the thread would.
    logger.Error("{}", error.what());
}

void TAsyncSerialPort::Write(ByteView data) {
    if (data.empty()) return;
    // Comes before the lock, which Open takes itself.
    Open();
    const std::lock_guard guard(lineMutex_);
    stream_.write(data, longestSilence);
}

Bytes TAsyncSerialPort::Read(int count) {
    if (count <= 0) return {};
    Bytes data(count);
    const std::lock_guard guard(lineMutex_);
    data.resize(stream_.readSome(data, std::min(readTimeout_, longestSilence)));
    // Silence is an error only when the read time-out is below 3 s. With 1 s it throws ETIMEDOUT;
    // with 5 s the call returns empty after at most 3 s, and the caller may read again.
    if (data.empty() && readTimeout_ < longestSilence)
        throw std::system_error(ETIMEDOUT, std::generic_category());
    return data;
}

int TAsyncSerialPort::InQueCount() {
    // -1 tells a closed port from an empty queue; watch calls the handler only above 0.
    int count = -1;
    whenOpen([&] { count = static_cast<int>(stream_.available()); });
    return count;
}

int TAsyncSerialPort::OutQueCount() {
    int count = -1;
    whenOpen([&] { count = unsentBytes(stream_.descriptor()); });
    return count;
}

void TAsyncSerialPort::PurgeIn() {
    whenOpen([&] { stream_.discardInput(); });
}

void TAsyncSerialPort::PurgeOut() {
    whenOpen([&] { discardOutput(stream_.descriptor()); });
}

bool TAsyncSerialPort::wire(SerialWire wire) {
    bool on = false;
    whenOpen([&] { on = wireIsOn(stream_.descriptor(), wire); });
    return on;
}

void TAsyncSerialPort::SetDTRState(bool on) {
    whenOpen([&] { setWire(stream_.descriptor(), SerialWire::DTR, on); });
}

void TAsyncSerialPort::SetRTSState(bool on) {
    whenOpen([&] { setWire(stream_.descriptor(), SerialWire::RTS, on); });
}

void TAsyncSerialPort::SetBREAKState(bool on) {
    whenOpen([&] { setBreak(stream_.descriptor(), on); });
}

}  // namespace talvex
