// The frame of the drivers whose settings 1C:Enterprise sets by name: it asks for the document of
// the settings, hands back the values one by one and then connects a device with them. A standard's
// driver adds its table of settings.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "onec/standards/Driver1C.h"
#include "onec/standards/NamedSettings.h"
#include "onec/standards/SettingsXml1C.h"

namespace talvex {

class TSettingsDriver1C : public TDriver1C {
  public:
    // When these succeed, the last error stays what it was.
    bool GetParameters(std::string& TableParameters);
    bool SetParameter(const std::string& Name, const Variant& Value);
    bool Open(std::string& DeviceID);
    bool DeviceTest(std::string& Description, std::string& DemoModeIsActivated);

    // And these, but for 3.x.
    bool GetAdditionalActions(std::string& TableActions);
    bool DoAdditionalAction(const std::string& ActionName);  // an unknown one does nothing

  protected:
    TSettingsDriver1C(const char* name, Standard1C standard, std::span<const Action1C> actions)
        : TDriver1C(name), standard_(standard), actions_(actions) {}

    virtual std::vector<SettingsPage1C> Settings() = 0;
    virtual void OpenDevice(TDevice1C& device) { device.Open3(); }
    // Where the values go, and from where a new device takes them.
    virtual TDeviceState& Values() { return values_; }

    TDeviceState values_;

  private:
    bool Act(FunctionRef<void()> action) {
        return standard_ == Standard30 ? Operate(action) : Guard(action);
    }

    Standard1C standard_;
    std::span<const Action1C> actions_;
};

}  // namespace talvex
