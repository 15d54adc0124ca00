// What the register's error codes mean.
#pragma once

#include <string>

namespace talvex {

// `capFN`: the register has a fiscal storage, for which some codes mean something else.
std::string GetErrorDescription(int code, bool capFN);

}  // namespace talvex
