// Creates the plug-ins that belong to a driver object, in the order in which they hear of commands.
#pragma once

namespace talvex {

class TCashControl;
class TFiscalPrinter;

// Gives the one that hosts reach through members of their own. It lives as long as the driver.
TCashControl& AddPlugins(TFiscalPrinter& driver);

}  // namespace talvex
