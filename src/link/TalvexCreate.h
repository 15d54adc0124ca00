// For those parts of the driver that need a register connection of their own: the device search,
// the firmware update, the 1C objects.
#pragma once

#include <talvex/client.h>
#include <talvex/talvex.h>

namespace talvex {

// A new automation object, made through the class store like a host's. Raises -16 when the driver
// is not registered.
Ptr<ITalvex49> Talvex_create();

}  // namespace talvex
