// The driver of equipment standard 1.1, which sells call by call as 1.0 does, with settings by
// name.
#pragma once

#include "onec/standards/SettingsDriver1C.h"

namespace talvex {

class TDriver1Cst11 : public TSettingsDriver1C {
  public:
    TDriver1Cst11();

    bool Close(const std::string& deviceID);
    bool CloseCheck(const std::string& deviceID, double Cash, double PayByCard, double PayByCredit,
                    double PayByCertificate);
    bool PrintNonFiscalString(const std::string& deviceID, const std::string& TextString);
    bool PrintBarCode(const std::string& deviceID, const std::string& BarcodeType,
                      const std::string& BarCode);  // a success leaves the last error alone

  private:
    std::vector<SettingsPage1C> Settings() override;
    void OpenDevice(TDevice1C& device) override;
    TDeviceState& Values() override { return Selected() ? *Selected() : values_; }
};

}  // namespace talvex
