// Items that are sold as one piece at the price of all: registers round each quantity times price
// in their own way, and the shop wants the sum that it has computed. Quantity and price become part
// of the item's text.

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/fonts/Fonts.h"
#include "foundation/BinUtils.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Vocabulary.h"

namespace talvex {

namespace {

constexpr int quantityUnit = 1'000'000;

// Nothing for a sum that no field of the register could hold. Halves are rounded away from zero.
std::optional<std::int64_t> sumOf(std::int64_t price, std::int64_t quantity) {
    constexpr std::int64_t most = std::int64_t{1} << 40;
    const __int128 product = static_cast<__int128>(price) * quantity;
    const __int128 sum =
        (product + (product < 0 ? -quantityUnit / 2 : quantityUnit / 2)) / quantityUnit;
    if (sum < -most || sum > most) return std::nullopt;
    return static_cast<std::int64_t>(sum);
}

// The name is cut or filled so that the line ends with the calculation, a blank before it.
std::string itemLine(std::string_view name, std::string_view calculation, std::size_t width) {
    const std::size_t taken = lengthOf(calculation) + 1;
    const std::size_t room = width > taken ? width - taken : 0;
    return AddFinalSpaces(name, room) + " " + std::string(calculation);
}

}  // namespace

int TFiscalPrinter::SaleEx() { return opened(atExactPrice(&TFiscalPrinter::Sale)); }
int TFiscalPrinter::BuyEx() { return opened(atExactPrice(&TFiscalPrinter::Buy)); }
int TFiscalPrinter::ReturnSaleEx() { return opened(atExactPrice(&TFiscalPrinter::ReturnSale)); }
int TFiscalPrinter::ReturnBuyEx() { return opened(atExactPrice(&TFiscalPrinter::ReturnBuy)); }
int TFiscalPrinter::StornoEx() { return atExactPrice(&TFiscalPrinter::Storno); }

int TFiscalPrinter::atExactPrice(int (TFiscalPrinter::*operation)()) try {
    const Kept kept(Quantity, Price, StringForPrinting, ItemNameLength);
    makeOnePiece();
    return (this->*operation)();
} catch (const std::exception& error) {
    return HandleException(error);
}

void TFiscalPrinter::makeOnePiece() {
    if (const auto failure = Cmd(0x80).Quantity().failure()) throw *failure;
    const int width = fonts::GetCharLineLength(*this);
    const int factor = GetSummFactor();
    const auto sum = sumOf(ToMoneyUnits(Price), Round2(Quantity * quantityUnit));
    if (!sum) throw InvalidProperty("Price");

    UpdateStringForPrinting();
    ItemNameLength = 0;  // holds for the name, not for the whole line
    const std::string calculation = Format("%.6f X %.*f", Quantity, factor == 1 ? 0 : 2, Price);
    StringForPrinting = itemLine(StringForPrinting, calculation, width);
    Quantity = 1;
    Price = {*sum * (10'000 / factor)};
}

}  // namespace talvex
