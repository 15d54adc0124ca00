#include "onec/Driver1Cst.h"

namespace talvex {

// Device 1 is never connected: programs know 2 as their first one.
TDriver1Cst::TDriver1Cst() : TDriver1C("TDriver1Cst") { devices_.Add(); }

bool TDriver1Cst::Open(const TValuesArray& array, std::string& deviceID) {
    return Operate([&] {
        const TDevice1C& device = Connect([&](TDevice1C& added) { added.Open(array); });
        deviceID = std::to_string(device.ID());
    });
}

bool TDriver1Cst::DeviceTest(const TValuesArray& array, std::string& description) {
    const bool works =
        Operate([&] { Try([&](TDevice1C& device) { device.DeviceTest(array, description); }); });
    if (!works) description = GetAdditionalDescription();
    return works;
}

}  // namespace talvex
