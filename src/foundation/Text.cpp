#include "foundation/Text.h"

#include <algorithm>
#include <charconv>

#include <talvex/client.h>

#include "foundation/DriverError.h"
#include "foundation/Format.h"

namespace talvex {

namespace {

bool startsCharacter(char byte) { return (byte & 0xC0) != 0x80; }

// Where this character begins; the end of a shorter text.
std::size_t offsetOf(std::string_view text, std::size_t character) {
    for (std::size_t i = 0; i < text.size(); ++i)
        if (startsCharacter(text[i]) && character-- == 0) return i;
    return text.size();
}

// Capital letters and how far behind each its small letter stands. With step 2 the two alternate.
struct Capitals {
    char16_t first, last;
    int toSmall;
    int step = 1;
};

constexpr Capitals capitals[] = {
    {u'A', u'Z', 0x20},     {0x00C0, 0x00D6, 0x20}, {0x00D8, 0x00DE, 0x20}, {0x0100, 0x012E, 1, 2},
    {0x0132, 0x0136, 1, 2}, {0x0139, 0x0147, 1, 2}, {0x014A, 0x0176, 1, 2}, {0x0178, 0x0178, -0x79},
    {0x0179, 0x017D, 1, 2}, {0x0400, 0x040F, 0x50}, {u'А', u'Я', 0x20},     {0x0460, 0x0480, 1, 2},
    {0x048A, 0x04BE, 1, 2}, {0x04C0, 0x04C0, 0x0F}, {0x04C1, 0x04CD, 1, 2}, {0x04D0, 0x052E, 1, 2},
    {0x0531, 0x0556, 0x30},
};

char16_t small(char16_t character) {
    for (const Capitals& row : capitals)
        if (character >= row.first && character <= row.last)
            return (character - row.first) % row.step
                       ? character
                       : static_cast<char16_t>(character + row.toSmall);
    return character;
}

char16_t capital(char16_t character) {
    for (const Capitals& row : capitals) {
        const int found = character - row.toSmall;
        if (found >= row.first && found <= row.last && (found - row.first) % row.step == 0)
            return static_cast<char16_t>(found);
    }
    return character;
}

std::string changed(std::string_view text, char16_t (*change)(char16_t)) {
    std::u16string characters = toUtf16(text);
    std::transform(characters.begin(), characters.end(), characters.begin(), change);
    return toUtf8(characters);
}

std::optional<std::string_view> fieldOf(std::string_view text, std::size_t index,
                                        std::string_view delimiters) {
    for (; index > 0; --index) {
        const std::size_t end = text.find_first_of(delimiters);
        if (end == std::string_view::npos) return std::nullopt;
        text.remove_prefix(end + 1);
    }
    return text.substr(0, text.find_first_of(delimiters));
}

bool isBlank(char character) { return static_cast<unsigned char>(character) <= ' '; }

}  // namespace

std::size_t lengthOf(std::string_view text) {
    return std::count_if(text.begin(), text.end(), startsCharacter);
}

std::string_view left(std::string_view text, std::size_t count) {
    return text.substr(0, offsetOf(text, count));
}

std::string_view right(std::string_view text, std::size_t count) {
    const std::size_t length = lengthOf(text);
    return count < length ? middle(text, length - count) : text;
}

std::string_view middle(std::string_view text, std::size_t first, std::size_t count) {
    return left(text.substr(offsetOf(text, first)), count);
}

std::string padLeft(std::string_view text, std::size_t width, char fill) {
    const std::size_t length = lengthOf(text);
    return std::string(width > length ? width - length : 0, fill).append(text);
}

std::string padRight(std::string_view text, std::size_t width) {
    const std::size_t length = lengthOf(text);
    return std::string(text).append(width > length ? width - length : 0, ' ');
}

std::string AddLeadingZeros(std::string_view text, std::size_t length) {
    return padLeft(left(text, length), length, '0');
}

std::string AddFinalSpaces(std::string_view text, std::size_t length) {
    return padRight(left(text, length), length);
}

std::vector<std::string_view> cutIntoLines(std::string_view text, std::size_t width) {
    std::vector<std::string_view> lines;
    do {
        lines.push_back(width ? left(text, width) : text);
        text.remove_prefix(lines.back().size());
    } while (!text.empty());
    return lines;
}

std::vector<std::string_view> linesOf(std::string_view text) {
    std::vector<std::string_view> lines;
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find_first_of("\r\n", start), text.size());
        lines.push_back(text.substr(start, end - start));
        start = end + (text.compare(end, 2, "\r\n") == 0 ? 2 : 1);
    }
    return lines;
}

std::string_view trimRight(std::string_view text) {
    while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
    return text;
}

std::string_view trim(std::string_view text) {
    while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
    return trimRight(text);
}

std::string_view Trim2(std::string_view text) {
    text = trim(text);
    return text.substr(0, text.find('\0'));
}

std::string toLower(std::string_view text) { return changed(text, small); }

std::string toUpper(std::string_view text) { return changed(text, capital); }

int compareIgnoringCase(std::string_view a, std::string_view b) {
    return toLower(a).compare(toLower(b));
}

std::string GetTableName(std::string_view text) {
    return toUpper(left(text, 1)) + toLower(middle(text, 1));
}

std::string_view GetString(std::string_view text, std::size_t index, std::string_view delimiters) {
    return fieldOf(text, index, delimiters).value_or(std::string_view());
}

int GetInteger(std::string_view text, std::size_t index, std::string_view delimiters) {
    const auto field = fieldOf(text, index, delimiters);
    if (!field) return 0;
    const auto number = textToInteger(*field);
    if (!number || *number != static_cast<int>(*number))
        RaiseError(result::OtherFailure, Format("'%s' is not a whole number", *field));
    return static_cast<int>(*number);
}

std::optional<std::int64_t> textToInteger(std::string_view text) {
    text = trim(text);
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    std::int64_t value = 0;
    const char* last = text.data() + text.size();
    const auto [end, error] = std::from_chars(text.data(), last, value);
    if (error != std::errc{} || end != last) return std::nullopt;
    return value;
}

}  // namespace talvex
