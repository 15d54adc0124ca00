// Until the receipt commands bring their own.
#include "commands/FiscalPrinter.h"
#include "foundation/DriverError.h"

namespace talvex {

void TFiscalPrinter::DrvOpenCheck() {
    if (ResultCode == result::Success) GetDriver().OpenCheck(connectionParams_.ComNumber, FPassw);
}

void TFiscalPrinter::DrvCloseCheck() {
    if (ResultCode == result::Success) GetDriver().CloseCheck(connectionParams_.ComNumber);
}

}  // namespace talvex
