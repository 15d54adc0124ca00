// What the automation object needs of the windows that belong to it. They live in a program of
// their own, which reaches the object through its interface like any host.
#pragma once

#include <array>
#include <string_view>

#include <talvex/talvex.h>

#include "platform/FairLock.h"

namespace talvex {

enum class DriverWindow { Properties, Tables, AdditionalParams, About };

// As the program of the windows knows them.
constexpr std::string_view nameOf(DriverWindow window) {
    constexpr std::array<std::string_view, 4> names = {"Properties", "Tables", "AdditionalParams",
                                                       "About"};
    return names[static_cast<std::size_t>(window)];
}

class IDriverWindows {
  public:
    virtual ~IDriverWindows() = default;

    // Returns when the window is closed. Throws when it cannot be shown. The caller holds no lock
    // of the object; calls that belong together are made under its call lock.
    virtual void Show(DriverWindow window, ITalvex49& object, FairLock& callLock) = 0;
};

// Set before the library creates its first object; null where only the layers are linked, as in
// tests.
inline IDriverWindows* driverWindows = nullptr;

}  // namespace talvex
