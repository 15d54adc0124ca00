// Updating the register's firmware, as the host asks for it.
#pragma once

#include <cstdint>
#include <string>

namespace talvex {

class TFiscalPrinter;

namespace firmware {

int UpdateFirmware(TFiscalPrinter& p);
int CancelFirmwareUpdate(TFiscalPrinter& p);
int GetUpdateFirmwareStatus(TFiscalPrinter& p);
std::string GetUpdateFirmwareStatusMessage(TFiscalPrinter& p);

// Automatic updates, as the settings store has them: what is set is saved at once.
bool GetFWUpdateEnabled(TFiscalPrinter& p);
void SetFWUpdateEnabled(TFiscalPrinter& p, bool value);
std::string GetFWUpdateServerURL(TFiscalPrinter& p);
void SetFWUpdateServerURL(TFiscalPrinter& p, const std::string& value);
std::int32_t GetFWUpdatePollInterval(TFiscalPrinter& p);
void SetFWUpdatePollInterval(TFiscalPrinter& p, std::int32_t value);

int SetDFUMode(TFiscalPrinter& p);  // the register awaits firmware over USB, and nothing else

}  // namespace firmware
}  // namespace talvex
