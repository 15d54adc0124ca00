// Documents that 1C:Enterprise hands over whole by standards 1.7 and 2.2.
#pragma once

#include <string>
#include <string_view>

#include "onec/Device1C.h"

namespace talvex {

namespace standard17 {

// The check number is that of the document in the fiscal storage.
void ProcessCheckCorrection(TDevice1C& device, std::string_view CashierName,
                            std::string_view CheckCorrectionPackage, int& CheckNumber,
                            int& SessionNumber, std::string& FiscalSign,
                            std::string& AddressSiteInspections);

void PrintTextDocument(TDevice1C& device, std::string_view DocumentPackage);

}  // namespace standard17

namespace standard22 {

void PrintXReport(TDevice1C& device, std::string_view InputParameters);

}  // namespace standard22

}  // namespace talvex
