#include "plugins/ReportedCommand.h"

#include "commands/FiscalPrinter.h"
#include "commands/sales/Sales.h"
#include "foundation/BinUtils.h"

namespace talvex {

namespace {

bool isItem(Act act) {
    return act == Act::Item || act == Act::FiscalItem || act == Act::DiscountedItem ||
           act == Act::Storno;
}

}  // namespace

ReportedCommand::ReportedCommand(TFiscalPrinter& driver, std::uint16_t command)
    : act(actOf(command)),
      code(command),
      result(driver.ResultCode),
      text(driver.StringForPrinting),
      department(driver.Department),
      taxes{driver.Tax1, driver.Tax2, driver.Tax3, driver.Tax4},
      payments{driver.Summ1, driver.Summ2, driver.Summ3, driver.Summ4},
      change(driver.Change),
      discount(closesFiscally(command) ? 0 : driver.DiscountOnCheck) {
    if (!isItem(act)) return;
    constexpr int pieces = 1'000'000;
    quantity = {Round2(driver.Quantity * pieces / driver.GetQuantityFactor())};
    // Fiscal items have more decimals, and may bring their sum along.
    const bool isFiscal = act == Act::FiscalItem;
    const std::int64_t millionths =
        isFiscal ? Round2(driver.Quantity * pieces) : quantity.thousandths * 1000;
    const std::int64_t perUnit = 10'000 / driver.GetSummFactor();
    price = {driver.ToMoneyUnits(driver.Price) * perUnit};
    sum = sales::sumAsSent(driver, millionths, isFiscal && driver.Summ1Enabled);
}

}  // namespace talvex
