// Text on the register's paper, and what is done with paper and documents outside a receipt.

#include "commands/FiscalPrinter.h"
#include "foundation/Text.h"

namespace talvex {

void TFiscalPrinter::UpdateStringForPrinting() {
    if (ItemNameLength > 0)
        StringForPrinting = std::string(left(StringForPrinting, ItemNameLength));
}

}  // namespace talvex
