// What a copy shows of the host's command.
#pragma once

#include <array>
#include <string>

#include "plugins/ReportedCommand.h"

namespace talvex {

struct CopiedCommand : ReportedCommand {
    CopiedCommand(TFiscalPrinter& driver, std::uint16_t command);

    std::array<Currency, 16> allPayments{};
    int checkType, measureUnit, taxType;
    bool isDivided;  // a part of one piece
    bool hasOwnSum;  // which is not that of quantity and price
    std::string numerator, denominator;
    Currency itemDiscount, itemSurcharge, rounding;
    // Of the closed receipt, when the register has told them with its answer
    std::uint32_t documentNumber = 0, fiscalSign = 0;
};

}  // namespace talvex
