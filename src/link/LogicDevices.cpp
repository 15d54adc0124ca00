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

void deleteStored(const TLogicDevice& device) {
    if (!device.stored) return;
    changeSettings(device.FRootKey, [&](SettingsKey& root) {
        // Another process may have saved its own list since, so that the device has another key.
        auto& keys = root.make(devicesKey()).keys;
        const auto found = std::find_if(keys.begin(), keys.end(), [&](const auto& key) {
            return sameDevice(key.second, *device.stored);
        });
        if (found != keys.end()) keys.erase(found);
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
    if (devices_.empty()) devices_.emplace_back(1).FRootKey = root;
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
        device.stored = stored;
        device.LoadParams(stored);
        const std::int32_t number = storedNumber(stored);
        if (number >= 1 && !ItemByNumber(number)) device.FLDNumber = number;
        device.isChanged = device.FLDNumber != number;
        devices_.push_back(std::move(device));
    }
    FLDNumber = storedNumber(key);
}

void TLogicDevices::Save(SettingsRoot root) {
    changeSettings(root, [&](SettingsKey& settings) {
        SettingsKey& list = settings.make(devicesKey());
        const bool isNew = list.keys.empty();
        std::vector<SettingsKey> others;
        for (auto& [name, stored] : list.keys) others.push_back(std::move(stored));
        const std::vector<std::optional<SettingsKey>> own = takeOwn(root, others);

        std::multimap<std::int32_t, SettingsKey> all;
        for (SettingsKey& other : others) all.emplace(storedNumber(other), std::move(other));
        const auto taken = all;
        for (std::int32_t i = 0; i < Count(); ++i) {
            TLogicDevice& device = devices_[i];
            const bool isTaken = !own[i] && taken.contains(device.FLDNumber);
            // Another program has deleted it, or put its own in this place.
            if (!own[i] && !device.isChanged && !isNew && (device.stored || isTaken)) continue;
            if (isTaken) renumber(device, taken);
            SettingsKey key = own[i].value_or(SettingsKey());
            if (!own[i] || device.isChanged) device.SaveParams(key);
            device.isChanged = false;
            device.stored = key;
            all.emplace(device.FLDNumber, std::move(key));
        }
        sort();

        // Keys are named by position: the marking-code bridge relies on it.
        list.keys.clear();
        for (auto& [number, device] : all)
            list.keys[std::to_string(list.keys.size())] = std::move(device);
        list.values["Number"] = FLDNumber;
    });
}

// Takes what is stored of this list's devices out of the keys; what is left is other programs'.
std::vector<std::optional<SettingsKey>> TLogicDevices::takeOwn(SettingsRoot root,
                                                               std::vector<SettingsKey>& keys) {
    std::vector<std::optional<SettingsKey>> own;
    for (TLogicDevice& device : devices_) {
        if (device.FRootKey != root) device.isChanged = true;
        device.FRootKey = root;
        SettingsKey known;
        device.SaveParams(known);
        if (device.stored) known = *device.stored;
        const auto found = std::find_if(keys.begin(), keys.end(), [&](const SettingsKey& key) {
            return sameDevice(key, known);
        });
        own.emplace_back();
        if (found == keys.end()) continue;
        own.back() = std::move(*found);
        keys.erase(found);
    }
    return own;
}

void TLogicDevices::renumber(TLogicDevice& device,
                             const std::multimap<std::int32_t, SettingsKey>& others) {
    std::int32_t number = 1;
    while (ItemByNumber(number) || others.contains(number)) ++number;
    for (std::int32_t* reference : {&FLDNumber, &FActiveLDNumber})
        if (*reference == device.FLDNumber) *reference = number;
    device.FLDNumber = number;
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
    device.isChanged = true;
}

void TLogicDevices::AddLD() {
    checkParams();
    FLDCharLineLength = 0;
    TLogicDevice device(GetFreeNumber());
    paramsToDevice(device);
    device.isChanged = true;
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
