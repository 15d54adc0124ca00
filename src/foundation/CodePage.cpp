#include "foundation/CodePage.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <span>

#include <talvex/client.h>

namespace talvex {

namespace {

// The characters of bytes 0x80 to 0xFF.
using UpperHalf = std::array<char16_t, 128>;

struct Letter {
    std::uint8_t byte;
    char16_t character;
};

constexpr UpperHalf with(std::initializer_list<Letter> letters, UpperHalf page) {
    for (const Letter& letter : letters) page[letter.byte - 0x80] = letter.character;
    return page;
}

// The page leaves 0x98 free; it stands for itself here, so that no byte is lost.
constexpr UpperHalf windows1251 = {
    0x0402, 0x0403, 0x201A, 0x0453, 0x201E, 0x2026, 0x2020, 0x2021, 0x20AC, 0x2030, 0x0409, 0x2039,
    0x040A, 0x040C, 0x040B, 0x040F, 0x0452, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
    0x0098, 0x2122, 0x0459, 0x203A, 0x045A, 0x045C, 0x045B, 0x045F, 0x00A0, 0x040E, 0x045E, 0x0408,
    0x00A4, 0x0490, 0x00A6, 0x00A7, 0x0401, 0x00A9, 0x0404, 0x00AB, 0x00AC, 0x00AD, 0x00AE, 0x0407,
    0x00B0, 0x00B1, 0x0406, 0x0456, 0x0491, 0x00B5, 0x00B6, 0x00B7, 0x0451, 0x2116, 0x0454, 0x00BB,
    0x0458, 0x0405, 0x0455, 0x0457, 0x0410, 0x0411, 0x0412, 0x0413, 0x0414, 0x0415, 0x0416, 0x0417,
    0x0418, 0x0419, 0x041A, 0x041B, 0x041C, 0x041D, 0x041E, 0x041F, 0x0420, 0x0421, 0x0422, 0x0423,
    0x0424, 0x0425, 0x0426, 0x0427, 0x0428, 0x0429, 0x042A, 0x042B, 0x042C, 0x042D, 0x042E, 0x042F,
    0x0430, 0x0431, 0x0432, 0x0433, 0x0434, 0x0435, 0x0436, 0x0437, 0x0438, 0x0439, 0x043A, 0x043B,
    0x043C, 0x043D, 0x043E, 0x043F, 0x0440, 0x0441, 0x0442, 0x0443, 0x0444, 0x0445, 0x0446, 0x0447,
    0x0448, 0x0449, 0x044A, 0x044B, 0x044C, 0x044D, 0x044E, 0x044F,
};

constexpr UpperHalf dos866 = {
    0x0410, 0x0411, 0x0412, 0x0413, 0x0414, 0x0415, 0x0416, 0x0417, 0x0418, 0x0419, 0x041A, 0x041B,
    0x041C, 0x041D, 0x041E, 0x041F, 0x0420, 0x0421, 0x0422, 0x0423, 0x0424, 0x0425, 0x0426, 0x0427,
    0x0428, 0x0429, 0x042A, 0x042B, 0x042C, 0x042D, 0x042E, 0x042F, 0x0430, 0x0431, 0x0432, 0x0433,
    0x0434, 0x0435, 0x0436, 0x0437, 0x0438, 0x0439, 0x043A, 0x043B, 0x043C, 0x043D, 0x043E, 0x043F,
    0x2591, 0x2592, 0x2593, 0x2502, 0x2524, 0x2561, 0x2562, 0x2556, 0x2555, 0x2563, 0x2551, 0x2557,
    0x255D, 0x255C, 0x255B, 0x2510, 0x2514, 0x2534, 0x252C, 0x251C, 0x2500, 0x253C, 0x255E, 0x255F,
    0x255A, 0x2554, 0x2569, 0x2566, 0x2560, 0x2550, 0x256C, 0x2567, 0x2568, 0x2564, 0x2565, 0x2559,
    0x2558, 0x2552, 0x2553, 0x256B, 0x256A, 0x2518, 0x250C, 0x2588, 0x2584, 0x258C, 0x2590, 0x2580,
    0x0440, 0x0441, 0x0442, 0x0443, 0x0444, 0x0445, 0x0446, 0x0447, 0x0448, 0x0449, 0x044A, 0x044B,
    0x044C, 0x044D, 0x044E, 0x044F, 0x0401, 0x0451, 0x0404, 0x0454, 0x0407, 0x0457, 0x040E, 0x045E,
    0x00B0, 0x2219, 0x00B7, 0x221A, 0x2116, 0x00A4, 0x25A0, 0x00A0,
};

// Registers with Armenian firmware alternate capital and small letters.
constexpr UpperHalf armenian = [] {
    UpperHalf page{};
    for (int i = 0; i < 0x20; ++i) page[i] = static_cast<char16_t>(0x80 + i);
    for (int i = 0; i < 0x10; ++i) page[0x20 + i] = static_cast<char16_t>(0x0531 + i);
    for (int i = 0; i < 39; ++i) {
        page[0x32 + 2 * i] = static_cast<char16_t>(0x0531 + i);
        page[0x33 + 2 * i] = static_cast<char16_t>(0x0561 + i);
    }
    return with({{0xA5, 0x0535}, {0xB0, 0x00B0}, {0xB1, 0x055E}}, page);
}();

constexpr UpperHalf kazakh = [] {
    UpperHalf page = windows1251;
    std::fill(page.begin(), page.begin() + 0x40, u'?');
    return with(
        {
            {0x80, 0x0402}, {0x81, 0x0403}, {0x83, 0x0453}, {0x8A, 0x0409}, {0x8C, 0x040A},
            {0x8D, 0x049A}, {0x8E, 0x04BA}, {0x9A, 0x0459}, {0x9C, 0x0492}, {0x9D, 0x049B},
            {0x9E, 0x04BB}, {0xA0, 0x0496}, {0xA1, 0x04B0}, {0xA2, 0x04B1}, {0xA3, 0x04D8},
            {0xA5, 0x04E8}, {0xA8, 0x0401}, {0xAA, 0x0492}, {0xAF, 0x04AE}, {0xB4, 0x04E9},
            {0xB8, 0x0451}, {0xB9, 0x2116}, {0xBA, 0x0493}, {0xBC, 0x04D9}, {0xBD, 0x04A2},
            {0xBE, 0x04A3}, {0xBF, 0x04AF},
        },
        page);
}();

constexpr UpperHalf turkmen = with(
    {
        {0x80, 0x00C7},
        {0x81, 0x00E7},
        {0x84, 0x011E},
        {0x85, 0x011F},
        {0x86, 0x00C4},
        {0x87, 0x00E4},
        {0x8C, 0x017D},
        {0x8D, 0x017E},
        {0x8E, 0x0147},
        {0x8F, 0x0148},
        {0x9C, 0x00D6},
        {0x9D, 0x00F6},
        {0x9E, 0x00DC},
        {0x9F, 0x00FC},
        {0xA1, 0x00DD},
        {0xA2, 0x00FD},
        {0xBD, 0x015E},
        {0xBE, 0x015F},
    },
    windows1251);

// Letters whose way to the register is not the way back.
constexpr Letter toDos866[] = {{',', 0x201A}, {',', 0x2019}, {'j', 0x0405}, {'s', 0x0455}};
constexpr Letter toArmenian[] = {{0x3A, 0x0589}, {0x60, 0x055A}, {0xA8, 0x0587}, {0xAA, 0x055D},
                                 {0xAF, 0x055C}, {0x00, 0x0559}, {0x00, 0x055B}, {0x00, 0x055F},
                                 {0x00, 0x058A}, {'?', 0x0557}};
constexpr Letter toKazakh[] = {
    {0x53, 0x0405}, {0x49, 0x0406}, {0x50, 0x0408}, {0x73, 0x0455}, {0x69, 0x0456}, {0x6A, 0x0458},
};

std::uint8_t lowByte(char16_t character) { return static_cast<std::uint8_t>(character); }
bool within(char16_t character, char16_t first, char16_t last) {
    return character >= first && character <= last;
}

struct Page {
    const UpperHalf& upper;
    std::span<const Letter> toRegister;
    std::uint8_t (*other)(char16_t character);  // for what the page does not have
};

std::uint8_t toByte(char16_t character, const Page& page) {
    if (character < 0x80) return lowByte(character);
    for (const Letter& letter : page.toRegister)
        if (letter.character == character) return letter.byte;
    // From the end: where a page has a letter twice, registers expect the higher byte.
    const auto found = std::find(page.upper.rbegin(), page.upper.rend(), character);
    if (found == page.upper.rend()) return page.other(character);
    return static_cast<std::uint8_t>(0xFF - (found - page.upper.rbegin()));
}

constexpr Page ansi = {windows1251, {}, [](char16_t) -> std::uint8_t { return '?'; }};
std::uint8_t ansiByte(char16_t character) { return toByte(character, ansi); }

std::uint8_t otherThanArmenian(char16_t character) {
    return within(character, 0x0530, 0x058F) ? '?' : lowByte(character);
}
std::uint8_t otherThanKazakh(char16_t character) {
    return within(character, 0x0400, 0x04EF) ? '?' : lowByte(character);
}

const Page& pageOf(CodePage page) {
    static constexpr Page pages[] = {
        ansi,
        {dos866, toDos866, ansi.other},
        {armenian, toArmenian, otherThanArmenian},
        {windows1251, {}, lowByte},
        {kazakh, toKazakh, otherThanKazakh},
        {turkmen, {}, ansiByte},
        {dos866, {}, ansi.other},
    };
    return pages[static_cast<std::size_t>(page)];
}

bool isAccent(char16_t character) { return within(character, 0x0300, 0x036F); }

// Some systems write "й" as "и" and a breve. No page has accents of their own: one that makes no
// letter of any page is dropped.
void compose(std::u16string& text) {
    struct Composed {
        char16_t base, accent, letter;
    };
    static constexpr Composed letters[] = {
        {u'A', 0x0308, u'Ä'}, {u'C', 0x0327, u'Ç'}, {u'O', 0x0308, u'Ö'}, {u'U', 0x0308, u'Ü'},
        {u'Y', 0x0301, u'Ý'}, {u'a', 0x0308, u'ä'}, {u'c', 0x0327, u'ç'}, {u'o', 0x0308, u'ö'},
        {u'u', 0x0308, u'ü'}, {u'y', 0x0301, u'ý'}, {u'G', 0x0306, u'Ğ'}, {u'g', 0x0306, u'ğ'},
        {u'N', 0x030C, u'Ň'}, {u'n', 0x030C, u'ň'}, {u'S', 0x0327, u'Ş'}, {u's', 0x0327, u'ş'},
        {u'Z', 0x030C, u'Ž'}, {u'z', 0x030C, u'ž'}, {u'Е', 0x0308, u'Ё'}, {u'Г', 0x0301, u'Ѓ'},
        {u'І', 0x0308, u'Ї'}, {u'К', 0x0301, u'Ќ'}, {u'У', 0x0306, u'Ў'}, {u'И', 0x0306, u'Й'},
        {u'и', 0x0306, u'й'}, {u'е', 0x0308, u'ё'}, {u'г', 0x0301, u'ѓ'}, {u'і', 0x0308, u'ї'},
        {u'к', 0x0301, u'ќ'}, {u'у', 0x0306, u'ў'},
    };
    std::size_t end = 0;
    for (const char16_t character : text) {
        if (!isAccent(character)) {
            text[end++] = character;
            continue;
        }
        for (const Composed& letter : letters)
            if (end > 0 && letter.base == text[end - 1] && letter.accent == character) {
                text[end - 1] = letter.letter;
                break;
            }
    }
    text.resize(end);
}

}  // namespace

CodePage devicePage(int setting) {
    switch (setting) {
        case 2:
            return CodePage::Armenian;
        case 3:
            return CodePage::ArmenianBytes;
        case 4:
            return CodePage::Kazakh;
        case 5:
            return CodePage::Turkmen;
        default:
            return AnsiPage;
    }
}

Bytes encode(std::string_view text, CodePage codePage) {
    std::u16string characters = toUtf16(text);
    if (std::any_of(characters.begin(), characters.end(), isAccent)) compose(characters);
    const Page& page = pageOf(codePage);
    Bytes bytes;
    bytes.reserve(characters.size());
    for (const char16_t character : characters) {
        // A character beyond the first 65536 takes two places here and is one "?".
        if (within(character, 0xDC00, 0xDFFF)) continue;
        bytes.push_back(within(character, 0xD800, 0xDBFF) ? '?' : toByte(character, page));
    }
    return bytes;
}

std::string decode(ByteView bytes, CodePage codePage) {
    const UpperHalf& upper = pageOf(codePage).upper;
    std::u16string characters(bytes.size(), u'\0');
    std::transform(bytes.begin(), bytes.end(), characters.begin(), [&](std::uint8_t byte) {
        return byte < 0x80 ? char16_t{byte} : upper[byte - 0x80];
    });
    return toUtf8(characters);
}

}  // namespace talvex
