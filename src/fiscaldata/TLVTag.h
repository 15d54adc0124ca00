// The tags of a fiscal document: what ParseTLV reads and GetBinData writes. A record is the number
// of the tag and the length of its value, two bytes each, and the value; that of a container is
// further records.
#pragma once

#include <cstdint>
#include <vector>

#include "fiscaldata/TagDictionary.h"
#include "platform/Bytes.h"

namespace talvex {

struct TTLVTag;
using TTLVTags = std::vector<TTLVTag>;

// Containers lie in each other at most this deep.
inline constexpr int DeepestTag = 32;

struct TTLVTag {
    std::uint16_t TagID = 0;
    TTagType TagType = TTagType::ttStringNotFixed;
    Bytes Data;              // the value, unless it is a container
    TTLVTags Items;          // what a container holds
    bool Truncated = false;  // the data ended before the record did
};

// A last record that the data cuts off is kept, marked as truncated. "TLV length error" when the
// data, or what a container holds, is shorter than any record, and when containers lie too deep.
TTLVTags ParseTLV(ByteView data);

// Writes what ParseTLV reads. "TLV length error" for a value of more than 65535 bytes.
Bytes GetBinData(const TTLVTags& tags);
Bytes GetBinData(const TTLVTag& tag);

// The first with this number in the order of the document, what a container holds before the
// container itself; nothing when there is none.
const TTLVTag* FindTag(const TTLVTags& tags, int number);

}  // namespace talvex
