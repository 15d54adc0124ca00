// The one exception of the driver: a result code and its text, as the host will read them.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

namespace talvex {

// Codes from 1 to 255 are the register's own.
namespace result {
inline constexpr int Success = 0;
inline constexpr int NoConnection = -1;
inline constexpr int PortUnavailable = -2;
inline constexpr int PortBusy = -3;
inline constexpr int AnswerLength = -7;
inline constexpr int OtherFailure = -8;
inline constexpr int InvalidProperty = -9;
inline constexpr int NotSupported = -12;
inline constexpr int RemoteFailure = -16;
inline constexpr int PortLocked = -18;
inline constexpr int NoPaper = -34;
inline constexpr int ResetFailed = -35;
inline constexpr int UnknownTag = -39;
inline constexpr int FileNotFound = -40;
inline constexpr int DocumentNotFound = -41;
inline constexpr int TLVTooLong = -42;
inline constexpr int UpdateRunning = -48;
inline constexpr int DFUNotSupported = -49;
inline constexpr int ScannerFailure = -50;
inline constexpr int ClocksDiffer = -51;
}  // namespace result

class EDriverError : public std::runtime_error {
  public:
    EDriverError(int code, const std::string& text) : std::runtime_error(text), code_(code) {}
    int ErrorCode() const { return code_; }

  private:
    int code_;
};

[[noreturn]] void RaiseError(int code, std::string_view text);

// -9, naming the property as the host knows it.
EDriverError InvalidProperty(std::string_view name);
EDriverError InvalidPropertyLength(std::string_view name, int least, int most);

// What the exception says, for people: the system tells its usual reasons in English.
std::string reasonOf(const std::exception& error);

}  // namespace talvex
