// What the automation object needs of the windows that belong to it. They live in a program of
// their own, which reaches the object through its interface like any host.
#pragma once

#include <talvex/talvex.h>

namespace talvex {

enum class DriverWindow { Properties, Tables, AdditionalParams, About };

class IDriverWindows {
  public:
    virtual ~IDriverWindows() = default;

    // Returns when the window is closed. Throws when it cannot be shown. The caller holds no lock
    // of the object.
    virtual void Show(DriverWindow window, ITalvex49& object) = 0;
};

// Set before the first object is created; null without the dialogs program.
inline IDriverWindows* driverWindows = nullptr;

}  // namespace talvex
