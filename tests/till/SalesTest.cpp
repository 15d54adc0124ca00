#include <random>

#include "TillFixture.h"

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

TEST_F(TillSales, AddUpInEveryMixture) {
    std::mt19937 chance(20);
    const auto sum = [&](int most) {
        emulator::Bytes bytes;
        emulator::append(bytes, 1 + chance() % most, 5);
        return emulator::toHex(bytes);
    };
    for (int receipt = 0; receipt < 200; ++receipt) {
        std::string last;
        for (std::size_t items = 1 + chance() % 5; items > 0; --items) {
            last = " 1E000000" + sum(5000) + sum(9999) + "03 01000000";
            says("80" + last, "Чай");
        }
        const std::string adjustment = sum(300) + "00000000";
        if (chance() % 2) says("86 1E000000" + adjustment, "");
        if (chance() % 2) says("87 1E000000" + adjustment, "");
        if (chance() % 3 == 0) says("84" + last, "Чай");
        const std::string percent = chance() % 2 ? "F401" : "0CFE";  // 5 % off or added
        const std::string paid = "00E1F50500 0000000000 0000000000 0000000000";
        says("85 1E000000" + paid + percent + "00000000", "");
        says("88 1E000000");  // what the storno has left empty
    }

    std::int64_t total = 0;
    for (const emulator::Document& document : till.documents()) {
        if (document.form != emulator::Form::Receipt) continue;
        std::int64_t items = 0;
        for (const emulator::Tag& item : document.content.all(1059)) {
            EXPECT_GE(item.part(1043).whole(), 0);
            items += item.part(1043).whole();
        }
        EXPECT_EQ(items, document.content.part(1020).whole());
        total += items;
    }
    EXPECT_GT(total, 0);
    EXPECT_EQ(till.money(241), total);
    EXPECT_EQ(till.money(121 + 8) - till.money(121 + 64) + till.money(121 + 68), total);
    EXPECT_EQ(till.money(121 + 88), total);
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
