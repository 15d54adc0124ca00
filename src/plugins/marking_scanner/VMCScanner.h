// The marking-code scanner: a device on a serial port that shows the cashier what became of a code,
// and has a key by which the register knows it. Each call opens the port for itself, so calls for
// one port must not overlap. What fails is an EDriverError with the scanner's own result code.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/Bytes.h"

namespace talvex {

struct TVMCDeviceInfoRec {
    std::uint16_t FirmwareVer = 0;
    std::uint16_t HardwareVer = 0;
    std::uint8_t DeviceType = 0;

    std::string_view DeviceName() const;
};

class TVMCScanner {
  public:
    explicit TVMCScanner(int comNumber) : comNumber_(comNumber) {}

    TVMCDeviceInfoRec GetDeviceInfo() const;
    Bytes ReadKey() const;
    void SendMCStatus(ByteView status) const;  // as the register gave it

  private:
    Bytes SendCommand(ByteView request) const;

    int comNumber_;
};

// Asks all serial ports at the same time. The lowest port with a scanner counts.
class TSearchScanner {
  public:
    bool Search();

    int ComNumber = 0;
    TVMCDeviceInfoRec DeviceInfo;
};

}  // namespace talvex
