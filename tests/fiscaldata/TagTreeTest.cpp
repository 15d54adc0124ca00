// Tags to send: single ones from the host's values, and containers built tag by tag.

#include <gmock/gmock.h>

#include "emulator/Line.h"
#include "fiscaldata/TagTree.h"
#include "fiscaldata/TagValue.h"
#include "foundation/DriverError.h"

using namespace talvex;
using emulator::fromHex;
using emulator::toHex;
using enum TTagType;

namespace {

// Demands an EDriverError with code -9 whose text contains the property, so that a refusal for
// another reason does not pass.
void expectInvalid(const char* property, const std::function<void()>& call) {
    try {
        call();
        ADD_FAILURE() << property << " was accepted";
    } catch (const EDriverError& error) {
        EXPECT_EQ(error.ErrorCode(), -9);
        EXPECT_THAT(error.what(), testing::HasSubstr(property));
    }
}

TEST(TagValue, IsWrittenByItsType) {
    // The number -2 is written as its 16-bit pattern FE FF. ValueLength cuts or pads with zeros at
    // the high end: eight bytes become six, two become four. For ttFVLN it includes the byte with
    // the count of decimals: 15'000 ten-thousandths are 1.5, so 01, then 15 in three bytes. The
    // date 25570 is one day after 1970-01-01, or 86400 seconds. Tag 1018 is padded with spaces to
    // 12 characters and 1230 cut to three, but ttStringNotFixed leaves the length alone.
    const struct {
        int number;
        TTagValue value;
        const char* record;
    } cases[] = {
        {1054, {.TagType = ttByte, .IntValue = 255}, "1E 04 01 00 FF"},
        {1213, {.TagType = ttUint16, .IntValue = -2}, "BD 04 02 00 FE FF"},
        {1038, {.TagType = ttUInt32, .IntValue = 7}, "0E 04 04 00 07 00 00 00"},
        {1020,
         {.TagType = ttVLN, .BinValue = fromHex("39 30 00 00 00 00 00 00"), .ValueLength = 6},
         "FC 03 06 00 39 30 00 00 00 00"},
        {1020,
         {.TagType = ttVLN, .BinValue = fromHex("39 30"), .ValueLength = 4},
         "FC 03 04 00 39 30 00 00"},
        {1023,
         {.TagType = ttFVLN, .FVLNValue = {15'000}, .ValueLength = 4},
         "FF 03 04 00 01 0F 00 00"},
        {1023, {.TagType = ttFVLND, .FVLNDValue = 1.15, .ValueLength = 3}, "FF 03 03 00 02 73 00"},
        {1055,
         {.TagType = ttBitMask, .BinValue = fromHex("21"), .ValueLength = 2},
         "1F 04 02 00 21 00"},
        {1012, {.TagType = ttUnixTime, .DateTimeValue = 25570}, "F4 03 04 00 80 51 01 00"},
        {1018,
         {.TagType = ttString, .StrValue = "7707083893"},
         "FA 03 0C 00 37 37 30 37 30 38 33 38 39 33 20 20"},
        {1230, {.TagType = ttString, .StrValue = "Россия"}, "CE 04 03 00 90 AE E1"},
        {1018, {.TagType = ttStringNotFixed, .StrValue = "77"}, "FA 03 02 00 37 37"},
        {1162, {.TagType = ttByteArray, .BinValue = fromHex("44 4D 00")}, "8A 04 03 00 44 4D 00"},
    };
    for (const auto& [number, value, record] : cases)
        EXPECT_EQ(toHex(GetBinData(MakeTag(number, value))), record);
}

TEST(TagValue, IsRefusedWhereItWouldBecomeAnother) {
    // 0x0186A0, or 100'000, needs three bytes, so cutting it to two would change the sum.
    const Bytes sum = fromHex("A0 86 01");
    // The ttFVLN case is 1.2345, which needs four decimals: 12345 takes two bytes and the count of
    // decimals a third, one more than allowed. The huge length must end in a refusal too, not in
    // an attempt to fill it.
    const struct {
        const char* property;
        TTagValue value;
    } cases[] = {
        {"TagValueInt", {.TagType = ttByte, .IntValue = 256}},
        {"TagValueInt", {.TagType = ttUint16, .IntValue = -40'000}},
        {"TagValueLength", {.TagType = ttVLN, .BinValue = sum, .ValueLength = 2}},
        {"TagValueLength", {.TagType = ttBitMask, .BinValue = sum, .ValueLength = 2}},
        {"TagValueLength", {.TagType = ttFVLN, .FVLNValue = {12'345}, .ValueLength = 2}},
        {"TagValueLength", {.TagType = ttFVLND, .FVLNDValue = 1, .ValueLength = 0x7FFFFFFF}},
        {"TagType", {.TagType = static_cast<TTagType>(12)}},
    };
    for (const auto& [property, value] : cases)
        expectInvalid(property, [&value = value] { MakeTag(1020, value); });
    // Cut to 16 bits this number would be 1020, a valid tag.
    expectInvalid("TagNumber", [] { MakeTag(0x10000 + 1020, {}); });
}

TEST(TagTree, NestsContainersByHandle) {
    const TTLVTag container = MakeTag(1059, {.TagType = ttSTLV});
    TTagTree tree;
    // Handle 0 is the root, which exists only after Begin.
    expectInvalid("TagID", [&] { tree.AddTag(0, container); });

    tree.Begin(MakeTag(1084, {.TagType = ttSTLV}));
    EXPECT_EQ(toHex(GetBinData(tree.Root())), "3C 04 00 00");
    // Each container gets the next handle in order of adding, at whatever level it lands. The
    // handles stay valid while other branches grow: inSecond is used after all four exist.
    const int first = tree.AddTag(0, container);
    const int inFirst = tree.AddTag(first, container);
    const int second = tree.AddTag(0, container);
    const int inSecond = tree.AddTag(second, container);
    EXPECT_THAT((std::vector{first, inFirst, second, inSecond}), testing::ElementsAre(1, 2, 3, 4));

    const TTLVTag letter = MakeTag(1085, {.TagType = ttString, .StrValue = "A"});
    // A tag that holds no others gets no handle, and NoContainer is refused as a parent below, as
    // is 5, which was not given out.
    EXPECT_EQ(tree.AddTag(inSecond, letter), TTagTree::NoContainer);
    // Lengths follow from the contents: the letter takes 5 bytes, its container 9 with header,
    // second 13, first 8, so the root announces 21, or 0x15.
    EXPECT_EQ(toHex(GetBinData(tree.Root())),
              "3C 04 15 00 23 04 04 00 23 04 00 00 23 04 09 00 23 04 05 00 3D 04 01 00 41");
    expectInvalid("TagID", [&] { tree.AddTag(TTagTree::NoContainer, letter); });
    expectInvalid("TagID", [&] { tree.AddTag(5, letter); });
}

TEST(TagTree, IsNeverDeeperThanWhatCanBeRead) {
    const TTLVTag container = MakeTag(1059, {.TagType = ttSTLV});
    TTagTree tree;
    tree.Begin(container);
    int innermost = 0;
    // Starts at 2 because the root is the first level. After the loop the tree is exactly
    // DeepestTag deep: ParseTLV still reads it, and one more level must be refused here, before a
    // document arises that cannot be read back.
    for (int depth = 2; depth <= DeepestTag; ++depth) innermost = tree.AddTag(innermost, container);
    EXPECT_NO_THROW(ParseTLV(GetBinData(tree.Root())));
    expectInvalid("TagID", [&] { tree.AddTag(innermost, container); });
}

}  // namespace
