// Texts of which the register computes a message code.

#include "commands/FiscalPrinter.h"
#include "foundation/CodePage.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

int TFiscalPrinter::MasterPayClearBuffer() { return Send(Cmd(0xD8).Password()); }

int TFiscalPrinter::MasterPayAddTextBlock() {
    constexpr int mostBlocks = 255, longestBlock = 255;
    if (TextBlockNumber < 0 || TextBlockNumber > mostBlocks)
        return setResult(
            result::InvalidProperty,
            Format(GetRes(text::InvalidProperty), Format("TextBlockNumber (%d)", TextBlockNumber)));
    if (lengthOf(TextBlock) > longestBlock) return InvalidParam("TextBlock");
    return Send(Cmd(0xD9).Password().Byte(TextBlockNumber).Data(encode(TextBlock, AnsiPage)));
}

int TFiscalPrinter::MasterPayCreateMac() {
    return Send(Cmd(0xDA).Password().Byte(TextBlockNumber));
}

}  // namespace talvex
