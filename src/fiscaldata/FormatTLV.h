// How fiscal documents write their values, in both directions. All numbers are little-endian; an
// FVLN is a byte with the number of decimals and then the digits as a whole number.
//
// Encoders of variable length give the fewest bytes. Failures are EDriverError.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include <talvex/automation.h>

#include "foundation/Currency.h"
#include "platform/Bytes.h"

namespace talvex {

Bytes Int2ValueTLV(std::int64_t value, int length);  // the low 1 to 8 bytes
Bytes VLN2ValueTLV(std::int64_t value);              // a negative value takes 8 bytes
Bytes FVLN2ValueTLV(Currency value);
Bytes FVLND2ValueTLV(double value);           // rounded to six decimals
Bytes UnixTime2ValueTLV(DATE value);          // the same clock time, whatever the time zone
Bytes ASCII2ValueTLV(std::string_view text);  // up to its first NUL

std::int64_t ValueTLV2Int(ByteView value);  // nothing is 0; of long values the low 8 bytes
Currency ValueTLV2FVLN(ByteView value);
std::string ValueTLV2FVLNstr(ByteView value);  // with all its decimals: "1.250"
DATE ValueTLV2UnixTime(ByteView value);        // 0 unless it has 4 bytes
std::string ValueTLV2ASCII(ByteView value);    // up to the first zero byte

}  // namespace talvex
