// Until shift opening, printing and receipts bring their own: what fiscal documents need of them.
#include "commands/FiscalPrinter.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"

namespace talvex {

int TFiscalPrinter::SafeOpenSession() {
    return TestMode || !AutoOpenSession ? result::Success : NotSupported();
}

void TFiscalPrinter::UpdateStringForPrinting() {
    if (ItemNameLength > 0)
        StringForPrinting = std::string(left(StringForPrinting, ItemNameLength));
}

void TFiscalPrinter::DrvOpenCheck() {
    if (ResultCode == result::Success) GetDriver().OpenCheck(connectionParams_.ComNumber, FPassw);
}

void TFiscalPrinter::DrvCloseCheck() {
    if (ResultCode == result::Success) GetDriver().CloseCheck(connectionParams_.ComNumber);
}

}  // namespace talvex
