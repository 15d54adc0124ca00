// The settings that 1C:Enterprise sets by their names. Each standard knows some of them.
#pragma once

#include <string_view>

#include <talvex/client.h>

#include "onec/device/Device1C.h"

namespace talvex {

enum Standard1C : unsigned {
    Standard11 = 1,
    Standard17 = 2,
    Standard22 = 4,
    Standard30 = 8,
};

// A name that the standard doesn't know changes nothing; a value that does not fit raises.
void SetParam(TDeviceState& settings, Standard1C standard, std::string_view name,
              const VARIANT& value);

}  // namespace talvex
