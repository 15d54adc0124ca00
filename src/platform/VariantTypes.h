// What the platform's own files know of the types that a variant can hold.
#pragma once

#include <cstddef>

#include <talvex/automation.h>

namespace talvex {

// Bytes of one value; 0 for a type that is no value, such as VT_VOID.
std::size_t sizeOfType(VARTYPE type);

}  // namespace talvex
