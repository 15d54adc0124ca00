#include "foundation/BinUtils.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "foundation/Text.h"

namespace talvex {

namespace {

std::string toHex(ByteView bytes, std::string_view separator) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    text.reserve(bytes.size() * (2 + separator.size()));
    for (const std::uint8_t byte : bytes) {
        if (!text.empty()) text += separator;
        text += digits[byte >> 4];
        text += digits[byte & 0x0F];
    }
    return text;
}

int hexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    c |= 0x20;
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

}  // namespace

std::int64_t BinToInt(ByteView bytes, std::size_t index, std::size_t count) {
    if (index > bytes.size() || count > std::min<std::size_t>(bytes.size() - index, 8)) return 0;
    std::uint64_t value = 0;
    for (std::size_t i = count; i > 0; --i) value = value << 8 | bytes[index + i - 1];
    return static_cast<std::int64_t>(value);
}

Bytes IntToBin(std::int64_t value, int count) {
    if (count < 1 || count > 8) return {};
    Bytes bytes;
    bytes.reserve(count);
    for (int i = 0; i < count; ++i) bytes.push_back(static_cast<std::uint8_t>(value >> (8 * i)));
    return bytes;
}

int ByteBCDToInt(std::uint8_t byte) { return (byte >> 4) * 10 + (byte & 0x0F); }

Bytes Int64ToBCDStr(std::int64_t value) {
    if (value < 0) return {};
    Bytes bytes;
    do {
        const int pair = static_cast<int>(value % 100);
        bytes.push_back(static_cast<std::uint8_t>(pair / 10 << 4 | pair % 10));
        value /= 100;
    } while (value > 0);
    return bytes;
}

Bytes Int64ToBCDStr2(std::int64_t value) {
    Bytes bytes = Int64ToBCDStr(value);
    std::reverse(bytes.begin(), bytes.end());
    return bytes;
}

std::int64_t BCDStrToInt2(ByteView bytes) {
    std::uint64_t value = 0;
    for (const std::uint8_t byte : bytes) value = value * 100 + ByteBCDToInt(byte);
    return static_cast<std::int64_t>(value);
}

Bytes AddLeadingZerobytes(ByteView bytes, std::size_t length) {
    bytes = bytes.first(std::min(bytes.size(), length));
    Bytes padded(length - bytes.size());
    padded.insert(padded.end(), bytes.begin(), bytes.end());
    return padded;
}

Bytes AddFinalZeroByts(ByteView bytes, std::size_t length) {
    Bytes padded(bytes.begin(), bytes.end());
    padded.resize(length);
    return padded;
}

std::uint8_t SwapByte(std::uint8_t byte) {
    unsigned swapped = 0;
    for (int bit = 0; bit < 8; ++bit) swapped |= (byte >> bit & 1) << (7 - bit);
    return static_cast<std::uint8_t>(swapped);
}

Bytes SwapBytes(ByteView bytes) {
    Bytes swapped(bytes.size());
    std::transform(bytes.begin(), bytes.end(), swapped.begin(), SwapByte);
    return swapped;
}

std::string StrToHex(ByteView bytes) { return toHex(bytes, " "); }

std::string StrToHex2(ByteView bytes) { return toHex(bytes, ""); }

Bytes HexToStr(std::string_view text) {
    Bytes bytes;
    int first = -1;  // digit of a pair that has begun
    for (const char c : text) {
        const bool blank = static_cast<unsigned char>(c) <= ' ';
        const int digit = hexDigit(c);
        if (digit < 0 && !blank) return bytes;
        if (first < 0 && !blank) {
            first = digit;
        } else if (first >= 0) {
            bytes.push_back(static_cast<std::uint8_t>(blank ? first : first << 4 | digit));
            first = -1;
        }
    }
    if (first >= 0) bytes.push_back(static_cast<std::uint8_t>(first));
    return bytes;
}

std::string StrToDec(ByteView bytes) { return fmt::format("{}", fmt::join(bytes, ";")); }

Bytes DecToStr(std::string_view text) {
    Bytes bytes;
    for (std::size_t end; (end = text.find(';')) != std::string_view::npos;) {
        const auto number = textToInteger(text.substr(0, end));
        if (!number) break;
        bytes.push_back(static_cast<std::uint8_t>(*number));
        text.remove_prefix(end + 1);
    }
    return bytes;
}

double ExRound(double value, double step) {
    if (step == 0) return 0;
    constexpr double hair = 1e-8;
    // A little more than half less a hair, since the remainder itself is inexact.
    constexpr double half = 0.499999991;
    const double sign = value < 0 ? -1 : 1;
    const double whole = std::trunc((value + sign * hair) / step);
    const double remainder = std::abs(value / step - whole);
    return (whole + (remainder > half ? sign : 0)) * step;
}

std::int64_t Round2(double value) {
    const double rounded = ExRound(value, 1);
    return std::abs(rounded) < 9.2e18 ? static_cast<std::int64_t>(rounded) : 0;
}

}  // namespace talvex
