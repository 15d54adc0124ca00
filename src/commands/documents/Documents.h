// The documents that the fiscal storage keeps: to find and read, as text for people, on paper, and
// as the code that a receipt carries for the tax office.
#pragma once

#include <string>
#include <string_view>

#include <talvex/automation.h>

#include "foundation/Currency.h"

namespace talvex {

class Command;
class TFiscalPrinter;

namespace documents {

// DocumentNumber says which one.
int Find(TFiscalPrinter& p);
int Request(TFiscalPrinter& p);  // its blocks are read by the command FF3B
// One tag of a registration, or for wholeRegistration the report in such blocks.
int RequestRegistration(TFiscalPrinter& p);
inline constexpr int wholeRegistration = 65535;  // as TagNumber

int GetAsString(TFiscalPrinter& p);  // into StringForPrinting, a line for each tag
int Print(TFiscalPrinter& p);
int ReadFiscalBarcode(TFiscalPrinter& p);  // of a receipt, into BarCode

// What the operator has confirmed
int GetOFDTicket(TFiscalPrinter& p);
int PrintOperatorConfirm(TFiscalPrinter& p);

// The archive, as Archive.h describes it
int BeginReadArchive(TFiscalPrinter& p);
int ReadArchiveItem(TFiscalPrinter& p);
int SaveArchive(TFiscalPrinter& p);

// For DocumentReader
Command documentRequest(TFiscalPrinter& p);
Command ticketRequest(TFiscalPrinter& p);
Command wholeRegistrationRequest(TFiscalPrinter& p);

// The code that a buyer scans to have a receipt checked.
std::string MakeFiscalQR(std::string_view storage, std::string_view document,
                         std::string_view fiscalSign, int operationType, Currency sum, DATE moment);

}  // namespace documents
}  // namespace talvex
