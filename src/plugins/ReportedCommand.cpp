#include "plugins/ReportedCommand.h"

#include "commands/FiscalPrinter.h"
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
    // In the register's money units, as it adds the item up itself.
    const std::int64_t perUnit = 10'000 / driver.GetSummFactor();
    const std::int64_t unitPrice = driver.ToMoneyUnits(driver.Price);
    price = {unitPrice * perUnit};
    sum = {Round2(static_cast<double>(unitPrice) * static_cast<double>(millionths) / pieces) *
           perUnit};
    if (isFiscal && driver.Summ1Enabled) sum = {driver.ToMoneyUnits(driver.Summ1) * perUnit};
}

}  // namespace talvex
