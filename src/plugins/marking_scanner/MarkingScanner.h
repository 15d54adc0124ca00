// What the host does with the marking-code scanner on port MCScannerComNumber.
#pragma once

namespace talvex {

class TFiscalPrinter;

namespace scanner {

int SearchDevice(TFiscalPrinter& p);  // sets the port
int ReadDeviceStatus(TFiscalPrinter& p);
int ReadKey(TFiscalPrinter& p);

// For the driver, which shows there what became of a code.
void Install(TFiscalPrinter& p);

}  // namespace scanner
}  // namespace talvex
