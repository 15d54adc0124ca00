// The display that turns to the customer, on a serial port: a QR code and two lines of text. The
// port is open only while a command runs. Failures are EDriverError.
#pragma once

#include <string>
#include <string_view>

#include "link/ComPort.h"

namespace talvex {

class TIkodDisplay {
  public:
    explicit TIkodDisplay(int portNumber);

    void ShowQr(std::string_view text) { SendCommand("QL", text); }
    void SetText1(std::string_view text) { SendCommand("T1", text); }
    void SetText2(std::string_view text) { SendCommand("T2", text); }
    void ClearScreen() { SendCommand("CQ"); }
    void SwitchOff() { SendCommand("OFF"); }
    std::string ReadSerialNumber() { return SendCommand("ID"); }
    std::string ReadVersion() { return SendCommand("V"); }

    bool HasWritten() const { return hasWritten_; }  // so it may show something

  private:
    std::string SendCommand(std::string_view name, std::string_view parameter = {});
    std::string readAnswer();

    TConnectionParams params_;
    TComPort port_{params_};
    bool hasWritten_ = false;
};

}  // namespace talvex
