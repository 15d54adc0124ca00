/*
 * Encodes values described by the host into the bytes of a tag. MakeTag checks the number and
 * encodeValue chooses the encoder by TagType. The makers for measure units and fractions check
 * their own input first, so that an error names the host's property, and then go through MakeTag.
 * Numbers too big for their length are refused, while texts of fixed length are resized.
 */
#include "fiscaldata/TagValue.h"

#include <fmt/format.h>

#include "fiscaldata/FormatTLV.h"
#include "foundation/BinUtils.h"
#include "foundation/DriverError.h"
#include "foundation/Log.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

constexpr std::int32_t longestValue = 0xFFFF;

// Accepts what fits with or without a sign.
Bytes integer(std::int32_t value, int length) {
    const std::int64_t limit = std::int64_t{1} << (8 * length);
    // For one byte the limit is 256, so -128 to 255 pass. For four bytes it is 2^32, which needs
    // the 64-bit type, and every int32 passes.
    if (value < -limit / 2 || value >= limit) throw InvalidProperty("TagValueInt");
    return Int2ValueTLV(value, length);
}

Bytes extended(Bytes value, std::int32_t length) {
    // A negative length is refused too, being less than any size. After this check resize can only
    // append zeros: 10 27 at length 4 becomes 10 27 00 00, which is still 10000 with the lowest
    // byte first.
    if (length > longestValue || length < static_cast<std::int32_t>(value.size()))
        throw InvalidProperty("TagValueLength");
    value.resize(length);
    return value;
}

// The lowest byte comes first, so leading zeros are at the back. Zero itself becomes empty, and
// extended fills it up again.
Bytes withoutLeadingZeros(Bytes number) {
    while (!number.empty() && number.back() == 0) number.pop_back();
    return number;
}

Bytes variableLength(const TTagValue& value) {
    const auto log = [](const Bytes& bytes) {
        if (Logger().Enabled())
            Logger().Write(LogLevel::Debug,
                           fmt::format("TTagNode.GetValue.ttVLN: {}", StrToHex(bytes)));
    };
    log(value.BinValue);
    Bytes encoded = extended(withoutLeadingZeros(value.BinValue), value.ValueLength);
    log(encoded);
    return encoded;
}

Bytes bitMask(const TTagValue& value) {
    const std::int64_t mask = ValueTLV2Int(value.BinValue);
    Bytes encoded = Int2ValueTLV(mask, value.ValueLength);
    // Reading the bytes back shows whether the length dropped any bits: a mask of 0x100 does not
    // survive in one byte and is refused.
    if (ValueTLV2Int(encoded) != mask) throw InvalidProperty("TagValueLength");
    return encoded;
}

Bytes text(std::uint16_t number, const std::string& value) {
    Bytes encoded = ASCII2ValueTLV(value);
    const TTagInfo* info = FindTagInfo(number);
    // Resized after encoding because TagLen is applied to the encoded bytes. Tags that are unknown
    // or of variable length keep the text whole.
    if (info && info->IsFixedLength) encoded.resize(info->TagLen, ' ');
    return encoded;
}

Bytes encodeValue(std::uint16_t number, const TTagValue& value) {
    using enum TTagType;
    switch (value.TagType) {
        case ttByte:
            return integer(value.IntValue, 1);
        case ttUint16:
            return integer(value.IntValue, 2);
        case ttUInt32:
            return integer(value.IntValue, 4);
        case ttVLN:
            return variableLength(value);
        case ttFVLN:
            return extended(FVLN2ValueTLV(value.FVLNValue), value.ValueLength);
        case ttBitMask:
            return bitMask(value);
        case ttUnixTime:
            return UnixTime2ValueTLV(value.DateTimeValue);
        case ttString:
            return text(number, value.StrValue);
        case ttSTLV:
            return {};
        case ttByteArray:
            return value.BinValue;
        case ttStringNotFixed:
            return ASCII2ValueTLV(value.StrValue);
        case ttFVLND:
            return extended(FVLND2ValueTLV(value.FVLNDValue), value.ValueLength);
    }
    // The host may give a number that matches no case; it ends up here.
    throw InvalidProperty("TagType");
}

TTLVTag fractionPart(std::int32_t tag, const std::string& property, std::string_view name) {
    const auto number = textToInteger(property);
    // Text that is no integer, zero and negative numbers are all refused under the property's own
    // name.
    if (!number || *number < 1) throw InvalidProperty(name);
    // variableLength strips the zeros from the eight bytes and fills up to TagLen, so a number too
    // big for the tag fails there with TagValueLength. The result of FindTagInfo is used
    // unchecked: the tag table must contain 1293 and 1294.
    return MakeTag(tag, {.TagType = TTagType::ttVLN,
                         .BinValue = IntToBin(*number, 8),
                         .ValueLength = FindTagInfo(tag)->TagLen});
}

}  // namespace

TTLVTag MakeTag(std::int32_t number, const TTagValue& value) {
    // Must precede the cast, which would turn 65537 into tag 1.
    if (number < 0 || number > 0xFFFF) throw InvalidProperty("TagNumber");
    const auto tag = static_cast<std::uint16_t>(number);
    return {.TagID = tag, .TagType = value.TagType, .Data = encodeValue(tag, value)};
}

TTLVTag MakeMeasureUnitTag(std::int32_t unit) {
    constexpr std::int32_t measureUnit = 2108;
    // The byte encoder alone would let -128 to -1 pass.
    if (unit < 0 || unit > 0xFF) throw InvalidProperty("MeasureUnit");
    return MakeTag(measureUnit, {.TagType = TTagType::ttByte, .IntValue = unit});
}

TTLVTags MakeFractionTags(const std::string& numerator, const std::string& denominator) {
    return {fractionPart(1293, numerator, "Numerator"),
            fractionPart(1294, denominator, "Denominator")};
}

}  // namespace talvex
