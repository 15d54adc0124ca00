#include "TillFixture.h"

using emulator::Tape;

namespace {

class TillSales : public TillFixture {
  protected:
    TillSales() { says("E0 1E000000"); }
};

TEST_F(TillSales, AddUpToTheKopeck) {
    EXPECT_EQ(says("80 1E000000 F501000000 6500000000 01 01000000", "Хлеб"), "80 00 1E");
    EXPECT_EQ(says("89 1E000000"), "89 00 1E 33 00 00 00 00") << "0.501 of 1.01 is 0.51";
    says("80 1E000000 B80B000000 4D01000000 02 02000000", "Чай");  // 3 × 3.33 = 9.99
    EXPECT_EQ(says("86 1E000000 3200000000 00000000", ""), "86 00 1E");
    EXPECT_EQ(till.money(0), 51);
    EXPECT_EQ(till.money(4), 999);
    EXPECT_EQ(till.money(64), 50);
    // 10.50 less 0.50 less 10 % is 9.00; paid with 10.00 in cash and 1.00 by card.
    EXPECT_EQ(says("85 1E000000 E803000000 6400000000 0000000000 0000000000 E803 00000000", ""),
              "85 00 1E C8 00 00 00 00");
    EXPECT_EQ(till.money(241), 800);
    EXPECT_EQ(till.money(121 + 72), 800);
    EXPECT_EQ(till.money(121 + 76), 100);
    EXPECT_EQ(till.money(121 + 64), 150);
    EXPECT_EQ(till.money(121 + 88) + till.money(121 + 92), 900) << "the discount lies on items";
    EXPECT_EQ(till.money(121 + 104), 7);   // 0.44 × 20 / 120
    EXPECT_EQ(till.money(121 + 108), 78);  // 8.56 × 10 / 110
    EXPECT_THAT(till.tape(), HasSubstr("Хлеб\n"
                                       "                    0.501 X 1.01\n"
                                       "01                         =0.51\n"));
    EXPECT_THAT(till.tape(), HasSubstr("ИТОГ                       =9.00\n"
                                       "НАЛИЧНЫМИ                 =10.00\n"
                                       "КАРТОЙ                     =1.00\n"
                                       "СДАЧА                      =2.00\n"));
}

TEST_F(TillSales, RefuseWhatWouldLoseMoney) {
    const std::string tea = "E803000000 E803000000 01 00000000";  // one for 10.00
    const std::string nothing = "0000000000 0000000000 0000000000 0000 00000000";
    struct Case {
        const char* code;
        std::string fields;
        const char* refusal;
    };
    const Case cases[] = {
        {"85", "E803000000" + nothing, "55"},  // no receipt is open
        {"82", tea, ""},
        {"80", tea, "49"},                     // a return is open
        {"85", "E803000000" + nothing, "46"},  // the drawer is empty
        {"88", "", ""},
        {"80", tea, ""},
        {"80", "E803000000 FFFFFFFFFF 01 00000000", "61"},  // a negative price
        {"80", "0000000000 E803000000 01 00000000", "62"},
        {"80", "E803000000 E803000000 11 00000000", "63"},
        {"84", "D007000000 E803000000 01 00000000", "65"},  // two back where one was sold
        {"86", "E903000000 00000000", "5A"},
        {"85", "E703000000" + nothing, "45"},
        {"85", "0000000000 E903000000 0000000000 0000000000 0000 00000000", "4D"},
        {"41", "", "4A"},
        {"84", tea, ""},
        {"85", "E803000000" + nothing, "8E"},
    };
    for (const auto& [code, fields, refusal] : cases) {
        const std::string command = std::string(code) + " 1E000000" + fields;
        const std::string answer = fields.empty() ? says(command) : says(command, "Чай");
        EXPECT_EQ(answer.substr(3), *refusal ? refusal : "00 1E") << command;
    }
    EXPECT_EQ(says("88 05000000"), "88 59") << "another operator";
    EXPECT_EQ(till.money(241), 0);
}

TEST_F(TillSales, EndWithTheShift) {
    says("50 1E000000 8813000000");
    EXPECT_EQ(says("51 1E000000 8913000000"), "51 46");
    till.passTime(std::chrono::hours(24));
    EXPECT_EQ(says("8D 1E000000 00"), "8D 4E");
    EXPECT_EQ(till.money(242), 5000);
    EXPECT_EQ(says("41 1E000000"), "41 00 1E");
    EXPECT_EQ(till.money(242), 0);
    EXPECT_EQ(till.money(241), 5000);
    EXPECT_EQ(says("8D 1E000000 00"), "8D 3D");
    EXPECT_THAT(says("10 1E000000"), StartsWith("10 00 1E D3 03 04 00"));
}

TEST_F(TillSales, WaitForThePrinter) {
    till.printingTakes(2);
    says("40 1E000000");
    EXPECT_EQ(says("40 1E000000"), "40 50");
    EXPECT_THAT(says("10 1E000000"), StartsWith("10 00 1E D3 03 02 05"));
    EXPECT_THAT(says("10 1E000000"), StartsWith("10 00 1E D3 03 02 00"));
    till.runOutOfPaper();
    EXPECT_EQ(says("41 1E000000"), "41 00 1E");
    EXPECT_THAT(says("10 1E000000"), StartsWith("10 00 1E 51 03 04 02"));
    says("10 1E000000");
    EXPECT_EQ(says("E0 1E000000"), "E0 6B");
    till.loadPaper();
    EXPECT_EQ(says("E0 1E000000"), "E0 58");
    EXPECT_EQ(says("B0 1E000000"), "B0 00 1E");
    EXPECT_EQ(says("E0 1E000000"), "E0 00 1E");
}

}  // namespace
