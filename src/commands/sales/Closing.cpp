#include "commands/sales/Closing.h"

#include "commands/FiscalPrinter.h"
#include "commands/sales/Acts.h"
#include "commands/sales/ReceiptSum.h"

namespace talvex {

std::array<Currency, 16> paymentsOf(const TFiscalPrinter& p, std::uint16_t closing) {
    if (actOf(closing) != Act::CloseReceiptInDetail) return {p.Summ1, p.Summ2, p.Summ3, p.Summ4};
    return {p.Summ1, p.Summ2,  p.Summ3,  p.Summ4,  p.Summ5,  p.Summ6,  p.Summ7,  p.Summ8,
            p.Summ9, p.Summ10, p.Summ11, p.Summ12, p.Summ13, p.Summ14, p.Summ15, p.Summ16};
}

Currency totalOf(const TFiscalPrinter& p, std::uint16_t closing, Currency subtotal) {
    return closesFiscally(closing) ? closingTotal(subtotal, 0, {p.RoundingSumm * 100})
                                   : closingTotal(subtotal, p.DiscountOnCheck);
}

}  // namespace talvex
