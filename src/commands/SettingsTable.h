// The settings that the key Param of the settings store holds, as one table: each with its name,
// its default, and where it lives in the driver.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "platform/SettingsStore.h"

namespace talvex {

class TFiscalPrinter;

struct Setting {
    std::string_view name;
    std::optional<SettingsValue> defaultValue;
    SettingsValue (*get)(TFiscalPrinter& printer);
    void (*set)(TFiscalPrinter& printer, const SettingsValue& value);
    bool secret = false;     // never shown in the log
    bool encrypted = false;  // in the store; `get` and `set` take care of it
    bool ofProcess = false;  // which all driver objects share
};

const std::vector<Setting>& driverSettings();

}  // namespace talvex
