// What the sources of firmware answer when a person asks them by hand. Failures are exceptions with
// a text for that person.
#pragma once

#include <functional>
#include <string>

#include "commands/firmware/FirmwareUpdateParams.h"
#include "dialogs/frame/Driver.h"
#include "platform/Files.h"

namespace talvex {

struct FirmwareAnswer {
    std::string text;
    // Brings the firmware for the register that is there now. Nothing when there is no newer one.
    std::function<Path()> fetch;
};

// Asks the source that the settings name, on behalf of the driver's register.
FirmwareAnswer askForFirmware(Driver& driver, const TFirmwareUpdateParams& params);

}  // namespace talvex
