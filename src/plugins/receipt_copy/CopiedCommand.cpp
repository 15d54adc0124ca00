#include "plugins/receipt_copy/CopiedCommand.h"

#include <algorithm>

#include "commands/FiscalPrinter.h"

namespace talvex {

CopiedCommand::CopiedCommand(TFiscalPrinter& driver, std::uint16_t command)
    : ReportedCommand(driver, command),
      checkType(driver.CheckType),
      measureUnit(driver.MeasureUnit),
      taxType(driver.TaxType),
      isDivided(driver.DivisionalQuantity),
      hasOwnSum(act == Act::FiscalItem && driver.Summ1Enabled),
      numerator(driver.Numerator),
      denominator(driver.Denominator),
      itemDiscount(driver.DiscountValue),
      itemSurcharge(driver.ChargeValue),
      rounding{driver.RoundingSumm * 100} {
    if (act == Act::CloseReceiptInDetail) {
        allPayments = {driver.Summ1,  driver.Summ2,  driver.Summ3,  driver.Summ4,
                       driver.Summ5,  driver.Summ6,  driver.Summ7,  driver.Summ8,
                       driver.Summ9,  driver.Summ10, driver.Summ11, driver.Summ12,
                       driver.Summ13, driver.Summ14, driver.Summ15, driver.Summ16};
    } else {
        std::ranges::copy(payments, allPayments.begin());
    }
    if (closesFiscally(command)) {
        documentNumber = static_cast<std::uint32_t>(driver.DocumentNumber);
        fiscalSign = static_cast<std::uint32_t>(driver.FiscalSign);
    }
}

}  // namespace talvex
