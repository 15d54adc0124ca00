#include <gmock/gmock.h>

#include <limits>

#include "emulator/Line.h"
#include "fiscaldata/FormatTLV.h"
#include "foundation/DriverError.h"

using namespace talvex;
using emulator::fromHex;
using emulator::toHex;

namespace {

constexpr DATE newYear1970 = 25569;

TEST(FormatTLV, Encodes) {
    const struct {
        Bytes encoded;
        std::string expected;
    } cases[] = {
        {Int2ValueTLV(300, 1), "2C"},
        {Int2ValueTLV(-1, 2), "FF FF"},
        {VLN2ValueTLV(0), "00"},
        {VLN2ValueTLV(256), "00 01"},
        {VLN2ValueTLV(-1), "FF FF FF FF FF FF FF FF"},
        {FVLN2ValueTLV({15'000}), "01 0F"},
        {FVLN2ValueTLV({20'000}), "00 02"},
        {FVLN2ValueTLV({1}), "04 01"},
        {FVLN2ValueTLV({0}), "00 00"},
        {FVLND2ValueTLV(0.15), "02 0F"},
        {FVLND2ValueTLV(1.15), "02 73"},
        {FVLND2ValueTLV(0.1234565), "06 41 E2 01"},
        {FVLND2ValueTLV(2.9999999), "00 03"},
        {UnixTime2ValueTLV(newYear1970 + 1 / 86400.0), "01 00 00 00"},
        {ASCII2ValueTLV("Чай №1"), "97 A0 A9 20 FC 31"},
        {ASCII2ValueTLV({"A\0B", 3}), "41"},
        {ASCII2ValueTLV("O’K"), "4F 3F 4B"},
    };
    for (const auto& [encoded, expected] : cases) EXPECT_EQ(toHex(encoded), expected);
}

TEST(FormatTLV, Decodes) {
    EXPECT_EQ(ValueTLV2Int({}), 0);
    EXPECT_EQ(ValueTLV2Int(fromHex("39 30")), 12345);
    EXPECT_EQ(ValueTLV2Int(fromHex("01 00 00 00 00 00 00 00 FF")), 1);
    EXPECT_EQ(ValueTLV2UnixTime(fromHex("80 51 01 00")), newYear1970 + 1);
    EXPECT_EQ(ValueTLV2UnixTime(fromHex("80 51 01")), 0);
    EXPECT_EQ(ValueTLV2ASCII(fromHex("97 A0 A9 00 41")), "Чай");

    EXPECT_EQ(ValueTLV2FVLN(fromHex("03 E2 04")), Currency{12'500});
    EXPECT_EQ(ValueTLV2FVLN(fromHex("05 0F")), Currency{2}) << "a half goes to the even side";
    EXPECT_EQ(ValueTLV2FVLN(fromHex("05 19")), Currency{2});

    EXPECT_EQ(ValueTLV2FVLNstr({}), "");
    EXPECT_EQ(ValueTLV2FVLNstr(fromHex("00 05")), "5");
    EXPECT_EQ(ValueTLV2FVLNstr(fromHex("02 7B")), "1.23");
    EXPECT_EQ(ValueTLV2FVLNstr(fromHex("03 E2 04")), "1.250");
    EXPECT_EQ(ValueTLV2FVLNstr(fromHex("03 07")), "0.007");
}

TEST(FormatTLV, RefusesWhatItCannotCarry) {
    EXPECT_THROW(Int2ValueTLV(1, 0), EDriverError);
    EXPECT_THROW(Int2ValueTLV(1, 9), EDriverError);
    EXPECT_THROW(FVLND2ValueTLV(1e13), EDriverError);
    EXPECT_THROW(FVLND2ValueTLV(std::numeric_limits<double>::quiet_NaN()), EDriverError);
    EXPECT_THROW(ValueTLV2FVLN(fromHex("00 FF FF FF FF FF FF FF 7F")), EDriverError);
    for (const char* malformed : {"02", "09 01"}) {
        EXPECT_THROW(ValueTLV2FVLN(fromHex(malformed)), EDriverError);
        EXPECT_THROW(ValueTLV2FVLNstr(fromHex(malformed)), EDriverError);
    }
}

}  // namespace
