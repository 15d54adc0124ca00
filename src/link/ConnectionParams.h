// The settings of one link and the little state that its pieces share. One object belongs to the
// driver object; connection driver, port and protocol read it, so a changed setting holds from its
// next use on. Guarded by the driver's send lock.
#pragma once

#include <cstdint>
#include <string>

namespace talvex {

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
    std::int32_t TCPPort = 0;
    std::int32_t BufferingType = 0;
    bool UseIPAddress = false;
    std::string IPAddress;
    std::int32_t TCPConnectionTimeout = 0;
    std::int32_t SyncTimeout = 0;
    bool UseTCP = false;
    std::int32_t PlainTransferMode = 0;
    std::int32_t TLSMode = 0;

    const std::string& GetHost() const { return UseIPAddress ? IPAddress : ComputerName; }
};

}  // namespace talvex
