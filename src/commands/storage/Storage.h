// The fiscal storage's state, and the documents of its own life: registrations, settlements, its
// end.
#pragma once

#include <string>

namespace talvex {

class TFiscalPrinter;

namespace storage {

int FNGetStatus(TFiscalPrinter& p);
int FNGetSerial(TFiscalPrinter& p);
int FNGetExpirationTime(TFiscalPrinter& p);
int FNGetVersion(TFiscalPrinter& p);
int FNGetFreeMemoryResource(TFiscalPrinter& p);
int FNGetCurrentSessionParams(TFiscalPrinter& p);
int FNGetInfoExchangeStatus(TFiscalPrinter& p);
int FNGetOSUSupportStatus(TFiscalPrinter& p);
int FNGetNonClearableSumm(TFiscalPrinter& p);
int FNGetNonClearableSummEx(TFiscalPrinter& p);
int FNResetState(TFiscalPrinter& p);
int FNCancelDocument(TFiscalPrinter& p);
int WriteRNMTj(TFiscalPrinter& p);

int FNBeginRegistrationReport(TFiscalPrinter& p);
int FNBuildRegistrationReport(TFiscalPrinter& p);
int FNBuildReregistrationReport(TFiscalPrinter& p);
int FNGetFiscalizationResult(TFiscalPrinter& p);
int FNGetFiscalizationResultByNumber(TFiscalPrinter& p);
int FNBuildCalculationStateReport(TFiscalPrinter& p);
int FNCloseFiscalMode(TFiscalPrinter& p);
int FNBeginOpenSession(TFiscalPrinter& p);
int FNInterruptFiscalDocumentReading(TFiscalPrinter& p);  // reads away what is being put out
std::string FiscalSignAsString(TFiscalPrinter& p);

}  // namespace storage
}  // namespace talvex
