// Numbers and hexadecimal text to and from the register's little-endian bytes.
#pragma once

#include <cstdint>
#include <string>

#include "platform/Bytes.h"

namespace talvex {

// The low `count` bytes, lowest first; nothing for a count outside 1 to 8.
Bytes IntToBin(std::int64_t value, int count);

std::string StrToHex(ByteView bytes);  // "02 AB 10"

}  // namespace talvex
