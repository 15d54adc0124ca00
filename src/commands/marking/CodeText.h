// Codes of goods and barcodes as bytes.
#pragma once

#include <algorithm>

#include "foundation/CodePage.h"
#include "foundation/DriverError.h"

namespace talvex::marking {

// A character that has no byte is refused: with "?" in its place it would be another code.
inline Bytes encodeExactly(std::string_view text, CodePage page, std::string_view property) {
    Bytes bytes = encode(text, page);
    if (std::ranges::count(bytes, '?') != std::ranges::count(text, '?'))
        throw InvalidProperty(property);
    return bytes;
}

}  // namespace talvex::marking
