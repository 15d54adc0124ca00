// The fiscal memory of older registers: fiscalization, its records and the reports from them.
#pragma once

#include <talvex/automation.h>

namespace talvex {

class TFiscalPrinter;

namespace memory {

int Fiscalization(TFiscalPrinter& p);
int FiscalizationWithLongRNM(TFiscalPrinter& p);
int GetFiscalizationParameters(TFiscalPrinter& p);
int SetSerialNumber(TFiscalPrinter& p);
int SetLongSerialNumber(TFiscalPrinter& p);
int InitFM(TFiscalPrinter& p);
int GetFMRecordsSum(TFiscalPrinter& p);
int CheckFM(TFiscalPrinter& p);
int FiscalReportForDatesRange(TFiscalPrinter& p);
int FiscalReportForSessionRange(TFiscalPrinter& p);
int GetShortReportInSessionRange(TFiscalPrinter& p);
int GetShortReportInDatesRange(TFiscalPrinter& p);

DATE Get_FirstSessionDate(TFiscalPrinter& p);  // 0 for an impossible one
DATE Get_LastSessionDate(TFiscalPrinter& p);
void Set_FirstSessionDate(TFiscalPrinter& p, DATE value);
void Set_LastSessionDate(TFiscalPrinter& p, DATE value);

}  // namespace memory
}  // namespace talvex
