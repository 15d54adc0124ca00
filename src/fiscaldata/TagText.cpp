/*
 * Turns decoded tags into the lines people read. TagsToText walks the tree depth first, and each
 * tag gets one line, its name before its value. GetText picks the form of the value, first by tag
 * number from a table of special cases, then by the tag's type. Nothing is kept between calls: the
 * recursion hands one string down and appends to it.
 */
#include "fiscaldata/TagText.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "fiscaldata/FormatTLV.h"
#include "fiscaldata/TagNames.h"
#include "foundation/BinUtils.h"
#include "foundation/Texts.h"
#include "platform/Date.h"

namespace talvex {

namespace {

using enum TTagType;

std::string integer(ByteView value) { return std::to_string(ValueTLV2Int(value)); }

std::string date(ByteView value) {
    // The whole part of a DATE is the day and the fraction the time, so truncating drops the time.
    // A value with no date text becomes an empty string.
    return dateToText(std::trunc(ValueTLV2UnixTime(value))).value_or("");
}

// Taking the naming function as a template argument makes each instance a plain function that fits
// the text column of exceptions.
template <std::string (*Name)(std::int64_t)>
std::string named(ByteView value) {
    return fmt::format("{} ({})", integer(value), Name(ValueTLV2Int(value)));
}

std::string reasons(ByteView value) { return ReasonCodeToStr(ValueTLV2Int(value)); }

// People compare the number with the printed receipt; it lies highest byte first behind two others.
std::string fiscalSign(ByteView value) {
    std::uint32_t sign = 0;
    // Bytes 2 to 5 make the number: 00 00 12 34 56 78 gives 305419896 (000012345678). A shorter
    // value uses the bytes it has, and one of two bytes or fewer shows 0.
    for (std::size_t i = 2; i < std::min<std::size_t>(value.size(), 6); ++i)
        sign = sign << 8 | value[i];
    return fmt::format("{} ({:02X})", sign, fmt::join(value, ""));
}

// Tags whose text follows from more than their type.
constexpr struct {
    std::uint16_t tag;
    std::string (*text)(ByteView value);
} exceptions[] = {
    {1054, named<CalcTypeToStr>},
    {1055, named<TaxSystemToStr>},
    {1062, named<TaxSystemToStr>},
    {1077, fiscalSign},
    {1098, date},
    {1178, date},
    {1189, named<FFDVerToStr>},
    {1205, reasons},
    {1209, named<FFDVerToStr>},
    {1293, integer},
    {1294, integer},
};

std::string money(std::int64_t kopecks) {
    // Negated as unsigned, because the lowest int64 has no positive counterpart. -5 gives size 5
    // and the text -0.05.
    const std::uint64_t size = kopecks < 0 ? 0 - static_cast<std::uint64_t>(kopecks) : kopecks;
    return fmt::format("{}{}.{:02}", kopecks < 0 ? "-" : "", size / 100, size % 100);
}

std::string trimmedText(ByteView value) {
    // Without the cast, letters above 0x7F would be negative where char is signed and would be
    // trimmed as blanks.
    const auto isBlank = [](char c) { return static_cast<unsigned char>(c) <= ' '; };
    std::string text = ValueTLV2ASCII(value);
    text.erase(std::find_if_not(text.rbegin(), text.rend(), isBlank).base(), text.end());
    text.erase(text.begin(), std::find_if_not(text.begin(), text.end(), isBlank));
    return text;
}

std::string withTaxValue(const TTagInfo& info, std::string_view name, const std::string& taxValue) {
    // The names of these three tags are completed by the rate: with the default options, 20% is
    // put right after the name.
    const bool namesRate = info.TagID == 1102 || info.TagID == 1139 || info.TagID == 1151;
    return namesRate ? fmt::format("{}{}%", name, taxValue) : std::string(name);
}

// In Russian whatever language people have chosen: documents are printed so.
std::string lineOf(const TTLVTag& tag, const TTagTextOptions& options) {
    if (tag.TagType == ttStringNotFixed) return "НЕИЗВЕСТНЫЙ ТЕГ";
    const TTagInfo* info = FindTagInfo(tag.TagID);
    // A number that the tag table lacks leaves the name empty, so the line starts with the colon.
    // For a truncated tag the error replaces the value and GetText is not called.
    return fmt::format("{}:{}",
                       info ? withTaxValue(*info, info->ShortDescription, options.TaxValue) : "",
                       tag.Truncated ? "Ошибка! Некорректная длина" : GetText(tag));
}

void appendLines(const TTLVTags& tags, const TTagTextOptions& options, std::size_t indent,
                 std::string& text) {
    for (const TTLVTag& tag : tags) {
        text.append(indent, ' ');
        if (options.ShowTagNumbers) text += fmt::format("{},", tag.TagID);
        text += lineOf(tag, options);
        text += "\r\n";
        // Called for every tag; one without Items adds nothing. With Indent 1, a tag two levels
        // down starts with two blanks.
        appendLines(tag.Items, options, indent + options.Indent, text);
    }
}

}  // namespace

std::string TagsToText(const TTLVTags& tags, const TTagTextOptions& options) {
    std::string text;
    appendLines(tags, options, 0, text);
    return text;
}

std::string GetText(const TTLVTag& tag) {
    // The table is searched first, so for the numbers in it TagType has no say.
    const auto exception =
        std::ranges::find(exceptions, tag.TagID, [](auto& row) { return row.tag; });
    if (exception != std::end(exceptions)) return exception->text(tag.Data);
    switch (tag.TagType) {
        case ttByte:
            return integer(tag.Data);
        case ttUint16:
        case ttUInt32:
            return std::to_string(static_cast<std::uint32_t>(ValueTLV2Int(tag.Data)));
        case ttVLN:
            return money(ValueTLV2Int(tag.Data));
        case ttFVLN:
        case ttFVLND:
            return ValueTLV2FVLNstr(tag.Data);
        case ttUnixTime:
            return dateToText(ValueTLV2UnixTime(tag.Data)).value_or("");
        case ttString:
            return trimmedText(tag.Data);
        case ttByteArray:
            return StrToHex(tag.Data);
        // A container has no text of its own, as appendLines puts its Items on the lines below. A
        // bit mask is readable only if its number stands in exceptions.
        case ttBitMask:
        case ttSTLV:
        case ttStringNotFixed:
            break;
    }
    return {};
}

std::string TagDescription(const TTagInfo& info, const std::string& taxValue) {
    return withTaxValue(info, GetRes(info.Description), taxValue);
}

}  // namespace talvex
