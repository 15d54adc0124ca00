// Tax systems: 1C:Enterprise numbers them and writes lists ("0,2"), the register has a bit for
// each. Tax rates: 1C writes them ("20/120"), the register numbers them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace talvex {

std::string GetTaxVariant(int bits);  // "0" for none
std::string EncodeCodes(int bits);    // other lists are empty then

// What is no number counts as 0, and an unknown system does not count.
std::uint8_t ParseTaxSystem(std::string_view text);

// For registrations, which cannot be taken back: empty items are left out, and one that is no
// number is refused, with the attribute's name. Likewise for other lists of bits.
std::uint32_t LoadCodes(std::string_view attribute, std::string_view text, int last);

// Raises for a rate that is unknown, or newer than the last one.
std::int32_t TaxToInt(std::string_view rate, std::int32_t last);

}  // namespace talvex
