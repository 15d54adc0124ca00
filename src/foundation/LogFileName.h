// Where the log is written unless the user says otherwise.
#pragma once

#include <string>

namespace talvex {

std::string GetDefaultLogFileName();

}  // namespace talvex
