// A serial port that tells when something arrives, for the transfer of firmware. Reads and writes
// may come from any thread, the handler's included, and wait for each other; the rest belongs to
// the owner's thread. Failures are std::system_error.
#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <thread>

#include "platform/ByteStream.h"
#include "platform/SerialLine.h"

namespace talvex {

class TAsyncSerialPort {
  public:
    using RxCharEvent = std::function<void(TAsyncSerialPort& sender, int count)>;

    TAsyncSerialPort();
    ~TAsyncSerialPort() { Close(); }
    TAsyncSerialPort(const TAsyncSerialPort&) = delete;
    TAsyncSerialPort& operator=(const TAsyncSerialPort&) = delete;

    void Open();   // harmless when open
    void Close();  // waits for the handler, so never from there
    bool Enabled();

    const std::string& GetPortName() const { return portName_; }
    void SetPortName(const std::string& name);  // closes the port when it is another
    void SetReadTimeout(int milliseconds) { readTimeout_ = ByteStream::Time(milliseconds); }

    // They hold at once, or from the next opening on.
    const SerialSettings& GetSettings() const { return settings_; }
    void SetSettings(const SerialSettings& settings);
    void SetBaudRate(int bitsPerSecond);

    // Called on the port's own thread, again and again while bytes wait to be read. Once this
    // returns, the handler before it no longer runs, unless it is the caller.
    void SetOnRxChar(RxCharEvent handler);

    void Write(ByteView data);  // opens the port when it is closed
    // What is there, at most `count` bytes, waiting for the first. Three seconds of silence give
    // nothing; a read time-out shorter than that is a failure.
    Bytes Read(int count);

    int InQueCount();   // -1 while closed
    int OutQueCount();  // likewise; what has not gone out yet
    void PurgeIn();
    void PurgeOut();

    bool CTS() { return wire(SerialWire::CTS); }
    bool DSR() { return wire(SerialWire::DSR); }
    bool RING() { return wire(SerialWire::Ring); }
    bool RLSD() { return wire(SerialWire::Carrier); }
    void SetDTRState(bool on);
    void SetRTSState(bool on);
    void SetBREAKState(bool on);

  private:
    void openLine();
    void watch(const std::stop_token& stop);
    bool wire(SerialWire wire);
    template <class Work>
    void whenOpen(Work work);

    std::string portName_ = "COM1";
    SerialSettings settings_;
    ByteStream::Time readTimeout_{1000};

    std::mutex lineMutex_;  // guards the stream
    ByteStream stream_;

    std::recursive_mutex handlerMutex_;  // held while the handler runs
    std::condition_variable_any handlerSet_;
    RxCharEvent onRxChar_;
    std::jthread thread_;
};

}  // namespace talvex
