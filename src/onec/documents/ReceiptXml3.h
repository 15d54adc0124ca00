// Reads the receipts, corrections and text documents that 1C:Enterprise hands over by its standards
// 3.x. As with the older ones, what cannot be right is refused here, ahead of the first command.
#pragma once

#include <string_view>

#include "fiscaldata/Positions1C3.h"
#include "onec/documents/ReceiptXml.h"

namespace talvex::standard3 {

// `BPOVersion`, `FFDversion` and `ItemNameLength` must be set.
void ReadFromXML(TPositions1C3& receipt, std::string_view xml, Package package = Package::Receipt);

// Whether 1C has named the VAT of every taxed line. Otherwise the register works it out.
bool HasTaxSums(const TPositions1C3& receipt);

// The one code that registers below format 1.2 take. Its MarkingType is -1 when there is none.
TItemCodeData GetItemCodeData(const TGoodCodeData& codes);

}  // namespace talvex::standard3
