// Fields of commands and answers. Expected bytes are written out.

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "foundation/BinStream.h"
#include "foundation/BinUtils.h"
#include "foundation/Currency.h"
#include "foundation/DriverError.h"
#include "platform/Date.h"

using namespace talvex;

namespace {

TEST(BinUtils, ReadsOnlyFieldsThatAreWhole) {
    const Bytes bytes = {0x01, 0x02, 0x03};
    EXPECT_EQ(BinToInt(bytes, 1, 2), 0x0302);
    EXPECT_EQ(BinToInt(bytes, 1, 3), 0);
    EXPECT_EQ(BinToInt(bytes, 4, 1), 0);
    EXPECT_EQ(BinToInt(bytes, std::size_t(-1), 2), 0);
    EXPECT_EQ(BinToInt(Bytes(9, 0xFF), 0, 9), 0);
    EXPECT_EQ(IntToBin(-1, 2), (Bytes{0xFF, 0xFF}));
    EXPECT_EQ(IntToBin(5, 9), Bytes());
}

TEST(BinUtils, ConvertsDecimalDigits) {
    EXPECT_EQ(Int64ToBCDStr(12345), (Bytes{0x45, 0x23, 0x01}));
    EXPECT_EQ(Int64ToBCDStr2(12345), (Bytes{0x01, 0x23, 0x45}));
    EXPECT_EQ(Int64ToBCDStr2(0), Bytes{0x00});
    EXPECT_EQ(Int64ToBCDStr(-1), Bytes());
    EXPECT_EQ(BCDStrToInt2(Bytes{0x01, 0x23, 0x45}), 12345);
    BCDStrToInt2(Bytes(40, 0x99));  // more digits than a number has
}

TEST(BinUtils, ReadsBytesThatPeopleWrote) {
    const std::pair<const char*, Bytes> hexadecimal[] = {
        {"0A0b", {0x0A, 0x0B}},        {"0A  0B ", {0x0A, 0x0B}}, {" A B", {0x0A, 0x0B}},
        {"0A 0B ZZ 0C", {0x0A, 0x0B}}, {"0A 1Z", {0x0A}},         {"", {}},
    };
    for (const auto& [text, bytes] : hexadecimal) EXPECT_EQ(HexToStr(text), bytes) << text;
    const std::pair<const char*, Bytes> decimal[] = {
        {"1;2;3", {1, 2}},
        {"1;2;3;", {1, 2, 3}},
        {"-1;256;x;4;", {255, 0}},
        {";1;", {}},
    };
    for (const auto& [text, bytes] : decimal) EXPECT_EQ(DecToStr(text), bytes) << text;

    const Bytes bytes = {0x02, 0xAB, 0x10};
    EXPECT_EQ(StrToHex(bytes), "02 AB 10");
    EXPECT_EQ(StrToHex2(bytes), "02AB10");
    EXPECT_EQ(StrToDec(bytes), "2;171;16");
}

TEST(BinUtils, FitsBytesToTheirField) {
    EXPECT_EQ(AddLeadingZerobytes(Bytes{1, 2}, 3), (Bytes{0, 1, 2}));
    EXPECT_EQ(AddLeadingZerobytes(Bytes{1, 2}, 1), (Bytes{1}));
    EXPECT_EQ(AddFinalZeroByts(Bytes{1, 2}, 3), (Bytes{1, 2, 0}));
    EXPECT_EQ(SwapBytes(Bytes{0x01, 0x1E}), (Bytes{0x80, 0x78}));
}

TEST(BinUtils, Rounds) {
    EXPECT_DOUBLE_EQ(ExRound(0.285, 0.01), 0.29);
    EXPECT_DOUBLE_EQ(ExRound(-1.005, 0.01), -1.01);
    EXPECT_EQ(ExRound(2.5, 1), 3);
    EXPECT_EQ(ExRound(2.49999999, 1), 2);
    EXPECT_EQ(ExRound(2.999999995, 1), 3);
    EXPECT_EQ(ExRound(5, 0), 0);
    EXPECT_EQ(Round2(-0.5), -1);
    EXPECT_EQ(Round2(1e300), 0);
    EXPECT_EQ(Round2(std::nan("")), 0);
}

TEST(ECRDate, GivesZeroForImpossibleOnes) {
    const Bytes answer = {31, 2, 24, 5, 3, 24, 14, 7, 9, 24, 0, 0};
    EXPECT_EQ(Str2Date(answer, 0), 0);
    EXPECT_EQ(dateToText(Str2Date(answer, 3)), "05.03.2024");
    EXPECT_EQ(dateToText(Str2Time(answer, 6)), "14:07:09");
    EXPECT_EQ(Str2Time(answer, 9), 0);
    EXPECT_EQ(Str2Date(answer, 10), 0) << "shorter than a date";
    EXPECT_EQ(Str2Date(Bytes{1}, 0), 0);
    EXPECT_EQ(dateToText(Str2DateBCD(Bytes{0x31, 0x12, 0x24}, 0)), "31.12.2024");
    EXPECT_EQ(dateToText(Str2TimeBCD(Bytes{0x23, 0x59, 0x01}, 0)), "23:59:01");
    EXPECT_EQ(dateToText(ECRDateTimeToDateTime({5, 3, 24, 14, 7, 9})), "05.03.2024 14:07:09");
    EXPECT_EQ(ECRDateTimeToDateTime({5, 3, 24, 24, 0, 0}), 0);
}

TEST(BinStream, WritesFieldsInOrder) {
    TBinStream stream;
    stream.WriteByte(0x13);
    stream.WriteDWORD(30);
    stream.WriteInt(0x02030405, 3);
    stream.WriteIntRev(0x02030405, 3);
    stream.WriteInt(1, 9);
    stream.WriteDate({5, 3, 24});
    stream.WriteString(Bytes{0xFF});
    EXPECT_EQ(stream.Data(), (Bytes{0x13, 30, 0, 0, 0, 5, 4, 3, 3, 4, 5, 5, 3, 24, 0xFF}));
}

TEST(BinStream, ReadsZerosBehindTheEnd) {
    TBinStream stream(Bytes{1, 2, 0, 1, 2, 3, 4, 9});
    EXPECT_EQ(stream.ReadByte(), 1);
    EXPECT_EQ(stream.ReadWord(), 2);
    EXPECT_EQ(stream.ReadIntRev(2), 0x0102);
    EXPECT_EQ(stream.ReadString(2), (Bytes{3, 4}));
    EXPECT_EQ(stream.ReadInt(9), 0);
    EXPECT_EQ(stream.ReadWord(), 9);
    EXPECT_EQ(stream.Left(), 0u);
    EXPECT_EQ(stream.ReadString(2), (Bytes{0, 0}));
    EXPECT_EQ(stream.ReadString(), Bytes());
}

TEST(Currency, TravelsAsText) {
    EXPECT_EQ(StrToCurrency("12.50"), Currency{125'000});
    EXPECT_EQ(CurrencyToStr({125'000}), "12.50");
    for (const char* wrong : {"", "12,50", "1,234.50", "12.5 x"})
        EXPECT_THROW(StrToCurrency(wrong), EDriverError) << wrong;
    EXPECT_EQ(DoubleToCurrency(0.285), Currency{2'850});
    EXPECT_EQ(DoubleToCurrency(1e18), Currency{0});
}

}  // namespace
