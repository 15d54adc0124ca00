// Stands in for the automatic opening of shifts until that is there.

#include "commands/FiscalPrinter.h"

namespace talvex {

int TFiscalPrinter::SafeOpenSession() { return AutoOpenSession ? NotSupported() : ClearResult(); }

}  // namespace talvex
