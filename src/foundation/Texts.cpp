#include "foundation/Texts.h"

namespace talvex {

std::string GetRes(std::string_view source) { return std::string(source); }

}  // namespace talvex
