// What the operating system knows of this computer and of this process.
#pragma once

#include <string>

namespace talvex {

std::string computerName();  // empty when it has none

}  // namespace talvex
