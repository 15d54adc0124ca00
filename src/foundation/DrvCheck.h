// For those who drive a register through the driver's own automation interface: what a call there
// answered becomes an exception here.
#pragma once

#include <talvex/client.h>

#include "foundation/DriverError.h"

namespace talvex {

// `Driver` is any interface that has ResultCodeDescription; it is not touched when the code is 0.
template <class Driver>
void DrvCheck(Driver& driver, int code) {
    if (code == result::Success) return;
    String description;
    driver.Get_ResultCodeDescription(description.receive());
    RaiseError(code, description.utf8());
}

}  // namespace talvex
