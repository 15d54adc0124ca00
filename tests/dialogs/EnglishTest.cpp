// The tables of texts, in the language that a person has chosen. The catalogue lies beside this
// program only.

#include <gmock/gmock.h>

#include "fiscaldata/TagDictionary.h"
#include "fiscaldata/TagText.h"
#include "foundation/Catalogue.h"
#include "foundation/Language.h"
#include "foundation/PrinterError.h"
#include "foundation/Vocabulary.h"

using namespace talvex;

namespace {

class English : public testing::Test {
  protected:
    English() { SetCustomTranslationLanguage("EN"); }
    ~English() override { SetCustomTranslationLanguage(GetLanguage()); }

    static void check(const std::string& text, int number) {
        constexpr const char* cyrillic = "\xD0\xD1";  // with one of these its letters begin
        EXPECT_EQ(text.find_first_of(cyrillic), text.npos) << number << ": " << text;
    }
};

TEST_F(English, HasNoRussianAmongIt) {
    for (int code = 0; code <= 0xFFFF; ++code) check(GetCommandName(code), code);
    for (const bool capFN : {false, true}) {
        for (int code = 0; code <= 0xFF; ++code) check(GetErrorDescription(code, capFN), code);
        for (int number = 0; number < 4600; ++number)
            check(GetCashRegisterName(number, capFN), number);
        for (int number = 0; number <= 0xFF; ++number)
            check(GetOperRegisterName(number, capFN), number);
    }
    for (int mode = 0; mode <= 0xFF; ++mode) {
        check(GetECRModeDescription(mode), mode);
        for (const int reason : {0x1C, 0x47}) check(PollToDescription(reason, mode), mode);
        check(PollToDescription(mode, 0), mode);
    }
    for (int tag = 0; tag <= 0xFFFF; ++tag)
        if (const TTagInfo* info = FindTagInfo(tag)) check(TagDescription(*info, "20"), tag);
    EXPECT_EQ(GetCashRegisterName(5, true), "Total of purchases in department 2 in the receipt");
}

// It goes to the paper too.
TEST_F(English, LeavesTheTextOfDocumentsAlone) {
    const Bytes total = {0xFC, 0x03, 0x02, 0x00, 0x39, 0x30};
    EXPECT_EQ(TagsToText(ParseTLV(total), {}), "ИТОГ:123.45\r\n");
}

}  // namespace
