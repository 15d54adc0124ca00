// Bytes that travel as text.
#pragma once

#include <string_view>

#include "platform/Bytes.h"

namespace talvex {

// Encoders may have cut it into lines. What is no Base64 raises.
Bytes DecodeBase64(std::string_view lines);

}  // namespace talvex
