// Commands for whoever installs and repairs registers: test runs, dumps, resets, the modem, bytes
// sent as they are, files for the register's memory card.
#pragma once

namespace talvex {

class TFiscalPrinter;

namespace service {

int Beep(TFiscalPrinter& p);
int Test(TFiscalPrinter& p);
int InterruptTest(TFiscalPrinter& p);
int DampRequest(TFiscalPrinter& p);
int ResetSettings(TFiscalPrinter& p);
int InitEEPROM(TFiscalPrinter& p);
int RebootKKT(TFiscalPrinter& p);
int SetPointPosition(TFiscalPrinter& p);
int GetECRParams(TFiscalPrinter& p);
int ReadModemParameter(TFiscalPrinter& p);
int WriteModemParameter(TFiscalPrinter& p);
int ExchangeBytes(TFiscalPrinter& p);
int LoadFileOnSDCard(TFiscalPrinter& p);
int LoadBlockOnSDCard(TFiscalPrinter& p);
int SetSCPassword(TFiscalPrinter& p);
int Ping(TFiscalPrinter& p);
int ReadLoaderVersion(TFiscalPrinter& p);
// The host's own way into frames without checksums. The driver itself goes there and back with the
// setting PlainTransferMode.
int PlainTransferEnable(TFiscalPrinter& p);
int PlainTransferDisable(TFiscalPrinter& p);

}  // namespace service
}  // namespace talvex
