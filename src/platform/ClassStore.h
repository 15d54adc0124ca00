// Where classes are kept in the settings store.
#pragma once

#include <string>

#include "platform/Guid.h"

namespace talvex {

inline std::string classKey(const CLSID& id) { return "CLSID\\" + guidToText(id); }

}  // namespace talvex
