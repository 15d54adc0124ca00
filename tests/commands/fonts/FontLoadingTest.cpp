/*
 * Loads fonts from SPF files into an emulated register and checks the commands that result. Each
 * test writes its file from hex, calls the driver and compares what was sent. The fixture talks to
 * the register once and discards that traffic, so later lists hold only the commands under test. A
 * damaged file must be refused before anything is sent, since half a font would otherwise stay in
 * the register.
 */
#include "commands/PrinterFixture.h"
#include "commands/fonts/Fonts.h"
#include "commands/service/Service.h"
#include "emulator/till/Till.h"
#include "platform/Files.h"

using namespace talvex;
using emulator::times;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class FontLoading : public PrinterFixture {
  protected:
    FontLoading() {
        service::Beep(printer);
        sent();
        printer.FileName = (folder.path() / "font.spf").string();
    }
    void file(const std::string& hex) { replaceFile(printer.FileName, emulator::fromHex(hex)); }
    emulator::Till till{device};
};

// "SPF" with a zero byte, the count, then width and height with the low byte first. A row of 12
// dots takes 2 bytes, so 24 rows make the 48 bytes of each bitmap below.
const std::string head = "53504600 02 0C00 1800";  // two symbols, 12 by 24

TEST_F(FontLoading, EverySymbolReachesTheRegister) {
    file(head + "41" + times(48, "FF") + "42" + times(48, "0F"));
    EXPECT_EQ(fonts::LoadFont(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(sent(), ElementsAre("FE 03 41 0C 00 18 00" + times(48, " FF"),
                                    "FE 03 42 0C 00 18 00" + times(48, " 0F")));
    EXPECT_EQ(fonts::ReadFontHash(printer), 0);
    const std::string hash = printer.FontHashHex;
    // 32 bytes as pairs of digits with 31 spaces between them: 64 + 31 = 95.
    EXPECT_EQ(hash.size(), 95u);
    EXPECT_EQ(fonts::ResetFont(printer), 0);
    EXPECT_EQ(fonts::ReadFontHash(printer), 0);
    EXPECT_NE(printer.FontHashHex, hash);

    // The last bitmap may end early.
    sent();
    // Only the byte that is there goes out; it is not filled up to 48.
    file(head + "41" + times(48, "FF") + "42 0F");
    EXPECT_EQ(fonts::LoadFont(printer), 0);
    EXPECT_EQ(sent().back(), "FE 03 42 0C 00 18 00 0F");
}

TEST_F(FontLoading, BadFileIsRefusedBeforeItsFirstSymbol) {
    const std::string invalid = "Invalid SPF file format";
    // In turn: a height cut by one byte, a wrong signature, no symbols, and a second symbol
    // missing entirely. The last one shows that the whole file is checked before its good first
    // symbol is sent.
    const std::pair<std::string, std::string> cases[] = {
        {"53504600 02 0C00 18", invalid},
        {"53514600 02 0C00 1800 41", invalid},
        {"53504600 00 0C00 1800", invalid + " (symbol count = 0)"},
        {head + "41" + times(48, "FF"), invalid},
    };
    for (const auto& [content, text] : cases) {
        file(content);
        EXPECT_EQ(fonts::LoadFont(printer), -8);
        EXPECT_EQ(printer.ResultCodeDescription, text);
    }
    printer.SymbolCode = 256;
    EXPECT_EQ(fonts::LoadFontSymbol(printer), -9);
    EXPECT_THAT(sent(), IsEmpty());
}

}  // namespace
