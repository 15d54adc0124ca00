#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/fonts/Fonts.h"
#include "commands/sales/Sales.h"
#include "foundation/BinUtils.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"

namespace talvex::sales {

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

void makeOnePiece(TFiscalPrinter& p) {
    if (const auto failure = p.Cmd(0x80).Quantity().failure()) throw *failure;
    const int width = fonts::GetCharLineLength(p);
    const int factor = p.GetSummFactor();
    const auto sum = sumOf(p.ToMoneyUnits(p.Price), Round2(p.Quantity * quantityUnit));
    if (!sum) throw InvalidProperty("Price");

    p.UpdateStringForPrinting();
    p.ItemNameLength = 0;  // holds for the name, not for the whole line
    const std::string calculation = Format("%.6f X %.*f", p.Quantity, factor == 1 ? 0 : 2, p.Price);
    p.StringForPrinting = itemLine(p.StringForPrinting, calculation, width);
    p.Quantity = 1;
    p.Price = {*sum * (10'000 / factor)};
}

int atExactPrice(TFiscalPrinter& p, int (*operation)(TFiscalPrinter&)) try {
    const Kept kept(p.Quantity, p.Price, p.StringForPrinting, p.ItemNameLength);
    makeOnePiece(p);
    return operation(p);
} catch (const std::exception& error) {
    return p.HandleException(error);
}

}  // namespace

int SaleEx(TFiscalPrinter& p) { return p.beginReceipt(atExactPrice(p, &Sale)); }
int BuyEx(TFiscalPrinter& p) { return p.beginReceipt(atExactPrice(p, &Buy)); }
int ReturnSaleEx(TFiscalPrinter& p) { return p.beginReceipt(atExactPrice(p, &ReturnSale)); }
int ReturnBuyEx(TFiscalPrinter& p) { return p.beginReceipt(atExactPrice(p, &ReturnBuy)); }
int StornoEx(TFiscalPrinter& p) { return atExactPrice(p, &Storno); }

}  // namespace talvex::sales
