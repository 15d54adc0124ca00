// The messages between the driver and the marking-code device service: JSON objects with the serial
// number of a register, the name of a request or an event, and its data.
#pragma once

#include <string>
#include <vector>

#include "commands/marking/ImcData.h"
#include "commands/status/EcrInfo.h"

namespace talvex {

enum class BridgeRequest {
    Unknown = -1,
    GetConnectedEcrList = 1,
    Connect,
    GetEcrInfo,
    ImcPermission,
    EncryptData,
    DecryptData,
};

struct THessumHeader {
    BridgeRequest request = BridgeRequest::Unknown;
    std::string ecrSerial;
    std::string function;
    std::string data;      // to encrypt or decrypt; of a permission the reason
    bool boolval = false;  // the permission
    std::string protocol;  // which of two kinds of keys
};

struct TError {
    int code = 0;  // of the register, of the driver, or one of those below
    std::string message;
    std::string module;  // unless the code names one
};

namespace bridge_error {
inline constexpr int NotConnected = 1024;
inline constexpr int Unavailable = 1025;
inline constexpr int NoDriver = 1026;
inline constexpr int DriverBusy = 1027;
}  // namespace bridge_error
TError BridgeError(int code);

// Raises for what is no request, or lacks what its function needs.
THessumHeader ParseRequest(const std::string& text);

// Answers
std::string EcrListAnswer(const std::vector<TEcrInfo>& registers);
std::string ConnectAnswer(const TError& error);
std::string EcrInfoAnswer(const std::string& serial, const TEcrInfo& info);
std::string DataAnswer(const THessumHeader& request, const std::string& data, const TError& error);

// Events
std::string PlainEvent(const std::string& serial, const std::string& name);
std::string ErrorEvent(const std::string& serial, const TError& error);
std::string CashierEvent(const std::string& serial, const std::string& name);
std::string ImcDataEvent(const std::string& serial, const TimcDataOnline& data);
std::string ReceiptEvent(const std::string& serial, int document, const std::vector<TexKi>& codes);

}  // namespace talvex
