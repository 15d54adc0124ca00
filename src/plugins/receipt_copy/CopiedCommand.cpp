/*
 * Takes what a copy shows out of the driver's properties in one go, before later questions to the
 * register put their answers there.
 */
#include "plugins/receipt_copy/CopiedCommand.h"

#include "commands/FiscalPrinter.h"
#include "commands/sales/Closing.h"

namespace talvex {

CopiedCommand::CopiedCommand(TFiscalPrinter& driver, std::uint16_t command)
    : ReportedCommand(driver, command),
      allPayments(paymentsOf(driver, command)),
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
    if (closesFiscally(command)) {
        // The casts turn a negative property back into the unsigned number: -1 becomes 4294967295.
        // After a closing that is not fiscal both stay 0.
        documentNumber = static_cast<std::uint32_t>(driver.DocumentNumber);
        fiscalSign = static_cast<std::uint32_t>(driver.FiscalSign);
    }
}

}  // namespace talvex
