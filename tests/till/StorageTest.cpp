#include "TillFixture.h"

using emulator::Document;
using emulator::Form;
using emulator::Tag;
using emulator::times;

namespace {

class TillStorage : public TillFixture {
  protected:
    std::int64_t sum(const std::vector<Tag>& tags, int number) {
        std::int64_t total = 0;
        for (const Tag& tag : tags) total += tag.part(number).whole();
        return total;
    }
};

const std::string password = "1E000000";
const std::string noSum = "FFFFFFFFFF", none = "0000000000";

TEST_F(TillStorage, LivesFromRegistrationToItsEnd) {
    till.replaceStorage();
    EXPECT_EQ(says("E0" + password), "E0 02");
    const std::string owner =
        "373730313233343536372020"
        "3030303030303030303130313233343520202020"
        "0120";
    EXPECT_THAT(says("FF06" + password + owner), StartsWith("FF 06 00 01 00 00 00"));
    EXPECT_EQ(says("FF06" + password + owner), "FF 06 02") << "a registration stands for ever";
    EXPECT_EQ(till.setting(18, 1, 2), "7701234567");
    EXPECT_THAT(says("FF09" + password), StartsWith("FF 09 00 1A 0C 19 0C 00 37 37 30 31"));
    EXPECT_EQ(says("FF34" + password + owner + "04").substr(0, 20), "FF 34 00 02 00 00 00");
    EXPECT_EQ(says("FF41" + password), "FF 41 00");
    EXPECT_EQ(says("FF0C" + password + "B3040C00373730313233343536372020"), "FF 0C 00");
    says("E0" + password);
    EXPECT_EQ(says("FF3E" + password), "FF 3E 73") << "the shift is open";
    says("41" + password);
    EXPECT_THAT(says("FF3E" + password), StartsWith("FF 3E 00 05 00 00 00"));
    EXPECT_EQ(says("E0" + password), "E0 02");

    const std::vector<Document> documents = till.documents();
    ASSERT_EQ(documents.size(), 5);
    EXPECT_EQ(documents[2].form, Form::ShiftOpening);
    EXPECT_EQ(documents[2].content.part(1203).text(), "7701234567  ");
    EXPECT_EQ(documents[3].content.part(1203).number, 0) << "belongs to the other document";
    for (const Document& document : documents) EXPECT_GE(document.sign, 0x80000000);
}

TEST_F(TillStorage, KeepsReceiptsThatAddUp) {
    says("E0" + password);
    // 1.5 × 10.50, its sum left to the register; then a third of a marked packet.
    EXPECT_EQ(
        says("FF46" + password + "01 60E316000000 1A04000000" + noSum + noSum + "01010401 D7E0E9"),
        "FF 46 00");
    EXPECT_EQ(says("FF46" + password + "01 40420F000000 E803000000 E803000000" + noSum +
                   "02010401 D1FBF0"),
              "FF 46 00");
    EXPECT_EQ(says("FF4D" + password + "0D05010001 0E05010003"), "FF 4D 00");
    EXPECT_EQ(says("FF0C" + password + "F0030300612E62"), "FF 0C 00");
    till.refuseTag(1119);
    EXPECT_EQ(says("FF0C" + password + "5F040000"), "FF 0C 33");
    EXPECT_EQ(says("FF0C" + password + "F0030900612E62"), "FF 0C 33") << "longer than its data";
    // 25.75 less 75 kopecks, paid with 30.00 in cash.
    EXPECT_THAT(
        says("FF45" + password + "B80B000000" + times(15, none) + "4B" + times(6, none) + "01"),
        StartsWith("FF 45 00 F4 01 00 00 00 03 00 00 00"));

    const Document receipt = till.documents().back();
    const std::vector<Tag> items = receipt.content.all(1059);
    ASSERT_EQ(items.size(), 2);
    EXPECT_EQ(sum(items, 1043), 2500);
    EXPECT_EQ(receipt.content.part(1020).whole(), 2500);
    EXPECT_EQ(receipt.content.part(1031).whole(), 2500);
    EXPECT_EQ(receipt.content.part(1102).whole(), sum({items[0]}, 1200));
    EXPECT_EQ(receipt.content.part(1008).text(), "a.b");
    EXPECT_EQ(items[0].part(1030).text(), "Чай");
    EXPECT_EQ(items[0].part(1023).text(), "1.5");
    EXPECT_EQ(items[0].part(1293).number, 0);
    EXPECT_EQ(items[1].part(1294).whole(), 3);
    EXPECT_THAT(till.ledger(), HasSubstr("\n  1059\n    1030 Чай\n"));
}

TEST_F(TillStorage, CorrectsByBothRoads) {
    says("E0" + password);
    EXPECT_EQ(says("8D" + password + "80"), "8D 00 1E");
    EXPECT_THAT(says("10" + password), StartsWith("10 00 1E D3 03 88"));
    says("FF46" + password + "01 40420F000000 E803000000" + noSum + noSum + "00010401");
    EXPECT_THAT(
        says("FF45" + password + "E803000000" + times(15, none) + "00" + times(6, none) + "01"),
        StartsWith("FF 45 00 00 00 00 00 00 03 00 00 00"));
    says("FF35" + password);
    EXPECT_EQ(says("FF46" + password + "01 40420F000000 E803000000" + noSum + noSum + "00010401"),
              "FF 46 02");
    const std::string money =
        "D007000000"
        "E803000000"
        "E803000000";
    EXPECT_THAT(says("FF4A" + password + "0101" + money + times(9, none) + "01"),
                StartsWith("FF 4A 00 02 00 04 00 00 00"));
    EXPECT_EQ(says("FF4A" + password + "0101 D007000000" + times(11, none) + "01"), "FF 4A 45");
    EXPECT_EQ(till.documents().back().content.part(1173).whole(), 1);
    EXPECT_EQ(till.money(4224), 3000);
    EXPECT_EQ(till.money(241), 0) << "the drawer has long had that money";
}

TEST_F(TillStorage, CanBeReadPieceByPiece) {
    EXPECT_EQ(says("FF3B" + password), "FF 3B 08");
    EXPECT_THAT(says("FF3A" + password + "01000000"), StartsWith("FF 3A 00 01 00"));
    std::string data;
    EXPECT_THAT(says("10" + password), StartsWith("10 00 1E D3 03 01"));
    EXPECT_EQ(says("E0" + password), "E0 73");
    for (std::string piece; (piece = says("FF3B" + password)) != "FF 3B 08";)
        data += piece.substr(8);
    EXPECT_EQ(emulator::textOf(emulator::tagsIn(emulator::fromHex(data))),
              emulator::textOf(till.documents()[0].content.parts));
    says("E0" + password);
    EXPECT_EQ(says("FF3C" + password + "02000000"), "FF 3C 08") << "not sent yet";
    till.sendDocuments();
    EXPECT_THAT(says("FF3C" + password + "02000000"), EndsWith(" 02 00 00 00"));
}

}  // namespace
