/*
 * Translates the lists and rates that 1C writes as text into numbers, and sets of codes back into
 * text. Sets are bit masks in which code n is bit n, so "0,2" is 5. ParseTaxSystem and LoadCodes
 * share one splitter but differ in how they take a bad item. TaxToInt is a plain lookup, bounded
 * by the standard in use.
 */
#include "onec/documents/TaxSystems.h"

#include <fmt/format.h>

#include <stdexcept>

#include "foundation/Text.h"

namespace talvex {

namespace {

constexpr int lastTaxSystem = 6;

// Blanks separate items too, and quotes hold one together.
template <class Visit>
void forEachItem(std::string_view text, Visit visit) {
    // Without the cast, bytes above 127 would be negative where char is signed and would pass for
    // blanks.
    const auto isBlank = [](char c) { return static_cast<unsigned char>(c) <= ' '; };
    std::size_t at = 0;
    const auto skipBlanks = [&] {
        while (at < text.size() && isBlank(text[at])) ++at;
    };
    // For 0, 2 "3" the visits are 0, 2 and 3. Two commas in a row give an empty item, a comma at
    // the end does not. Each round moves at least one character on, so the loop ends.
    for (skipBlanks(); at < text.size(); skipBlanks()) {
        const bool quoted = text[at] == '"';
        const std::size_t start = quoted ? ++at : at;
        while (at < text.size() &&
               (quoted ? text[at] != '"' : text[at] != ',' && !isBlank(text[at])))
            ++at;
        visit(text.substr(start, at - start));
        if (quoted && at < text.size()) ++at;
        skipBlanks();
        if (at < text.size() && text[at] == ',') ++at;
    }
}

// Numbers outside 0 to last add nothing. The test also keeps the shift within range, as long as
// last is below 32.
std::uint32_t bit(std::int64_t number, int last) {
    return number < 0 || number > last ? 0 : 1u << number;
}

}  // namespace

std::string GetTaxVariant(int bits) {
    constexpr int known = 0x3F;
    return bits == 0 ? "0" : EncodeCodes(bits & known);
}

// 5 gives "0,2", and 0 gives an empty text, which is why GetTaxVariant handles 0 itself.
std::string EncodeCodes(int bits) {
    std::string text;
    for (int i = 0; bits >> i > 0; ++i)
        if (bits >> i & 1) text.append(text.empty() ? "" : ",").append(std::to_string(i));
    return text;
}

// An item that is no number counts as 0 and sets bit 0. Numbers above 6 are dropped, so the mask
// fits into a byte.
std::uint8_t ParseTaxSystem(std::string_view text) {
    std::uint32_t bits = 0;
    forEachItem(text, [&](std::string_view item) {
        bits |= bit(textToInteger(item).value_or(0), lastTaxSystem);
    });
    return static_cast<std::uint8_t>(bits);
}

// Unlike ParseTaxSystem, skips empty items and raises on what is no number. Numbers beyond last
// are still dropped silently: "1,9" with last 5 gives 2.
std::uint32_t LoadCodes(std::string_view attribute, std::string_view text, int last) {
    std::uint32_t bits = 0;
    forEachItem(text, [&](std::string_view item) {
        if (item.empty()) return;
        const auto number = textToInteger(item);
        if (!number)
            throw std::runtime_error(
                fmt::format("Wrong Integer XML Value {}: {}", attribute, text));
        bits |= bit(*number, last);
    });
    return bits;
}

// The text must match exactly, so "20%" raises. Old and new rates share a code: "18" and "20" are
// both 1.
std::int32_t TaxToInt(std::string_view rate, std::int32_t last) {
    constexpr std::pair<std::string_view, std::int32_t> codes[] = {
        {"18", 1},     {"20", 1},     {"10", 2},     {"0", 3},      {"none", 4},
        {"18/118", 5}, {"20/120", 5}, {"10/110", 6}, {"5", 7},      {"7", 8},
        {"5/105", 9},  {"7/107", 10}, {"22", 11},    {"22/122", 12}};
    for (const auto& [text, code] : codes)
        if (text == rate && code <= last) return code;
    throw std::runtime_error(fmt::format("Invalid Tax Value: {}", rate));
}

}  // namespace talvex
