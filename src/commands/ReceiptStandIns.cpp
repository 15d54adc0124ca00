// Stand-ins for what printing and shifts will bring. Goes away with the first merge of them.

#include "commands/FiscalPrinter.h"
#include "foundation/Text.h"

namespace talvex {

void TFiscalPrinter::UpdateStringForPrinting() {
    if (ItemNameLength > 0) StringForPrinting = left(StringForPrinting, ItemNameLength);
}

int TFiscalPrinter::GetCharLineLength() {
    Check(Send(Cmd(0x26).Password().Number(1, 1)));
    return FCharWidth == 0 ? 40 : FPrintWidth / FCharWidth;
}

int TFiscalPrinter::SafeOpenSession() { return 0; }

}  // namespace talvex
