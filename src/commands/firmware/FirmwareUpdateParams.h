// The settings of automatic firmware updates, as the settings store keeps them for everybody who
// needs them: the driver's properties, the plug-in and the settings windows. Nothing here throws;
// what goes wrong is in the log.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/Folders.h"
#include "platform/FunctionRef.h"

namespace talvex {

// FWUpdateSource
namespace updatesource {
inline constexpr int Server = 0;
inline constexpr int Quom = 1;  // the maker's
inline constexpr int LocalFolder = 2;
inline constexpr int LocalQuom = 3;
}  // namespace updatesource

struct TFirmwareUpdateParams {
    bool Enabled = false;
    std::string ServerUrl = "http://127.0.0.1:8888/check_firmware";
    std::string LocalQuomServerAddress = "127.0.0.1";
    std::int32_t LocalQuomServerPort = 4244;
    std::int32_t PollInterval = 15;  // half minutes
    std::string LocalPath = GetModulePath() / "";
    std::int32_t FWUpdateSource = updatesource::Server;
    std::int32_t FWUpdateMethod = 0;  // as UpdateFirmwareMethod
    std::string QuomServerAddress;    // which only the maker knows

    bool operator==(const TFirmwareUpdateParams&) const = default;

    void Load();        // one bad value costs only itself
    bool Save() const;  // false when the store cannot be written

    // What others save at the same time stays.
    static bool Change(FunctionRef<void(TFirmwareUpdateParams&)> change);
};

}  // namespace talvex
