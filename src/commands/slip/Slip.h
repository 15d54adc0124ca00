// Documents on a sheet that is put into the register: receipts, whose every part is printed where
// the host or the register's own settings say, and text from a buffer of lines.
#pragma once

#include "platform/Bytes.h"

namespace talvex {

class TFiscalPrinter;

namespace slip {

// The sheet, and the distance between its lines
int Configure(TFiscalPrinter& p);
int ConfigureEvenly(TFiscalPrinter& p);  // the same distance between all lines
int GetInterval(TFiscalPrinter& p);      // below one line; kept by the driver
int SetInterval(TFiscalPrinter& p);
Bytes AllIntervals(TFiscalPrinter& p);                        // a byte for each line
void SetAllIntervals(TFiscalPrinter& p, const Bytes& value);  // those of the first lines

// Receipts. The Standard ones are laid out by the register.
int Open(TFiscalPrinter& p);
int OpenStandard(TFiscalPrinter& p);
int Register(TFiscalPrinter& p);
int RegisterStandard(TFiscalPrinter& p);
int Discount(TFiscalPrinter& p);
int DiscountStandard(TFiscalPrinter& p);
int Charge(TFiscalPrinter& p);
int ChargeStandard(TFiscalPrinter& p);
int Close(TFiscalPrinter& p);
int CloseStandard(TFiscalPrinter& p);

// Text, and the sheet's way through the printer
int FillLine(TFiscalPrinter& p);
int ClearLine(TFiscalPrinter& p);
int Print(TFiscalPrinter& p);
int Eject(TFiscalPrinter& p);

}  // namespace slip
}  // namespace talvex
