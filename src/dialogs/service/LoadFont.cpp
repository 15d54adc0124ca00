// A font of the shop's own in the register, and a print of all its letters.

#include <fmt/format.h>

#include "dialogs/frame/FileDialog.h"
#include "dialogs/frame/Page.h"
#include "dialogs/frame/Window.h"
#include "dialogs/service/ServiceSteps.h"
#include "foundation/CodePage.h"

namespace talvex {

namespace {

constexpr int userFont = 9;

FileDialog files;

void load(Page& page) {
    const auto chosen = files.open(page.window(), {{"*.spf", ""}, {"*.*", ""}});
    if (!chosen) return;
    page.work([&] {
        page.driver().Do(
            {Keep("FileName"), Set("FileName", chosen->file.string()), Call("LoadFont")});
    });
}

// One of 16 lines with the letters whose codes begin with that digit.
std::string lettersOf(int digit) {
    Bytes codes;
    for (int i = 0; i < 16; ++i) codes.push_back(static_cast<std::uint8_t>(digit * 16 + i));
    return fmt::format("0x{:02x} {}", digit * 16, decode(codes, AnsiPage));
}

void printLetters(Driver& driver) {
    constexpr int feed = 15;  // lines
    for (int digit = 0; digit < 16; ++digit)
        driver.Check({Keep("StringForPrinting"), Keep("FontType"),
                      Set("StringForPrinting", lettersOf(digit)), Set("FontType", userFont),
                      Call("PrintStringWithFont")});
    driver.Check({Keep("StringQuantity"), Set("StringQuantity", feed), Call("FeedDocument")});
}

}  // namespace

void TfmLoadFont(Page& page) {
    page.addNote("lbl1",
                 "Печать пользовательским шрифтом требует соответствующую прошивку. Номер шрифта - "
                 "9");
    page.addButton("btnOpen", "Загрузить шрифт из файла...", [&page] { load(page); });
    page.addButton("btnTestPrint", "Пробная печать", [&page] {
        page.work([&] { WithLockedPort(page.driver(), [&] { printLetters(page.driver()); }); });
    });
}

}  // namespace talvex
