#include "foundation/BinUtils.h"

namespace talvex {

Bytes IntToBin(std::int64_t value, int count) {
    if (count < 1 || count > 8) return {};
    Bytes bytes;
    bytes.reserve(count);
    for (int i = 0; i < count; ++i) bytes.push_back(static_cast<std::uint8_t>(value >> (8 * i)));
    return bytes;
}

std::string StrToHex(ByteView bytes) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    text.reserve(bytes.size() * 3);
    for (const std::uint8_t byte : bytes) {
        if (!text.empty()) text += ' ';
        text += digits[byte >> 4];
        text += digits[byte & 0x0F];
    }
    return text;
}

}  // namespace talvex
