#include "plugins/PrintLines.h"

#include "commands/FiscalPrinter.h"
#include "commands/Patience.h"
#include "commands/fonts/Fonts.h"
#include "commands/paper/Paper.h"
#include "foundation/DeviceValues.h"
#include "foundation/Text.h"

namespace talvex {

void PrintLines(TFiscalPrinter& driver, std::string_view text) {
    driver.Check(driver.letPrinterFinish());
    const int width = fonts::GetPrintStringWidth(driver);
    const Patience patience(driver.longestWait, std::chrono::milliseconds(50));
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        // Piece by piece, so that a busy printer gets only what it has not printed yet.
        for (const std::string_view piece : cutIntoLines(trimRight(line), width)) {
            int code;
            do {
                code = paper::PrintText(driver, std::string(piece), true);
            } while ((code == refusal::StillPrinting || code == refusal::BufferFull) &&
                     patience.again());
            driver.Check(code);
        }
    }
}

}  // namespace talvex
