// What travels to and from devices. Text is another type: the two meet only where a code page is
// named.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace talvex {

using Bytes = std::vector<std::uint8_t>;
using ByteView = std::span<const std::uint8_t>;

}  // namespace talvex
