// Shifts: opening and closing them, the register's counters and its clock.
#pragma once

#include <string>

namespace talvex {

class TFiscalPrinter;

namespace shifts {

int OpenSession(TFiscalPrinter& p);
// For what needs an open shift, when the host leaves it to the driver to open one.
int SafeOpenSession(TFiscalPrinter& p);
int PrintReportWithCleaning(TFiscalPrinter& p);  // closes the shift
int EKLZJournalOnSessionNumber(TFiscalPrinter& p);
int JournalOperation(TFiscalPrinter& p);

int GetCashReg(TFiscalPrinter& p);
int GetCashRegEx(TFiscalPrinter& p);
int GetOperationReg(TFiscalPrinter& p);
int GetWareBaseCashRegs(TFiscalPrinter& p);
std::string NameCashReg(TFiscalPrinter& p);
std::string NameCashRegEx(TFiscalPrinter& p);
std::string NameOperationReg(TFiscalPrinter& p);

int SetDate(TFiscalPrinter& p);
int ConfirmDate(TFiscalPrinter& p);
int SetTime(TFiscalPrinter& p);
int WriteTimeZone(TFiscalPrinter& p);  // into its settings: TimeZone, or for 0 the computer's
std::string Get_TimeStr(TFiscalPrinter& p);
void Set_TimeStr(TFiscalPrinter& p, const std::string& value);

}  // namespace shifts
}  // namespace talvex
