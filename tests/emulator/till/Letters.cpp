/*
 * Translates texts between the one-byte pages of the register and UTF-8. Single bytes become
 * letters through tables and ranges, and the way back uses maps built from that same translation,
 * so the two directions cannot drift apart. Texts are cut and counted by letters, which relies on
 * telling the first byte of a UTF-8 letter from those that continue it.
 */
#include "emulator/till/Letters.h"

#include <algorithm>
#include <map>
#include <string_view>

namespace emulator {

namespace {

// Bytes 80 to BF of page 1251. Letters from "А" to "я" fill the rest.
constexpr std::u32string_view signs1251 =
    U"ЂЃ‚ѓ„…†‡€‰Љ‹ЊЌЋЏђ‘’“”•–—\u0098™љ›њќћџ\u00A0ЎўЈ¤Ґ¦§Ё©Є«¬\u00AD®Ї°±Ііґµ¶·ё№є»јЅѕї";

// Bytes B0 to DF and F0 to FF of page 866. Letters stand around the first row.
constexpr std::u32string_view frames866 = U"░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀";
constexpr std::u32string_view signs866 = U"ЁёЄєЇїЎў°∙·√№¤■\u00A0";

// The tables are indexed without a bounds check, so a lost or doubled sign must stop the build. It
// would also shift every sign after it.
static_assert(signs1251.size() == 64 && frames866.size() == 48 && signs866.size() == 16);

char32_t letterOf(std::uint8_t byte, Letters page) {
    if (byte < 0x80) return byte;
    // Unicode keeps the 64 letters from "А" to "я" in one row, so an offset is enough: 0xC0 gives
    // "А" and 0xFF gives "я".
    if (page == Letters::Till)
        return byte < 0xC0 ? signs1251[byte - 0x80] : U'А' + char32_t{byte} - 0xC0;
    // On this page the frames split the row of letters: 0x80 to 0xAF are "А" to "п", and 0xE0 goes
    // on with "р".
    if (byte < 0xB0) return U'А' + char32_t{byte} - 0x80;
    if (byte < 0xE0) return frames866[byte - 0xB0];
    if (byte < 0xF0) return U'р' + char32_t{byte} - 0xE0;
    return signs866[byte - 0xF0];
}

// Register texts need no letter beyond three bytes.
void append(std::string& text, char32_t letter) {
    if (letter < 0x80) {
        text += static_cast<char>(letter);
        return;
    }
    // Two bytes carry 5 and 6 bits: "А", U+0410, becomes D0 90. The sign "№", U+2116, needs three
    // and becomes E2 84 96.
    if (letter < 0x800) {
        text += static_cast<char>(0xC0 | letter >> 6);
    } else {
        text += static_cast<char>(0xE0 | letter >> 12);
        text += static_cast<char>(0x80 | (letter >> 6 & 0x3F));
    }
    text += static_cast<char>(0x80 | (letter & 0x3F));
}

// In UTF-8 the bytes that continue a letter have the top bits 10.
bool beginsLetter(char c) { return (c & 0xC0) != 0x80; }

std::map<std::string, std::uint8_t> alphabet(Letters page) {
    std::map<std::string, std::uint8_t> bytes;
    // Counts down, so that the lowest byte would win if two gave the same letter. Zero is left out
    // because it ends a text.
    for (int byte = 0xFF; byte > 0; --byte) {
        std::string letter;
        append(letter, letterOf(static_cast<std::uint8_t>(byte), page));
        bytes[letter] = static_cast<std::uint8_t>(byte);
    }
    return bytes;
}

}  // namespace

std::string textOf(const Bytes& bytes, Letters page) {
    std::string text;
    for (const std::uint8_t byte : bytes) {
        if (byte == 0) break;
        append(text, letterOf(byte, page));
    }
    return text;
}

Bytes bytesOf(const std::string& text, Letters page) {
    // Built once, at the first call. Their order must be that of the enumeration, whose value is
    // the index.
    static const std::map<std::string, std::uint8_t> alphabets[] = {alphabet(Letters::Till),
                                                                    alphabet(Letters::Storage)};
    const auto& known = alphabets[static_cast<int>(page)];
    Bytes bytes;
    for (std::size_t start = 0, end = 0; start < text.size(); start = end) {
        // Takes at least one byte, so the loop moves on even if the text begins in the middle of a
        // letter. An unknown letter gives one "?", however many bytes it has.
        for (end = start + 1; end < text.size() && !beginsLetter(text[end]);) ++end;
        const auto letter = known.find(text.substr(start, end - start));
        bytes.push_back(letter == known.end() ? '?' : letter->second);
    }
    return bytes;
}

Bytes padded(const std::string& text, std::size_t width) {
    Bytes bytes = bytesOf(text, Letters::Till);
    // Also cuts a text that is too long, so the result has exactly this width.
    bytes.resize(width, ' ');
    return bytes;
}

std::size_t letterCount(const std::string& text) {
    return static_cast<std::size_t>(std::count_if(text.begin(), text.end(), beginsLetter));
}

// Stops where the letter after the wanted ones begins, so no letter is cut in half. The count goes
// down only at first bytes: with 2, "Чек" gives "Че". A shorter text comes back whole.
std::string firstLetters(const std::string& text, std::size_t count) {
    const auto end = std::find_if(text.begin(), text.end(),
                                  [&](char c) { return beginsLetter(c) && count-- == 0; });
    return std::string(text.begin(), end);
}

}  // namespace emulator
