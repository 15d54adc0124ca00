// The settings of one link and the little state that its pieces share. One object belongs to the
// driver object; connection driver, port and protocol read it, so a changed setting holds from its
// next use on. Guarded by the driver's send lock.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>

#include "foundation/DriverError.h"

namespace talvex {

// ConnectionType
namespace connection {
enum Type { Local = 0, RemoteTcp = 1, RemoteDcom = 2, TcpSocket = 6, Ppp = 7 };
}

struct TConnectionParams {
    std::int32_t Timeout = 0;  // ms; every read but the wait for an answer
    bool ReconnectPort = false;
    std::int32_t CommandRetryCount = 4;
    bool AdjustRITimeout = false;
    bool DoNotSendENQ = false;
    std::int32_t MaxCmdCount = 5;
    std::int32_t MaxAnsCount = 4;
    std::int32_t MaxENQCount = 4;
    bool ENQSent = false;       // state: the last handshake succeeded
    std::int32_t NakCount = 0;  // state: refused frames, only ever growing
    bool SecretIsDue = false;   // state: an answer that the log may not show may still come
    std::int32_t ProtocolType = 0;
    std::int32_t BaudRate = 0;  // index into the table of rates
    std::int32_t ComNumber = 0;
    std::string ComputerName;
    bool ComputerNameChanged = false;  // state: the connection is still to the one before
    std::int32_t TCPPort = 0;
    std::int32_t BufferingType = 0;
    bool UseIPAddress = false;
    std::string IPAddress;
    std::int32_t TCPConnectionTimeout = 0;
    std::int32_t SyncTimeout = 0;
    bool UseTCP = false;
    std::int32_t PlainTransferMode = 0;
    std::int32_t TLSMode = 0;

    std::int32_t GetBaudRate() const {
        if (BaudRate < 0 || BaudRate > 9) throw InvalidProperty("BaudRate");
        return BaudRate;
    }
    void SetProtocolType(std::int32_t value) {
        if (value < 0 || value > 2) throw InvalidProperty("ProtocolType");
        ProtocolType = value;
    }
    void SetMaxCmdCount(std::int32_t value) {
        if (value > 0) MaxCmdCount = value;
    }
    void SetMaxAnsCount(std::int32_t value) { MaxAnsCount = std::max(value, 1); }
    void SetComputerName(const std::string& value) {
        ComputerNameChanged |= value != ComputerName;
        ComputerName = value;
    }
    const std::string& GetHost() const { return UseIPAddress ? IPAddress : ComputerName; }
};

}  // namespace talvex
