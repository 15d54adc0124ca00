// Formats may come from a translator, so there is no input that may throw or read a wrong value.

#include <gtest/gtest.h>

#include <cstdint>
#include <limits>

#include "foundation/Format.h"

using namespace talvex;

namespace {

TEST(Format, FillsTheSystemsTexts) {
    const std::pair<std::string, std::string> cases[] = {
        {Format("%.2d.%.2d.%.4d", 5, 3, 2024), "05.03.2024"},
        {Format("%s %s (%x)", "Ошибка", "DCOM", std::int32_t{-2147024882}),
         "Ошибка DCOM (8007000E)"},
        {Format("%.2xh|%8x|0x%.4x", 10, 255, std::uint16_t{0xABC}), "0Ah|      FF|0x0ABC"},
        {Format("%-*s %*s|", std::size_t{6}, "Чай", 5, "№1"), "Чай       №1|"},
        {Format("%.*d", 14, 123456789012), "00123456789012"},
        {Format("%1:s %0:s %s", "a", "b"), "b a b"},
        {Format("%S %.2S %% 5%", "СКИДКА", "5.00"), "СКИДКА 5. % 5%"},
        {Format("%d %u", -7, std::int32_t{-1}), "-7 4294967295"},
        {Format("%.3d", -7), "-007"},
    };
    for (const auto& [shown, expected] : cases) EXPECT_EQ(shown, expected);
}

TEST(Format, RoundsSumsAsPeopleDo) {
    const std::pair<std::string, std::string> cases[] = {
        {Format("%.2f", Currency{123'450}), "12.35"},
        {Format("%.2f", Currency{-99'950}), "-10.00"},
        {Format("%.2f", Currency{std::numeric_limits<std::int64_t>::min()}), "-922337203685477.58"},
        {Format("%.2f", 0.125), "0.13"},
        {Format("%.2f", 2.675), "2.68"},
        {Format("%.2f", 1.00499999), "1.00"},
        {Format("%.2f", -0.001), "0.00"},
        {Format("%.0f", 9.5), "10"},
        {Format("%f", 3), "3.00"},
        {Format("%.6f", 1.5), "1.500000"},
    };
    for (const auto& [shown, expected] : cases) EXPECT_EQ(shown, expected);
}

TEST(Format, TakesWhatDoesNotFit) {
    const std::pair<std::string, std::string> cases[] = {
        {Format("%s %s", "one"), "one %s"},
        {Format("%9:s|%*s", "one", "two"), "%9:s|%*s"},
        {Format("%d %x", "text", 1.5), "text 1.5"},
        {Format("%q %commonappdata% %"), "%q %commonappdata% %"},
        {Format("%*d", -5, 1), "1"},
        {Format("%.2f", std::numeric_limits<double>::infinity()), "inf"},
    };
    for (const auto& [shown, expected] : cases) EXPECT_EQ(shown, expected);
    EXPECT_EQ(Format("%99999999999s", "").size(), 255u);
    EXPECT_EQ(Format("%.300f", std::numeric_limits<double>::denorm_min()).size(), 257u);
}

TEST(Format, TellsTranslationsThatFit) {
    EXPECT_TRUE(sameConversions("Тег %d: %s", "Tag %d: %s"));
    EXPECT_TRUE(sameConversions("%d из %s", "%1:s of %0:d"));
    EXPECT_TRUE(sameConversions("Скидка 5%", "5% off"));
    for (const char* wrong : {"Tag %s: %d", "Tag %d", "Tag %d: %s %s", "Tag", "Tag %d: %1:d"})
        EXPECT_FALSE(sameConversions("Тег %d: %s", wrong)) << wrong;
}

}  // namespace
