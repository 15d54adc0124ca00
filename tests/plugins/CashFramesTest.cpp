// The frames of both versions of CashControl, also those that the driver does not send.

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "plugins/receipt_export/CashControlFrame.h"
#include "plugins/receipt_export/CashFrames.h"

using namespace talvex;

namespace {

// Fills one record, turns it into frames of both versions with ParamsToFrame and compares them as
// text. FrameToParams then turns a frame back into a record, and must throw on a damaged one. The
// record is const and shared by the tests, so every expected string can be checked against it:
// money counts ten-thousandths (502'500 is 50.25), quantities count thousandths (-1500 is -1.500),
// and the date 45'382.5 is noon of 31 March 2024.
const TCashFieldsRec full = [] {
    TCashFieldsRec fields;
    fields.ModelID = "4", fields.CashRegisterID = "00001234", fields.ECRDateTime = {45'382.5};
    fields.CashierID = 1, fields.CashierName = "Иванова", fields.ErrorCode = 7;
    fields.DocumentType = "2", fields.DocumentNumber = "42", fields.FiscalDeviceID = "7701234567";
    fields.ShiftNumber = 5, fields.FiscalDocNumber = 43;
    fields.GoodsName = "Чай", fields.GoodsPrice = {502'500}, fields.GoodsQuant = {-1500};
    fields.GoodsAmount = {-753'800}, fields.Amount = {12'345'000}, fields.DiscountAmount = {100};
    fields.Payment = {1'000'000}, fields.Payback = {5'000}, fields.PayType = 1;
    fields.CashAmount = {70'000}, fields.Tax = {60'000}, fields.TaxDescription = "НДС";
    fields.Text = "Спасибо", fields.TextLength = 7;
    fields.SaleCount = 3, fields.AllReturn = {10'000};
    return fields;
}();

struct Row {
    int event;
    const char* fields;  // behind the header
};

// Only the part before the asterisk is compared, so the checksum plays no part here. What differs
// between the versions comes in as start and cashier: 1.31 puts the cashier's name in quotes, 211
// does not and adds its own number after #CREP.
void expectFrames(const CashFrames& frames, const char* start, const char* cashier,
                  std::initializer_list<Row> rows) {
    for (const auto& [event, fields] : rows) {
        const std::string frame = ParamsToFrame(frames, event, full);
        EXPECT_EQ(frame.substr(0, frame.find('*')),
                  fmt::format("{}{};\"KELMOR\";4;;00001234;31032024120000;1;{};1;{}", start, event,
                              cashier, fields));
    }
}

TEST(CashFrames, HaveTheirFieldsInOrder) {
    expectFrames(TCashFrame_1_31, "#CREP;", "\"Иванова\"",
                 {
                     {1003, "7"},
                     {2006, "2;42;-1;;;\"Чай\";50.25;-1.500;;1234.50;;;;;0.01;7"},
                     {2015, "2;42;1234.50;0.01;7"},
                     {2027, "2;42;1234.50;;;0.01;7"},
                     {3000, "2;42;7"},
                     {3001, "2;42;1;7.00;7"},
                 });
    // DocumentNumber, 42 in the record, appears in none of these frames. The quantity has three
    // decimals in 2003 (-1.500) but two in 2032 (-1.50).
    expectFrames(
        TCashFrame211, "#CREP;211;", "Иванова",
        {
            {1001, "7"},
            {1007, "5;7"},
            {2000, "2;;;7701234567;5;;7"},
            {2003, "2;;;-1;;;Чай;-1.500;-75.38;810;1234.50;0;;0.00;0.01;7"},
            {2024, "2;;;810;1234.50;0.01;1;0;;;0;;;100.00;7"},
            {2025, "2;;;1;;7"},
            {2026, "2;5;;;7701234567;43;1;7"},
            {2031, "2;;;810;1234.50;0.01;0.50;7"},
            {2032, "2;;;-1;;;Чай;50.25;-1.50;-75.38;6.00;НДС;810;1234.50;7"},
            {2037, "2;;;6.00;НДС;810;1234.50;7"},
            {3002, "2;;;7701234567;43;1;810;7.00;7"},
            {4040, "2;;;7701234567;43;1;810;0.00;0.00;0.00;0.00;0;0;3;0;0;0;0.00;0.00;1.00;7"},
            {5000, "2;;;0;0;;;;0;7"},
            {9002, ";;;7"},
        });
    // 9001 has no cashier in its header, so expectFrames cannot check it.
    EXPECT_THAT(
        ParamsToFrame(TCashFrame_1_31, 9001, full),
        testing::StartsWith("#CREP;9001;\"KELMOR\";4;;00001234;31032024120000;7;Спасибо;7*"));
    // 211 has a frame for this event, 1.31 must refuse it.
    EXPECT_ANY_THROW(ParamsToFrame(TCashFrame_1_31, 1007, full));
}

TEST(CashFrames, CanBeReadBack) {
    // An empty last field still gets its semicolon before the asterisk.
    EXPECT_EQ((TCashControlFrame{{"#CREP", "1001", ""}}).Encode(), "#CREP;1001;*11\r\n");
    std::string frame = ParamsToFrame(TCashFrame_1_31, 2002, full);
    TCashFieldsRec read;
    EXPECT_EQ(FrameToParams(TCashFrame_1_31, frame, read), 2002);
    EXPECT_EQ(read.GoodsName, "Чай");
    EXPECT_EQ(read.GoodsQuant.thousandths, -1500);
    EXPECT_EQ(read.Amount, full.Amount);
    EXPECT_EQ(read.ErrorCode, 7);
    EXPECT_EQ(ParamsToFrame(TCashFrame_1_31, 2002, read), frame);

    // Character 40 is the first digit of the hour, so 12 becomes 02. That is still a valid time,
    // and only the checksum can tell.
    frame[40] ^= 1;
    EXPECT_ANY_THROW(FrameToParams(TCashFrame_1_31, frame, read));
    EXPECT_ANY_THROW(FrameToParams(TCashFrame_1_31, "", read));
    // Encode gives this frame a checksum that fits, so the refusal has to come from its fields.
    EXPECT_ANY_THROW(
        FrameToParams(TCashFrame_1_31, (TCashControlFrame{{"#CREP", "2002", "x"}}).Encode(), read))
        << "cut short before its checksum was made";
}

}  // namespace
