// The host's command as a plug-in finds it in the driver's properties, and what became of it. It is
// taken before the plug-in asks the register anything, since the answers would replace it.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "commands/sales/Acts.h"
#include "foundation/Currency.h"
#include "plugins/Quantity.h"

namespace talvex {

class TFiscalPrinter;

struct ReportedCommand {
    ReportedCommand() = default;
    ReportedCommand(TFiscalPrinter& driver, std::uint16_t command);

    Act act = Act::Other;
    std::uint16_t code = 0;
    int result = 0;
    std::string text;
    TQuantity quantity;
    Currency price, sum;
    int department = 0;
    std::array<std::int32_t, 4> taxes{};
    std::array<Currency, 4> payments{};  // the first is cash, or the sum of other commands
    Currency change;
    double discount = 0;  // percent, on the whole receipt; fiscal closings send none
};

}  // namespace talvex
