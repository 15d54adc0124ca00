/*
 * Checks how tags are built from the printer's properties and how they reach the register. A test
 * describes a tag by number and type, sets its value through the matching property or setter, and
 * then encodes it, sends it or adds it to an open structure. Document data goes out with FF 0C and
 * data for an operation with FF 4D, while long document data takes the way through the buffer with
 * DD and FF 64. The state lives in the printer, so values and structures carry over from step to
 * step.
 */
#include "commands/PrinterFixture.h"
#include "commands/storage/Tags.h"
#include "emulator/till/Till.h"

using namespace talvex;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Password 30, low byte first. The leading blank lets it be joined straight to a command code.
const std::string password = " 1E 00 00 00";

class TagCommands : public PrinterFixture {
  protected:
    TagCommands() {
        for (const char* code : {"FF 0C", "FF 4D", "FF 64"})
            device.answer(code, std::string(code) + " 00");
        device.answer("DD", "DD 00 1E");
        // Connecting sends commands of its own; they are discarded so that the tests can compare
        // whole lists.
        printer.Connect();
        sent();
    }

    void describe(int number, int type) { printer.TagNumber = number, printer.TagType = type; }
};

TEST_F(TagCommands, TagIsMadeOfProperties) {
    // Number and length take two bytes each, low byte first: 1203 is 0x04B3, written B3 04. The
    // date counts days and 25569 is 1 January 1970, so one day more gives 86400 seconds, 80 51 01
    // 00. For 1.5 the 01 is the number of decimals and 0F the digits, 15.
    const struct {
        int number, type;
        std::function<void()> value;
        std::string bytes;
        int length;
    } cases[] = {
        {1203, 7, [&] { printer.TagValueStr = "7701234567"; },
         "B3 04 0C 00 37 37 30 31 32 33 34 35 36 37 20 20", 12},
        {1229, 3, [&] { storage::SetTagValueVLN(printer, "1000"), printer.TagValueLength = 2; },
         "CD 04 06 00 E8 03 00 00 00 00", 6},
        {1055, 0, [&] { printer.TagValueInt = 1; }, "1F 04 01 00 01", 1},
        {1012, 6, [&] { printer.TagValueDateTime = 25569 + 1; }, "F4 03 04 00 80 51 01 00", 4},
        {1023, 11, [&] { printer.TagValueFVLND = 1.5; }, "FF 03 08 00 01 0F 00 00 00 00 00 00", 8},
        {1162, 9, [&] { storage::SetTagValueBinHex(printer, "44 4D"); }, "8A 04 02 00 44 4D", 32},
    };
    for (const auto& [number, type, value, bytes, length] : cases) {
        describe(number, type);
        value();
        EXPECT_EQ(storage::GetTagAsTLV(printer), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(storage::GetTLVDataHex(printer), bytes);
        EXPECT_EQ(printer.TagType, type);
        // The length is filled in from the tag's own definition: 6 replaces the 2 set by the host,
        // and tag 1162 reports 32 although two bytes were encoded.
        EXPECT_EQ(printer.TagValueLength, length) << number;
    }
    // Encoding is done without the register.
    EXPECT_THAT(sent(), IsEmpty());
    EXPECT_EQ(storage::FNGetTagDescription(printer), 0);
    EXPECT_EQ(printer.TagDescription, "код товара");
}

TEST_F(TagCommands, WhatMakesNoTagIsRefused) {
    const struct {
        int number, type;
        int result;
        std::string text;
    } cases[] = {
        {1203, 7, -9, "Неверное значение свойства TagValueStr."},
        {1203, 10, -9, "Неверное значение свойства TagType."},
        {1229, 3, -9, "Неверное значение свойства TagValueVLN."},
        {9999, 0, -39, "Неизвестный тег"},
        {1084, 8, -8, "Call FNBeginSTLVTag first"},
    };
    storage::SetTagValueVLN(printer, "1000");
    // The faulty text is kept, but the bytes still belong to 1000. Tag 1229 must therefore be
    // refused below, or the old number would go out under the new text.
    storage::SetTagValueVLN(printer, "12a");
    EXPECT_EQ(printer.FTagValueVLN, "12a");
    EXPECT_EQ(storage::GetTagValueBinHex(printer), "E8 03 00 00 00 00 00 00");
    for (const auto& [number, type, result, text] : cases) {
        describe(number, type);
        EXPECT_EQ(storage::FNSendTag(printer), result);
        EXPECT_EQ(printer.ResultCodeDescription, text);
    }
    EXPECT_THAT(sent(), IsEmpty());
    describe(1229, 3);
    // Setting bytes directly replaces the faulty text, and the same tag can be sent.
    storage::SetTagValueBinHex(printer, "1");
    EXPECT_EQ(storage::FNSendTag(printer), 0) << "another value has come";
}

TEST_F(TagCommands, StructuresNest) {
    // No structure is open yet, so there is nothing to add to.
    describe(1085, 7);
    EXPECT_EQ(storage::FNAddTag(printer), -8);
    EXPECT_EQ(printer.ResultCodeDescription, "Call FNBeginSTLVTag first");
    describe(1224, 0);
    EXPECT_EQ(storage::FNBeginSTLVTag(printer), 0);
    EXPECT_EQ(printer.TagID, 0);
    describe(1084, 8);
    // Opened while TagID points to the first structure, so 1084 comes to lie within 1224.
    EXPECT_EQ(storage::FNBeginSTLVTag(printer), 0);
    // The description is still that of a structure, which cannot be added as a plain tag.
    EXPECT_EQ(storage::FNAddTag(printer), -8);
    describe(1085, 7), printer.TagValueStr = "A";
    EXPECT_EQ(storage::FNAddTag(printer), 0);

    // The driver's own structure stands beside the host's.
    printer.UserAttributeName = "A", printer.UserAttributeValue = "Б";
    // Two tags of five bytes each give the inner length 0A. Sent twice with the same bytes, it
    // shows that nothing piles up and that the host's open structure is not drawn in.
    const std::string attribute = "FF 0C" + password + " 3C 04 0A 00 3D 04 01 00 41 3E 04 01 00 81";
    EXPECT_EQ(storage::FNSendUserAttribute(printer), 0);
    EXPECT_EQ(storage::FNSendUserAttribute(printer), 0);
    EXPECT_THAT(sent(), ElementsAre(attribute, attribute));

    // TagID 0 leads back to the outer structure, so this tag stands beside 1084 and not inside it.
    describe(1162, 9), storage::SetTagValueBinHex(printer, "0102"), printer.TagID = 0;
    EXPECT_EQ(storage::FNAddTag(printer), 0);
    // No structure was given this number.
    printer.TagID = 5;
    EXPECT_EQ(storage::FNAddTag(printer), -9);
    // The inner 1084 holds 5 bytes and takes 9 with its head; tag 1162 takes 6. Together they make
    // 15, the outer length 0F.
    const std::string structure =
        password + " C8 04 0F 00 3C 04 05 00 3D 04 01 00 41 8A 04 02 00 01 02";
    EXPECT_EQ(storage::FNSendSTLVTag(printer), 0);
    // The first sending does not use the structure up, since the second carries the same bytes.
    EXPECT_EQ(storage::FNSendSTLVTagOperation(printer), 0);
    EXPECT_THAT(sent(), ElementsAre("FF 0C" + structure, "FF 4D" + structure));
    EXPECT_EQ(storage::FNAddTag(printer), -8) << "it has been finished";
}

TEST_F(TagCommands, LongDataGoesThroughTheRegistersBuffer) {
    // 249 bytes are the most that fit into one command; the next byte decides the way taken.
    printer.TLVData = Bytes(249, 0x20);
    EXPECT_EQ(storage::FNSendTLV(printer), 0);
    EXPECT_EQ(storage::FNSendTLVOperation(printer), 0);
    EXPECT_EQ(sent().size(), 2u);
    printer.TLVData.push_back(0x21);
    // An operation has no way through the buffer, so it is refused without a command.
    EXPECT_EQ(storage::FNSendTLVOperation(printer), -42);
    EXPECT_EQ(storage::FNSendTLV(printer), 0);
    auto commands = sent();
    ASSERT_EQ(commands.size(), 5u);
    EXPECT_TRUE(commands[0].starts_with("DD" + password + " 01 00 20"));
    EXPECT_TRUE(commands[3].starts_with("DD" + password + " 01 03 20"));
    EXPECT_TRUE(commands[3].ends_with(" 20 21"));
    // 250 bytes are three blocks of 64 and one of 58. Seven bytes go before the data: code,
    // password, 01 and the block's number, which runs from 00 to 03.
    EXPECT_EQ((commands[3].size() + 1) / 3, 7u + 58);
    EXPECT_EQ(commands[4], "FF 64" + password);

    device.answer("DD", "DD 33");
    printer.RequestErrorDescription = false;
    EXPECT_EQ(storage::FNSendTLV(printer), 0x33);
    // A refused block ends the transfer: neither the other blocks nor FF 64 may follow.
    EXPECT_EQ(sent().size(), 1u);
}

TEST_F(TagCommands, RegisterMayRefuseTheSumsOfTaxes) {
    device.answer("FF 0C", "FF 0C 33");
    device.answer("FF 4D", "FF 4D 33");
    // A refusal of 1119 is passed over for the document, but reported for an operation. Tag 1008
    // shows that the leniency does not extend to other tags.
    describe(1119, 9);
    storage::SetTagValueBinHex(printer, "01");
    EXPECT_EQ(storage::FNSendTag(printer), 0);
    EXPECT_EQ(printer.ResultCode, 0);
    EXPECT_EQ(storage::FNSendTagOperation(printer), 51);
    describe(1008, 9);
    EXPECT_EQ(storage::FNSendTag(printer), 51);
}

TEST_F(TagCommands, AddressesAreCut) {
    printer.CustomerEmail = printer.EmailAddress = std::string(70, 'a');
    EXPECT_EQ(storage::FNSendCustomerEmail(printer), 0);
    EXPECT_EQ(storage::FNSendSenderEmail(printer), 0);
    EXPECT_EQ(storage::FNSendAutomatNumber(printer, "123456789012345678901"), 0);
    const auto commands = sent();
    const std::string starts[] = {" F0 03 40 00 61", " 5D 04 40 00 61", " 0C 04 14 00 31"};
    // Both addresses are cut from 70 to 64 characters, 40 00, and the automat's number from 21 to
    // 20, 14 00. With two bytes of code, four of password and four of tag head that makes 74 and
    // 30 bytes.
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(commands[i].starts_with("FF 0C" + password + starts[i])) << commands[i];
        EXPECT_EQ((commands[i].size() + 1) / 3, i < 2 ? 74u : 30u);
    }
}

TEST_F(TagCommands, SettingIsReadWithTheAdministratorsPassword) {
    emulator::Till till(device);
    printer.Set_Password(1);
    std::int32_t value = 7;
    EXPECT_EQ(storage::ReadPrintUserRequisite(printer, value), 0) << printer.ResultCodeDescription;
    EXPECT_EQ(std::to_string(value), till.setting(17, 1, 12));
    // The other password was used for the reading alone; the host's own is back in place.
    EXPECT_EQ(printer.FPassw, 1);
}

}  // namespace
