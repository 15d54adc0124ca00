// Updating the register's firmware, as the host asks for it.
#pragma once

#include <string>

namespace talvex {

class TFiscalPrinter;

namespace firmware {

int UpdateFirmware(TFiscalPrinter& p);
int CancelFirmwareUpdate(TFiscalPrinter& p);
int GetUpdateFirmwareStatus(TFiscalPrinter& p);
std::string GetUpdateFirmwareStatusMessage(TFiscalPrinter& p);

int SetDFUMode(TFiscalPrinter& p);  // the register awaits firmware over USB, and nothing else

}  // namespace firmware
}  // namespace talvex
