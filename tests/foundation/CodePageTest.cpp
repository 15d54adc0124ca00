// What a register prints is decided here: the bytes are those that its character generator has.

#include <gtest/gtest.h>

#include <numeric>

#include "foundation/CodePage.h"

using namespace talvex;

namespace {

Bytes allBytes() {
    Bytes bytes(256);
    std::iota(bytes.begin(), bytes.end(), std::uint8_t{0});
    return bytes;
}

TEST(CodePage, KeepsEveryByteOnItsWayThroughText) {
    for (const CodePage page :
         {CodePage::Windows1251, CodePage::Dos866, CodePage::ArmenianBytes, CodePage::Turkmen})
        EXPECT_EQ(encode(decode(allBytes(), page), page), allBytes()) << static_cast<int>(page);
}

struct Coded {
    const char* text;
    CodePage page;
    Bytes bytes;
    const char* back = nullptr;  // where it is not the same text
};

TEST(CodePage, GivesTheBytesOfTheRegister) {
    const Coded cases[] = {
        {"Ёлка №1", CodePage::Windows1251, {0xA8, 0xEB, 0xEA, 0xE0, ' ', 0xB9, '1'}},
        {"Ёлка №1", CodePage::Dos866, {0xF0, 0xAB, 0xAA, 0xA0, ' ', 0xFC, '1'}},
        {"‚’Ѕѕ", CodePage::Dos866, {',', ',', 'j', 's'}, ",,js"},
        {"ԱՖաֆ", CodePage::Armenian, {0xB2, 0xFC, 0xB3, 0xFD}},
        {"և։՞", CodePage::Armenian, {0xA8, 0x3A, 0xB1}, "Թ:՞"},
        {"°é", CodePage::Armenian, {0xB0, 0xE9}, "°ռ"},
        {"І²A", CodePage::ArmenianBytes, {0xB2, 0xB2, 'A'}, "ІІA"},
        {"Қазақ Әәі№",
         CodePage::Kazakh,
         {0x8D, 0xE0, 0xE7, 0xE0, 0x9D, ' ', 0xA3, 0xBC, 0x69, 0xB9},
         "Қазақ Әәi№"},
        {"ҒЎ", CodePage::Kazakh, {0xAA, '?'}, "Ғ?"},
        {"Çäý Ж№", CodePage::Turkmen, {0x80, 0x87, 0xA2, ' ', 0xC6, 0xB9}},
        {"中😀ä", CodePage::Windows1251, {'?', '?', '?'}, "???"},
    };
    for (const Coded& c : cases) {
        EXPECT_EQ(encode(c.text, c.page), c.bytes) << c.text;
        EXPECT_EQ(decode(c.bytes, c.page), c.back ? c.back : c.text);
    }
}

TEST(CodePage, JoinsLettersWithTheirAccents) {
    EXPECT_EQ(encode("чай", AnsiPage), encode("чаи\u0306", AnsiPage));
    EXPECT_EQ(encode("çay", CodePage::Turkmen), encode("c\u0327ay", CodePage::Turkmen));
    EXPECT_EQ(encode("замок", AnsiPage), encode("\u0301за\u0301мо\u0301к", AnsiPage));
}

}  // namespace
