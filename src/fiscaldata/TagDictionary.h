// The dictionary of fiscal documents: for every tag its number, the type and length of its value,
// and what people call it. One constant table, so any thread may read it.
#pragma once

#include <cstdint>
#include <string_view>

namespace talvex {

// How the value of a tag is written. The numbers are those that the host gives as TagType.
enum class TTagType : std::int32_t {
    ttByte,
    ttUint16,
    ttUInt32,
    ttVLN,   // a whole number of variable length, mostly kopecks
    ttFVLN,  // the number of decimals in one byte, then the digits; from a Currency
    ttBitMask,
    ttUnixTime,
    ttString,
    ttSTLV,  // a container of further tags
    ttByteArray,
    ttStringNotFixed,  // text that is never padded; when read, a tag that the dictionary lacks
    ttFVLND,           // as ttFVLN, from a double
};

struct TTagInfo {
    std::uint16_t TagID = 0;
    std::uint16_t TagLen = 0;  // in bytes: exact, the most, or 0 for no limit
    TTagType TagType = TTagType::ttStringNotFixed;
    std::string_view Description;       // the full name
    std::string_view ShortDescription;  // the label in printed documents
    bool IsFixedLength = false;         // a text that is cut or padded to TagLen
};

const TTagInfo* FindTagInfo(int number);  // nothing for a number that the dictionary lacks

}  // namespace talvex
