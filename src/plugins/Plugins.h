// Gives a driver object this layer's plug-ins, in the order in which they hear of commands, and the
// marking-code scanner.
#pragma once

namespace talvex {

class TCashControl;
class TFiscalPrinter;

// Gives the one that hosts reach through members of their own. It lives as long as the driver.
TCashControl& AddPlugins(TFiscalPrinter& driver);

}  // namespace talvex
