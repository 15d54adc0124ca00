#include "link/LogicDevices.h"

#include <algorithm>

#include "foundation/DriverError.h"
#include "foundation/StorageRoot.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

std::string devicesKey() { return std::string(settingsKey) + "\\Logical Devices"; }
constexpr std::int32_t mostDevices = 256;

bool sameDevice(const SettingsKey& a, const SettingsKey& b) {
    return a.get<std::int32_t>("Number") == b.get<std::int32_t>("Number") &&
           a.get<std::string>("Name") == b.get<std::string>("Name");
}

// Takes the device out of the store. Another process may have saved its own list since, so that
// the key now holds another device, and this one stands elsewhere or nowhere.
void deleteStored(const TLogicDevice& device) {
    if (device.FKeyName.empty()) return;
    changeSettings(device.FRootKey, [&](SettingsKey& root) {
        auto& keys = root.make(devicesKey()).keys;
        auto key = keys.find(device.FKeyName);
        if (key == keys.end() || !sameDevice(key->second, device.stored))
            key = std::find_if(keys.begin(), keys.end(), [&](const auto& other) {
                return sameDevice(other.second, device.stored);
            });
        if (key != keys.end()) keys.erase(key);
    });
}

}  // namespace

TLogicDevices::TLogicDevices() {
    FLDTCPPort = 7778;
    FLDBaudRate = 1;
    FLDComNumber = 1;
}

void TLogicDevices::Load(SettingsRoot root) {
    devices_.clear();
    FLDNumber = 0;
    try {
        const SettingsKey settings = readSettings(root);
        if (const SettingsKey* key = settings.find(devicesKey())) readDevices(root, *key);
    } catch (const std::exception& error) {
        logger_.Error("Load: {}", error.what());
    }
    if (devices_.empty()) devices_.emplace_back(1);
    sort();

    const TLogicDevice* current = ItemByNumber(FLDNumber);
    if (!current) current = &devices_.front();
    FLDIndex = indexOf(*current);
    deviceToParams(*current);
    FActiveLDNumber = FLDNumber;
}

std::int32_t TLogicDevices::storedNumber(const SettingsKey& key) const {
    const auto number = key.get<std::int32_t>("Number");
    if (!number && key.values.contains("Number")) logger_.Error("Load: Number has a wrong type");
    return number.value_or(0);
}

void TLogicDevices::readDevices(SettingsRoot root, const SettingsKey& key) {
    for (const auto& [name, stored] : key.keys) {
        TLogicDevice device(GetFreeNumber());
        device.FRootKey = root;
        device.FKeyName = name;
        device.stored = stored;
        device.LoadParams(stored);
        const std::int32_t number = storedNumber(stored);
        if (number >= 1 && !ItemByNumber(number)) device.FLDNumber = number;
        devices_.push_back(std::move(device));
    }
    FLDNumber = storedNumber(key);
}

void TLogicDevices::Save(SettingsRoot root) {
    changeSettings(root, [&](SettingsKey& settings) {
        SettingsKey& key = settings.make(devicesKey());
        key.keys.clear();  // what is left over would come back as a device
        for (std::int32_t i = 0; i < Count(); ++i)
            devices_[i].SaveParams(key.keys[std::to_string(i)]);
        key.values["Number"] = FLDNumber;
    });
    for (std::int32_t i = 0; i < Count(); ++i) {
        devices_[i].FRootKey = root;
        devices_[i].FKeyName = std::to_string(i);
        devices_[i].stored = {};
        devices_[i].SaveParams(devices_[i].stored);
    }
}

TLogicDevice* TLogicDevices::ItemByNumber(std::int32_t number) {
    const auto found = std::find_if(devices_.begin(), devices_.end(),
                                    [&](const auto& device) { return device.FLDNumber == number; });
    return found == devices_.end() ? nullptr : &*found;
}

std::int32_t TLogicDevices::GetFreeNumber() const {
    std::vector<bool> taken(devices_.size() + 1);
    for (const TLogicDevice& device : devices_)
        if (device.FLDNumber <= Count()) taken[device.FLDNumber - 1] = true;
    return static_cast<std::int32_t>(std::find(taken.begin(), taken.end(), false) - taken.begin()) +
           1;
}

void TLogicDevices::EnumLD() {
    if (FLDIndex < 0 || FLDIndex >= Count()) throw InvalidProperty("LDIndex");
    deviceToParams(devices_[FLDIndex]);
}

void TLogicDevices::GetParamLD() {
    const TLogicDevice& device = addressed();
    deviceToParams(device);
    FLDIndex = indexOf(device);
}

void TLogicDevices::SetParamLD() {
    TLogicDevice& device = addressed();
    checkParams();
    paramsToDevice(device);
}

void TLogicDevices::AddLD() {
    checkParams();
    FLDCharLineLength = 0;
    TLogicDevice device(GetFreeNumber());
    paramsToDevice(device);
    FLDNumber = device.FLDNumber;
    devices_.push_back(std::move(device));
    sort();
    FLDIndex = indexOf(addressed());
}

void TLogicDevices::DeleteLD() {
    const TLogicDevice& device = addressed();
    deleteStored(device);
    if (FActiveLDNumber == FLDNumber) FActiveLDNumber = 0;
    devices_.erase(devices_.begin() + indexOf(device));
    if (FLDIndex >= 0 && FLDIndex < Count()) return;
    FLDIndex = Count() - 1;
    if (FLDIndex >= 0) deviceToParams(devices_[FLDIndex]);
}

void TLogicDevices::GetActiveLD() {
    const TLogicDevice* device = ItemByNumber(FActiveLDNumber);
    if (!device) throw InvalidProperty("ActiveLDNumber");
    FLDNumber = FActiveLDNumber;
    FLDIndex = indexOf(*device);
}

void TLogicDevices::SetActiveLD() { FActiveLDNumber = addressed().FLDNumber; }

TLogicDevice& TLogicDevices::addressed() {
    TLogicDevice* device = ItemByNumber(FLDNumber);
    if (!device) throw InvalidProperty("LDNumber");
    return *device;
}

std::int32_t TLogicDevices::indexOf(const TLogicDevice& device) const {
    return static_cast<std::int32_t>(&device - devices_.data());
}

void TLogicDevices::checkParams() const {
    if (FLDBaudRate < 0 || FLDBaudRate > 9) throw InvalidProperty("LDBaudRate");
    if (FLDComNumber < 1 || FLDComNumber > 256) throw InvalidProperty("LDComNumber");
    if (FLDConnectionType < 0 || FLDConnectionType > 7) throw InvalidProperty("LDConnectionType");
    if (FLDTCPPort < 0) throw InvalidProperty("LDTCPPort");
    if (Count() >= mostDevices) RaiseError(result::InvalidProperty, GetRes(text::TooManyDevices));
}

void TLogicDevices::deviceToParams(const TLogicDevice& device) {
    static_cast<TLogicDeviceParams&>(*this) = device;
}

void TLogicDevices::paramsToDevice(TLogicDevice& device) const {
    const std::int32_t number = device.FLDNumber;
    static_cast<TLogicDeviceParams&>(device) = *this;
    device.FLDNumber = number;
}

void TLogicDevices::sort() {
    std::stable_sort(devices_.begin(), devices_.end(),
                     [](const auto& a, const auto& b) { return a.FLDNumber < b.FLDNumber; });
}

}  // namespace talvex
