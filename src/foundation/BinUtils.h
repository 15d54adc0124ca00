// What the register's bytes mean, and numbers as its bytes: little-endian and BCD numbers, padding,
// and the texts in which hosts and the log see bytes. Positions count from 0.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/Bytes.h"

namespace talvex {

// Unsigned, lowest byte first. A field that does not lie in the bytes whole, or is longer than 8,
// gives 0, never a part of its value.
std::int64_t BinToInt(ByteView bytes, std::size_t index, std::size_t count);
// The low `count` bytes, lowest first; nothing for a count outside 1 to 8.
Bytes IntToBin(std::int64_t value, int count);

// Two decimal digits a byte. Nothing for a negative value, one zero byte for 0.
int ByteBCDToInt(std::uint8_t byte);
Bytes Int64ToBCDStr(std::int64_t value);   // lowest digits first
Bytes Int64ToBCDStr2(std::int64_t value);  // highest digits first
std::int64_t BCDStrToInt2(ByteView bytes);

// Exactly this many bytes: cut at the end, or filled with zeros.
Bytes AddLeadingZerobytes(ByteView bytes, std::size_t length);
Bytes AddFinalZeroByts(ByteView bytes, std::size_t length);

std::uint8_t SwapByte(std::uint8_t byte);  // the bits in reverse order
Bytes SwapBytes(ByteView bytes);

std::string StrToHex(ByteView bytes);   // "02 AB 10"
std::string StrToHex2(ByteView bytes);  // "02AB10"
// Takes both forms, and single digits between blanks. What is not hexadecimal ends the bytes.
Bytes HexToStr(std::string_view text);

std::string StrToDec(ByteView bytes);   // "2;171;16"
Bytes DecToStr(std::string_view text);  // only numbers that a ";" follows count

// To a multiple of `step`, halves away from zero. Sums that arithmetic left a hair below a half
// count as one.
double ExRound(double value, double step);
std::int64_t Round2(double value);  // to a whole number; 0 for one that has no place in the result

}  // namespace talvex
