#include "TillFixture.h"

namespace {

class TillTables : public TillFixture {};

TEST_F(TillTables, DescribeAndKeepFields) {
    EXPECT_THAT(says("2D 1E000000 02"), EndsWith("20 20 1E 00 02"));
    EXPECT_THAT(says("2E 1E000000 02 01"), EndsWith("20 20 00 04 00 00 00 00 FF E0 F5 05"))
        << "a number up to 99999999";
    EXPECT_EQ(says("1E 1E000000 18 0100 01 C0E2F2EEECE0F2000000000000000000000000 00"), "1E 00");
    EXPECT_EQ(till.setting(24, 1, 1), "Автомат");
    EXPECT_THAT(says("1F 1E000000 18 0100 01"), StartsWith("1F 00 C0 E2 F2 EE EC E0 F2 00"));
}

TEST_F(TillTables, RefuseWhatDoesNotFit) {
    const std::pair<const char*, const char*> cases[] = {
        {"2D 1E000000 1A", "2D 5D"},               // no such table
        {"2E 1E000000 05 02", "2E 33"},            // no such field
        {"1F 1E000000 05 1100 01", "1F 33"},       // no such row
        {"1E 1E000000 08 0100 17 08", "1E 33"},    // above the highest
        {"1E 1E000000 08 0100 17 0100", "1E 33"},  // too long
        {"1E 1E000000 12 0100 05 01", "1E 7A"},    // only a registration writes it
        {"1E 01000000 08 0100 17 01", "1E 4F"},    // a cashier
        {"1F 01000000 02 1E00 01", "1F 4F"},       // a cashier asks for passwords
        {"2D 1E00", "2D 33"},
    };
    for (const auto& [command, answer] : cases) EXPECT_EQ(says(command), answer) << command;
}

TEST_F(TillTables, DecideWhichPasswordIsAccepted) {
    EXPECT_EQ(says("13 05000000"), "13 00 05");
    EXPECT_EQ(says("1E 1E000000 02 1E00 01 D2040000"), "1E 00");
    EXPECT_EQ(says("13 1E000000"), "13 4F");
    EXPECT_EQ(says("13 D2040000"), "13 00 1E");
}

}  // namespace
