// The driver of equipment standards 3.x. 1C:Enterprise can hand over all settings at once here, as
// a document, and says by which version of the standard it wants the answers.
#pragma once

#include "onec/standards/SettingsDriver1C.h"

namespace talvex {

class TDriver1Cst30 : public TSettingsDriver1C {
  public:
    TDriver1Cst30();

    int GetInterfaceRevision() const;
    bool GetDescription(std::string& DriverDescription);
    bool SetApplicationInformation(const std::string& ApplicationSettings);

    // Here a success clears the last error.
    bool DeviceTest(std::string& Description, std::string& DemoModeIsActivated);
    bool OpenCashDrawer(const std::string& DeviceID);
    bool GetLineLength(const std::string& DeviceID, int& LineLength);

    // The same as the members without "Equipment", with settings that come along.
    bool EquipmentParameters(const std::string& EquipmentType, std::string& TableParameters);
    bool EquipmentTest(const std::string& EquipmentType, const std::string& ConnectionParameters,
                       std::string& Description, std::string& DemoModeIsActivated);
    bool ConnectEquipment(std::string& DeviceID, const std::string& EquipmentType,
                          const std::string& ConnectionParameters);

    // These answer that there is no such thing.
    bool EquipmentAutoSetup(std::string& EquipmentType, const std::string& ConnectionParametersIn,
                            std::string& ConnectionParametersOut, bool ShowAutoSetupWindow,
                            int Timeout);
    bool GetLocalizationPattern(std::string& LocalizationPattern);
    bool SetLocalization(const std::string& LanguageCode, const std::string& LocalizationPattern);

    LONG FormatVersion = 30;  // of the standard

  private:
    std::vector<SettingsPage1C> Settings() override;
    void OpenDevice(TDevice1C& device) override;
    bool FillParameters(const std::string& document);
    bool NotSupported();

    std::string logFile_;
};

}  // namespace talvex
