// A tag to send: its value as the host describes it, made into bytes.
#pragma once

#include <cstdint>
#include <string>

#include <talvex/automation.h>

#include "fiscaldata/TLVTag.h"
#include "foundation/Currency.h"
#include "platform/Bytes.h"

namespace talvex {

// TagType decides which field counts. A host may give any number as TagType.
struct TTagValue {
    TTagType TagType = TTagType::ttByte;
    std::int32_t IntValue = 0;     // ttByte, ttUint16, ttUInt32
    std::string StrValue;          // ttString, ttStringNotFixed
    Bytes BinValue;                // ttByteArray; ttVLN and ttBitMask, lowest byte first
    DATE DateTimeValue = 0;        // ttUnixTime
    Currency FVLNValue;            // ttFVLN
    double FVLNDValue = 0;         // ttFVLND
    std::int32_t ValueLength = 0;  // bytes of ttVLN, ttFVLN, ttBitMask and ttFVLND
};

// Texts of a fixed length are cut or padded to it. A number that its length cannot hold is refused,
// -9 naming the property: cut off it would be another sum. ttSTLV gives an empty container.
TTLVTag MakeTag(std::int32_t number, const TTagValue& value);

// For the items of a receipt: what their quantity counts, and which part of a piece is sold, as
// numerator and denominator. The host keeps those two as text; -9 names the property.
TTLVTag MakeMeasureUnitTag(std::int32_t unit);
TTLVTags MakeFractionTags(const std::string& numerator, const std::string& denominator);

}  // namespace talvex
