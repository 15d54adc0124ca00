// A whole sale of 1C:Enterprise by its standards 1.7 and 2.2 becomes one fiscal receipt, made by
// the register. 1C books the sale by the answer alone.
#pragma once

#include <string>
#include <string_view>

#include "onec/Device1C.h"
#include "onec/ReceiptXml.h"

namespace talvex::receipts {

// The outputs are set when the receipt is there. One that fails is cancelled; the older standard
// leaves it open when only its closing is refused. A package whose receipt was made by an earlier
// call, of which nobody knew, gets that receipt.
void doProcessCheck(TDevice1C& device, std::string_view CashierName, bool Electronically,
                    std::string_view CheckPackage, int& CheckNumber, int& SessionNumber,
                    std::string& FiscalSign, std::string& AddressSiteInspections);

TPositions1C ReadReceipt(const TDevice1C& device, std::string_view package);

}  // namespace talvex::receipts
