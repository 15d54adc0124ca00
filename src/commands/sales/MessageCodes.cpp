#include "commands/FiscalPrinter.h"
#include "commands/sales/Sales.h"
#include "foundation/CodePage.h"
#include "foundation/Format.h"
#include "foundation/Text.h"

namespace talvex::sales {

int MasterPayAddTextBlock(TFiscalPrinter& p) {
    constexpr int mostBlocks = 255, longestBlock = 255;
    if (p.TextBlockNumber < 0 || p.TextBlockNumber > mostBlocks)
        return p.InvalidParam(Format("TextBlockNumber (%d)", p.TextBlockNumber));
    if (lengthOf(p.TextBlock) > longestBlock) return p.InvalidParam("TextBlock");
    return p.Send(
        p.Cmd(0xD9).Password().Byte(p.TextBlockNumber).Data(encode(p.TextBlock, AnsiPage)));
}

int MasterPayCreateMac(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xDA).Password().Byte(p.TextBlockNumber));
}

}  // namespace talvex::sales
