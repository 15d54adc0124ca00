// One line of a fiscal receipt that 1C:Enterprise hands over whole: printed as 1C wants it, then
// registered, with all that the tax office wants to know of it.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "fiscaldata/Positions1C.h"
#include "onec/receipts/Receipts1C.h"

namespace talvex::receipts {

// Standard 1.7 names an amount that need not be price times quantity. Registers want it so: some
// pieces then get a price of their own.
std::vector<TFiscalString22> RegisterLines(const TFiscalString& line);

// Into the receipt that is open, under the caller's port lock.
void PrintFiscalLineFN(TDevice1C& device, const TFiscalString22& line);

// Registers the line. Without a sum of its own for the tax the register computes it.
template <class Line>
void DoOperation(TDevice1C& device, const Line& line, std::string_view name,
                 std::optional<Currency> taxSum = {}) {
    using I = ITalvex49;
    const TMainObject& driver = device.Driver();
    driver.set(&I::Set_Tax1, line.Tax);
    driver.set(&I::Set_Tax2, 0);
    driver.set(&I::Set_Tax3, 0);
    driver.set(&I::Set_Tax4, 0);
    driver.set(&I::Set_StringForPrinting, name);
    driver.set(&I::Set_Price, DoubleToCurrency(line.PriceWithDiscount));
    driver.set(&I::Set_Quantity, line.Quantity);
    driver.set(&I::Set_Summ1Enabled, true);
    driver.set(&I::Set_Summ1, DoubleToCurrency(line.SumWithDiscount));
    driver.set(&I::Set_Department, line.Department);
    driver.set(&I::Set_BarCode, "0");
    driver.set(&I::Set_DiscountName, "");
    driver.set(&I::Set_TaxValueEnabled, taxSum.has_value());
    driver.set(&I::Set_TaxValue, taxSum.value_or(Currency{}));
    driver.set(&I::Set_PaymentTypeSign, line.SignMethodCalculation);
    driver.set(&I::Set_PaymentItemSign, line.SignCalculationObject);
    driver.set(&I::Set_CheckType, device.fRecType);
    CheckFirstLine(device);
    // Once only: it may have sold the item and failed behind it.
    device.Check(driver.run(&I::FNOperation), "Ошибка FNOperation");
    if (device.FSum) device.FSum->add(DoubleToCurrency(line.SumWithDiscount));
}

// What stands between the receipt's head and its closing. Once the receipt is open, the driver need
// not ask ahead of each line whether the shift is. Some registers open it with the first line.
template <class Positions, class Print>
void PrintPositions(TDevice1C& device, const Positions& positions, Print print) {
    struct Asking {
        const TMainObject& driver;
        bool asks = driver.get(&ITalvex49::Get_AutoOpenSession);
        ~Asking() { driver.set(&ITalvex49::Set_AutoOpenSession, asks); }
    } const asking{device.Driver()};
    for (const auto& position : positions) {
        if (device.FCapOpenCheck || (device.FSum && !device.FSum->isEmpty()))
            device.Driver().set(&ITalvex49::Set_AutoOpenSession, false);
        print(position);
    }
}

// The line is sold without it, if need be.
void SendExcise(TDevice1C& device, const std::string& amount);

void PrintDiscount(TDevice1C& device, double discount);  // a surcharge below zero

// At the two edges of the paper.
void PrintPair(TDevice1C& device, std::string_view name, std::string_view value);

}  // namespace talvex::receipts
