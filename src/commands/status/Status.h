// Queries of the register's state besides those that every command relies on, and texts for what it
// tells by number.
#pragma once

#include <string>

namespace talvex {

class TFiscalPrinter;

namespace status {

// The mode, for the driver's own waits, by the command that StatusCommand names. Either changes
// only what the short status tells, and the firmware's versions.
int GetStatus(TFiscalPrinter& p);

std::string ECRModeDescription(TFiscalPrinter& p);
std::string ECRAdvancedModeDescription(TFiscalPrinter& p);
std::string DeviceCodeDescription(TFiscalPrinter& p);
std::string UCodePageText(TFiscalPrinter& p);
std::string PollDescription(TFiscalPrinter& p);

// Bit by bit, of a register that speaks in another maker's terms.
void LogIBMStatusBytes(const TFiscalPrinter& p, bool isShort);

}  // namespace status
}  // namespace talvex
