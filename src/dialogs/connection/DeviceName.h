// How lists of logical devices name one.
#pragma once

#include <string>
#include <string_view>

namespace talvex {

std::string GetDeviceName(std::string_view name, int number);  // "№ 3 Касса"

}  // namespace talvex
