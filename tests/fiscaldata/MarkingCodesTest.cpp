/*
 * Checks that a GS1 code yields its GTIN and serial however its tags are written, and that marks
 * are read from XML and check results written to it. The decoding tests pass bracketed and bare
 * codes to the decoder and compare either the parts or the exact text of the exception. The XML
 * test loads one mark, provokes three refusals of the loader, then looks for fragments of the
 * result document. The tests share no state, so their order is free.
 */
#include <gmock/gmock.h>

#include "fiscaldata/ControlMark.h"
#include "fiscaldata/GS1Barcode.h"

using namespace talvex;
using testing::ThrowsMessage;

namespace {

TEST(GS1Barcode, GivesGoodsAndPiece) {
    // In the last code 17 and six digits stand between GTIN and serial and must be skipped to
    // reach 21. The \x1D in the third ends the serial; the literal is split there because a hex
    // escape would swallow the 9.
    for (const std::string code : {"(01)04601234567890(21)ABC", "010460123456789021ABC",
                                   "010460123456789021ABC\x1D"
                                   "91EE06",
                                   "01046012345678901726123121ABC"}) {
        const TGS1Barcode barcode = DecodeGS1_full(code);
        EXPECT_EQ(barcode.GTIN + "/" + barcode.Serial, "04601234567890/ABC") << code;
    }
    // A lone bracket after the last tag belongs to the serial.
    EXPECT_EQ(DecodeGS1("(01)1(21)A(").Serial, "A(");
    EXPECT_EQ(DecodeGS1_full("").GTIN, "");
}

TEST(GS1Barcode, RefusesWhatLacksOne) {
    // A tag with nothing after it, as (21) in the first case, counts as not found.
    const std::pair<std::string, std::string> cases[] = {
        {"(01)123(21)", "Тег SerialNumber(21) не найден"},
        {"(21)A", "Тег GTIN(01) не найден"},
        {"21ABC", "Can't parse GS code: 21ABC"},
        {"0104601234567890", "Can't parse GS code: 0104601234567890"},
        {"99104601234567890", "Can't parse GS code: 99104601234567890"},
    };
    for (const auto& [code, text] : cases)
        EXPECT_THAT([&] { DecodeGS1_full(code); }, ThrowsMessage<std::runtime_error>(text));
}

TEST(ControlMark, ComesAndGoesAsXml) {
    // In a raw string \x1d is four characters, which the loader must turn into one byte.
    const auto marks = LoadControlMarks(
        R"(<ControlMarks><Mark GUID="1-2" MarkingCode="abc\x1ddef" State="3"/></ControlMarks>)");
    ASSERT_EQ(marks.size(), 1u);
    EXPECT_EQ(marks[0].GUID, "1-2");
    EXPECT_EQ(marks[0].MarkingCode,
              "abc\x1D"
              "def");
    EXPECT_EQ(marks[0].State, 3);

    // The element name M passes: both cases fail on attributes. An empty MarkingCode is accepted
    // too, or the last case would not get as far as State.
    const std::pair<std::string, std::string> cases[] = {
        {"<Marks/>", "Error XML ControlMarks node "},
        {"<ControlMarks><M GUID=\"1\"/></ControlMarks>", "No XML attribute MarkingCode"},
        {"<ControlMarks><M GUID=\"1\" MarkingCode=\"\" State=\"x\"/></ControlMarks>",
         "Wrong Integer XML Value State: x"},
    };
    for (const auto& [xml, text] : cases)
        EXPECT_THAT([&] { LoadControlMarks(xml); }, ThrowsMessage<std::runtime_error>(text));

    EXPECT_THAT(GetCheckResultsXML({{"1-2", true, 15, false, "\"нет\""}}),
                testing::AllOf(testing::StartsWith("<?xml version=\"1.0\" encoding=\"UTF-8\"?>"),
                               testing::HasSubstr("<Record GUID=\"1-2\" SaleEnable=\"True\" "
                                                  "State=\"15\" Error=\"False\" "
                                                  "TextError=\"&quot;нет&quot;\"")));
}

}  // namespace
