#include "plugins/Plugins.h"

#include "commands/FiscalPrinter.h"
#include "plugins/marking_scanner/MarkingScanner.h"
#include "plugins/ofd_slip/OFDYaSlipPlugin.h"
#include "plugins/pinpad/PinpadOrvikPlugin.h"
#include "plugins/receipt_copy/DBReceiptFilePlugin.h"
#include "plugins/receipt_export/CashControl.h"

namespace talvex {

TCashControl& AddPlugins(TFiscalPrinter& driver) {
    auto cashControl = std::make_unique<TCashControl>(driver);
    TCashControl& added = *cashControl;
    driver.Plugins().Add(std::move(cashControl));
    scanner::Install(driver);
    driver.Plugins().Add(std::make_unique<TDBReceiptFilePlugin>(driver));
    driver.Plugins().Add(std::make_unique<TPinpadOrvikPlugin>(driver));
    driver.Plugins().Add(std::make_unique<TOFDYaSlipPlugin>(driver));
    return added;
}

}  // namespace talvex
