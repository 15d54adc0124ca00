// What separates the layers of the link: a connection driver carries one command, a frame protocol
// puts it into frames, a port moves bytes. None takes a lock; the driver object serialises every
// call. Failures are EDriverError or another exception whose text the host will read.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/Bytes.h"

namespace talvex {

// One exchange. TxData and RxData are what really went over the line, framing included.
struct TCommandRec {
    std::uint16_t Code = 0;  // the first byte, or 0xFF00 plus the second after 0xFF
    std::string Name;        // title for the log
    Bytes Command;
    Bytes Answer;
    std::int32_t Timeout = 0;  // ms to wait for the answer
    Bytes TxData;
    Bytes RxData;
};

class ISerialPort {
  public:
    virtual ~ISerialPort() = default;
    virtual void Open() = 0;  // harmless when open
    virtual void Close() = 0;
    virtual bool GetOpened() = 0;
    virtual void Purge() = 0;
    virtual void Write(ByteView data) = 0;
    virtual void SetCmdTimeout(std::int32_t milliseconds) = 0;
    virtual Bytes Read(std::size_t count) = 0;  // all of them, or an exception
    virtual Bytes ReadEx(std::size_t count, std::int32_t timeout) = 0;
    virtual std::optional<std::uint8_t> ReadChar() = 0;  // nothing when none comes in time
};

class IPrinterProtocol {
  public:
    virtual ~IPrinterProtocol() = default;
    // Opens the port where it is closed. Nothing else does, so that each connection begins anew.
    virtual void Open() = 0;
    virtual void Send(TCommandRec& command) = 0;
    virtual Bytes Encode(ByteView data) const = 0;
    virtual void Sync() {}
    virtual void Reset() {}  // forgets what the connection had agreed on
};

// The functions with an empty body here are for the remote driver server, all but Sync and
// GetPortNames, which only the other connections have.
class IPrinterDriver {
  public:
    virtual ~IPrinterDriver() = default;
    virtual void Connect() {}
    virtual void Disconnect() {}
    virtual void Send(TCommandRec& command) = 0;
    virtual std::string ServerVersion() { return {}; }
    virtual void OpenCheck(int /*portNumber*/, int /*password*/) {}
    virtual void CloseCheck(int /*portNumber*/) {}
    virtual void LockPort() {}
    virtual void OpenPort() = 0;  // before every command; cheap when open
    virtual void ClosePort() = 0;
    virtual void UnlockPort() {}
    virtual void AdminUnlockPorts() {}
    virtual void Sync() {}
    virtual std::string GetPortName() { return {}; }
    virtual std::string GetPortNames() { return {}; }
    virtual bool GetPortOpened() = 0;
    virtual bool GetPortLocked() { return false; }
    virtual void AdminUnlockPort(int /*portNumber*/) {}
};

}  // namespace talvex
