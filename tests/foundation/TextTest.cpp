/*
 * Checks text functions that count characters of UTF-8 strings instead of bytes, change the case
 * of letters beyond ASCII and pick fields out of a line. The edge cases are counts larger than the
 * text, empty input and numbers that do not fit.
 */
#include <gmock/gmock.h>

#include "foundation/DriverError.h"
#include "foundation/Text.h"

using namespace talvex;
using testing::ElementsAre;

namespace {

TEST(Text, CountsCharacters) {
    // These are 11 bytes but 6 characters: a Cyrillic letter takes two bytes and № takes three.
    EXPECT_EQ(lengthOf("Чек №1"), 6u);
    EXPECT_EQ(left("Чек №1", 5), "Чек №");
    EXPECT_EQ(right("Чек №1", 2), "№1");
    EXPECT_EQ(right("Чек", 5), "Чек");
    EXPECT_EQ(middle("Чек №1", 4, 1), "№");
    EXPECT_EQ(middle("Чек", 4), "");
    EXPECT_EQ(padLeft("Чек", 5) + padRight("Чек", 5) + "|", "  ЧекЧек  |");
    // The width is exact, so a text that is too long loses its end: 12345 becomes 1234.
    EXPECT_EQ(AddLeadingZeros("77", 4) + AddLeadingZeros("12345", 4), "00771234");
    EXPECT_EQ(AddFinalSpaces("Чек", 4) + AddFinalSpaces("Чеки", 3), "Чек Чек");
    EXPECT_THAT(cutIntoLines("Молоко", 4), ElementsAre("Моло", "ко"));
    EXPECT_THAT(cutIntoLines("", 4), ElementsAre(""));
    EXPECT_THAT(cutIntoLines("Чек", 0), ElementsAre("Чек"));
}

TEST(Text, KnowsTheCaseOfEveryPagesLetters) {
    const std::string capitals = "AZÄÝÿŇŽĞŞ ЯЁЇЎҚӘӨҺ ԱՖ 1×ß";
    const std::string small = "azäýÿňžğş яёїўқәөһ աֆ 1×ß";
    EXPECT_EQ(toLower(capitals), small);
    EXPECT_EQ(toUpper(small), "AZÄÝŸŇŽĞŞ ЯЁЇЎҚӘӨҺ ԱՖ 1×ß");
    EXPECT_EQ(compareIgnoringCase("Ёлка", "ёЛКА"), 0);
    EXPECT_LT(compareIgnoringCase("Б", "в"), 0);
    EXPECT_EQ(GetTableName("ТИП И РЕЖИМ КАССЫ"), "Тип и режим кассы");
    EXPECT_EQ(GetTableName(""), "");
}

TEST(Text, TrimsAndSplitsIntoFields) {
    using namespace std::string_view_literals;
    EXPECT_EQ(Trim2("  AB\0CD"sv), "AB");
    EXPECT_EQ(trim("\t\r\n"), "");

    constexpr std::string_view fields = "12.50;;3,x";
    EXPECT_EQ(GetString(fields, 0, ";,"), "12.50");
    EXPECT_EQ(GetString(fields, 1, ";,"), "");
    EXPECT_EQ(GetInteger(fields, 2, ";,"), 3);
    EXPECT_EQ(GetInteger(fields, 9, ";,"), 0);
    // Only a field past the last one counts as 0. These three exist, but 12.50, an empty text and
    // x are no integers.
    for (const int wrong : {0, 1, 3}) EXPECT_THROW(GetInteger(fields, wrong, ";,"), EDriverError);
    // This is 2^32 + 1, which would pass for 1 if it were cut to 32 bits.
    EXPECT_THROW(GetInteger("4294967297", 0, ";"), EDriverError);
}

}  // namespace
