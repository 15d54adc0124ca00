// One line of a fiscal receipt that 1C:Enterprise hands over whole: printed as 1C wants it, then
// registered, with all that the tax office wants to know of it.
#pragma once

#include <string_view>
#include <vector>

#include "fiscaldata/Positions1C.h"
#include "onec/Device1C.h"

namespace talvex::receipts {

// Standard 1.7 names an amount that need not be price times quantity. Registers want it so: some
// pieces then get a price of their own.
std::vector<TFiscalString22> RegisterLines(const TFiscalString& line);

// Into the receipt that is open, under the caller's port lock.
void PrintFiscalLineFN(TDevice1C& device, const TFiscalString22& line);

// At the two edges of the paper.
void PrintPair(TDevice1C& device, std::string_view name, std::string_view value);

}  // namespace talvex::receipts
