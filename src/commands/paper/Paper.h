// Text on the register's paper, and what is done with paper and documents outside a receipt.
#pragma once

#include <string>

namespace talvex {

class TFiscalPrinter;

namespace paper {

int PrintString(TFiscalPrinter& p);
int PrintOneString(TFiscalPrinter& p);  // one line, whatever WrapStrings says
int PrintWideString(TFiscalPrinter& p);
int PrintStringWithFont(TFiscalPrinter& p);
int PrintStringWithWrap(TFiscalPrinter& p);
int PrintText(TFiscalPrinter& p, const std::string& text, bool wrap);  // keeps StringForPrinting
int PrintDocumentTitle(TFiscalPrinter& p);
int PrintHeader(TFiscalPrinter& p);
int FinishDocument(TFiscalPrinter& p);
int PrintAttribute(TFiscalPrinter& p);
int FeedDocument(TFiscalPrinter& p);
void Feed(TFiscalPrinter& p, int lines);  // the receipt's paper; waits a little for a busy printer
int CutCheck(TFiscalPrinter& p);

// The presenter and its shutter
int OpenScreen(TFiscalPrinter& p);
int CloseScreen(TFiscalPrinter& p);
int PresenterKeep(TFiscalPrinter& p);
int PresenterPush(TFiscalPrinter& p);
int OutputReceipt(TFiscalPrinter& p);

// What waits to be printed
int ReadPrintBufferLine(TFiscalPrinter& p);
int ReadReportBufferLine(TFiscalPrinter& p);

}  // namespace paper
}  // namespace talvex
