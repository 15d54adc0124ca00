// What the host's properties say of a receipt that a command is to close.
#pragma once

#include <array>
#include <cstdint>

#include "foundation/Currency.h"

namespace talvex {

class TFiscalPrinter;

// Cash first. Older closings know four of them.
std::array<Currency, 16> paymentsOf(const TFiscalPrinter& p, std::uint16_t closing);
// What it makes of the register's subtotal.
Currency totalOf(const TFiscalPrinter& p, std::uint16_t closing, Currency subtotal);

}  // namespace talvex
