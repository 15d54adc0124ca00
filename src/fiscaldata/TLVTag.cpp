/*
 * Converts between the bytes of a document and a tree of tags. The bytes don't say which records
 * are containers, so parse asks the dictionary and calls itself for their values. On the way back
 * write goes by the TagType stored in the tag. FindTag searches the same tree, depth first.
 */
#include "fiscaldata/TLVTag.h"

#include <algorithm>

#include "fiscaldata/FormatTLV.h"
#include "foundation/DriverError.h"

namespace talvex {

namespace {

constexpr std::size_t headerSize = 4;
constexpr std::size_t longestValue = 0xFFFF;

[[noreturn]] void lengthError() { RaiseError(result::OtherFailure, "TLV length error"); }

ByteView takeFirst(ByteView& data, std::size_t count) {
    const ByteView taken = data.first(std::min(count, data.size()));
    data = data.subspan(taken.size());
    return taken;
}

TTLVTags parse(ByteView data, int depth) {
    // The limit on depth bounds the recursion. Empty data is an empty list, but one to three bytes
    // are an error only here, at the start; after a record they become a truncated tag.
    if (depth > DeepestTag || (!data.empty() && data.size() < headerSize)) lengthError();
    TTLVTags tags;
    while (!data.empty()) {
        TTLVTag& tag = tags.emplace_back();
        // Noted before takeFirst shortens data, which would make the size useless for this test.
        const bool wholeHeader = data.size() >= headerSize;
        tag.TagID = static_cast<std::uint16_t>(ValueTLV2Int(takeFirst(data, 2)));
        const std::size_t length = ValueTLV2Int(takeFirst(data, 2));
        const ByteView value = takeFirst(data, length);
        // In 01 04 02 00 41, tag 1025 announces two bytes and has one, so it keeps that byte and
        // is marked.
        tag.Truncated = !wholeHeader || value.size() < length;
        if (const TTagInfo* info = FindTagInfo(tag.TagID)) tag.TagType = info->TagType;

        if (tag.TagType == TTagType::ttSTLV) {
            tag.Items = parse(value, depth + 1);
        } else {
            tag.Data.assign(value.begin(), value.end());
        }
    }
    return tags;
}

void write(const TTLVTag& tag, Bytes& out) {
    const std::size_t start = out.size() + headerSize;
    out.push_back(static_cast<std::uint8_t>(tag.TagID));
    out.push_back(static_cast<std::uint8_t>(tag.TagID >> 8));
    // Leaves two bytes for the length, which is known only once the value, with any nested
    // records, has been written behind them. A value of 300 bytes then puts 2C 01 there. A
    // truncated tag gets the length of what it really holds.
    out.resize(start);
    if (tag.TagType == TTagType::ttSTLV) {
        for (const TTLVTag& item : tag.Items) write(item, out);
    } else {
        out.insert(out.end(), tag.Data.begin(), tag.Data.end());
    }
    const std::size_t length = out.size() - start;
    if (length > longestValue) lengthError();
    out[start - 2] = static_cast<std::uint8_t>(length);
    out[start - 1] = static_cast<std::uint8_t>(length >> 8);
}

}  // namespace

TTLVTags ParseTLV(ByteView data) { return parse(data, 0); }

Bytes GetBinData(const TTLVTags& tags) {
    Bytes out;
    for (const TTLVTag& tag : tags) write(tag, out);
    return out;
}

Bytes GetBinData(const TTLVTag& tag) {
    Bytes out;
    write(tag, out);
    return out;
}

// The result points into tags, so it is valid only while they exist unchanged.
const TTLVTag* FindTag(const TTLVTags& tags, int number) {
    for (const TTLVTag& tag : tags) {
        if (const TTLVTag* inside = FindTag(tag.Items, number)) return inside;
        if (tag.TagID == number) return &tag;
    }
    return nullptr;
}

}  // namespace talvex
