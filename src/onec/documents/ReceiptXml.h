// Reads the receipts, text documents and corrections that 1C:Enterprise hands over by its standards
// 1.7 and 2.2. What cannot be right is refused here, ahead of the first command: a
// std::runtime_error whose text 1C shows.
#pragma once

#include <string>
#include <string_view>

#include "fiscaldata/Positions1C.h"
#include "foundation/Xml.h"

namespace talvex {

enum class Package {
    Receipt,
    Text,  // prints texts and barcodes only
};

// `BPOVersion`, `FFDversion` and `ItemNameLength` must be set.
void ReadFromXML(TPositions1C& receipt, std::string_view xml, Package package = Package::Receipt);

// Corrections of standard 1.7.
struct TCheckCorrectionParamsRec {
    std::int32_t PaymentType = 0;
    std::int32_t TaxType = 0;  // 1C's number of the tax system
    Currency Cash;
    Currency CashLessType1, CashLessType2, CashLessType3;
};

TCheckCorrectionParamsRec ParseCheckCorrection(std::string_view xml);
TCheckCorrectionParamsRec22 ParseCheckCorrection22(std::string_view xml);

// What the documents of all standards have in common.

// The element that holds the document. A text document without it is empty.
pugi::xml_node PackageElement(const pugi::xml_document& document, Package package);

void CheckRange(const char* attribute, std::int32_t value, std::int32_t least, std::int32_t most);
void CheckAgentSign(const char* attribute, const std::string& sign);  // 0 to 7, if there is one

}  // namespace talvex
