// Sales, corrections and texts that 1C:Enterprise hands over whole by its standards 1.7 and 2.2.
#pragma once

#include <string>
#include <string_view>

#include "onec/device/Device1C.h"

namespace talvex {

namespace standard17 {

// The check number is that of the document in the fiscal storage. A register whose storage has
// fallen silent is restarted, and the receipt is made once all the same.
void ProcessCheck(TDevice1C& device, std::string_view CashierName, bool Electronically,
                  std::string_view CheckPackage, int& CheckNumber, int& SessionNumber,
                  std::string& FiscalSign, std::string& AddressSiteInspections);
void ProcessCheckCorrection(TDevice1C& device, std::string_view CashierName,
                            std::string_view CheckCorrectionPackage, int& CheckNumber,
                            int& SessionNumber, std::string& FiscalSign,
                            std::string& AddressSiteInspections);

void PrintTextDocument(TDevice1C& device, std::string_view DocumentPackage);

}  // namespace standard17

namespace standard22 {

// The cashier is named in the package.
void ProcessCheck(TDevice1C& device, bool Electronically, std::string_view CheckPackage,
                  int& CheckNumber, int& SessionNumber, std::string& FiscalSign,
                  std::string& AddressSiteInspections);
void ProcessCheckCorrection(TDevice1C& device, std::string_view CheckCorrectionPackage,
                            int& CheckNumber, int& SessionNumber, std::string& FiscalSign,
                            std::string& AddressSiteInspections);

}  // namespace standard22

}  // namespace talvex
