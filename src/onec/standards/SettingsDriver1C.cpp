#include "onec/standards/SettingsDriver1C.h"

#include <algorithm>

namespace talvex {

bool TSettingsDriver1C::GetParameters(std::string& TableParameters) {
    return Guard([&] { TableParameters = SettingsXml(Settings()); });
}

bool TSettingsDriver1C::SetParameter(const std::string& Name, const Variant& Value) {
    const bool isSecret = Name == "AdminPassword" || Name == "UserPassword";
    logger_.Debug("SetParameter {} {}", Name, isSecret ? "***" : Value.utf8());
    return Guard([&] { SetParam(Values(), standard_, Name, Value); });
}

bool TSettingsDriver1C::Open(std::string& DeviceID) {
    return Guard([&] {
        const TDevice1C& device = Connect([&](TDevice1C& added) {
            added.Assign(Values());
            OpenDevice(added);
        });
        DeviceID = std::to_string(device.ID());
    });
}

bool TSettingsDriver1C::DeviceTest(std::string& Description, std::string& /*DemoModeIsActivated*/) {
    const bool works = Guard([&] {
        Try([&](TDevice1C& device) {
            device.Assign(Values());
            device.DeviceTest2(Description);
        });
    });
    if (!works) Description = GetAdditionalDescription();
    return works;
}

bool TSettingsDriver1C::GetAdditionalActions(std::string& TableActions) {
    return Act([&] { TableActions = ActionsXml(actions_); });
}

bool TSettingsDriver1C::DoAdditionalAction(const std::string& ActionName) {
    return Act([&] {
        const auto action = std::ranges::find(actions_, ActionName, &Action1C::Name);
        if (action == actions_.end()) return;
        Try([&](TDevice1C& device) {
            device.Assign(Values());
            (device.*action->Execute)();
        });
    });
}

}  // namespace talvex
