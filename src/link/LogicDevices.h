// The logical devices of one driver object, sorted by number, with a cursor and one set of values
// (the fields of TLogicDeviceParams) through which the host reads and writes a device. It has no
// lock of its own: the driver object serialises the calls.
#pragma once

#include <map>
#include <vector>

#include "foundation/Log.h"
#include "link/LogicDevice.h"

namespace talvex {

class TLogicDevices : public TLogicDeviceParams {
  public:
    TLogicDevices();

    void Load(SettingsRoot root);  // a list without devices gets one with the usual values

    // Writes what has changed here. What other programs have made of the other devices meanwhile
    // stays; a new one whose number is taken by now gets another.
    void Save(SettingsRoot root);

    std::int32_t Count() const { return static_cast<std::int32_t>(devices_.size()); }
    const TLogicDevice& Items(std::int32_t index) const { return devices_.at(index); }
    TLogicDevice* ItemByNumber(std::int32_t number);
    std::int32_t GetFreeNumber() const;

    // Each works on the device at the cursor, FLDIndex for EnumLD and FLDNumber for the others. A
    // cursor or a value that will not do is an EDriverError, and nothing has changed then.
    void EnumLD();
    void GetParamLD();
    void SetParamLD();
    void AddLD();
    void DeleteLD();
    void GetActiveLD();
    void SetActiveLD();

    std::int32_t FLDIndex = 0;
    std::int32_t FActiveLDNumber = 0;

  private:
    TLogicDevice& addressed();
    std::int32_t indexOf(const TLogicDevice& device) const;
    void checkParams() const;
    void deviceToParams(const TLogicDevice& device);
    void paramsToDevice(TLogicDevice& device) const;
    std::int32_t storedNumber(const SettingsKey& key) const;  // 0 for none
    void readDevices(SettingsRoot root, const SettingsKey& key);
    std::vector<std::optional<SettingsKey>> takeOwn(SettingsRoot root,
                                                    std::vector<SettingsKey>& keys);
    void renumber(TLogicDevice& device, const std::multimap<std::int32_t, SettingsKey>& others);
    void sort();

    TLogger logger_{"TLogicDevices"};
    std::vector<TLogicDevice> devices_;
};

}  // namespace talvex
