// Settings are read and written by one driver object at a time, whatever process it lives in.
#pragma once

#include "platform/NamedLock.h"

namespace talvex {

inline NamedLock registryLock() { return NamedLock("FiscalPrinterRegistryLock"); }

}  // namespace talvex
