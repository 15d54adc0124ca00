#include "plugins/ReceiptText.h"

#include <fmt/format.h>

#include <cmath>
#include <cstdlib>

#include "commands/sales/ReceiptSum.h"
#include "foundation/Format.h"

namespace talvex {

std::size_t usualLineWidth(int model) {
    switch (model) {
        case 0:
        case 1:
        case 4:
        case 8:
            return 36;
        case 6:
            return 32;
        case 7:
        case 14:
            return 50;
        case 9:
            return 48;
        default:
            return 40;
    }
}

std::string sumText(Currency sum) { return "=" + CurrencyToStr(sum); }

std::string taxLetters(std::span<const std::int32_t> taxes) {
    constexpr std::string_view names[] = {"А", "Б", "В", "Г"};
    std::string letters;
    for (const std::int32_t tax : taxes) {
        if (tax <= 0) break;
        if (tax <= std::ssize(names)) letters += names[tax - 1];
    }
    return letters.empty() ? letters : "_" + letters;
}

std::string_view adjustmentTitle(std::uint16_t command) {
    switch (command) {
        case 0x86:
            return "СКИДКА";
        case 0x87:
            return "НАДБАВКА";
        case 0x8A:
            return "СТОРНО СКИДКИ";
        default:
            return "СТОРНО НАДБАВКИ";
    }
}

ReceiptLines itemLines(const ReportedCommand& item, std::string_view label,
                       std::string_view taxes) {
    return {{std::string(label), QuantityToStr(item.quantity) + " X " + CurrencyToStr(item.price)},
            {Format("%.2d", item.department), sumText(item.sum).append(taxes)}};
}

ReceiptLines discountLines(const ReportedCommand& closing, double leastPercent, Currency& total) {
    const double percent = closing.discount;
    if (std::abs(percent) < leastPercent) return {};
    const Currency before = total;
    total = closingTotal(before, percent);
    return {{"ВСЕГО", sumText(before)},
            {fmt::format("{} {} %", percent > 0 ? "СКИДКА" : "НАДБАВКА",
                         CurrencyToStr(DoubleToCurrency(std::abs(percent)))),
             sumText({std::abs(before.units - total.units)}) + taxLetters(closing.taxes)}};
}

ReceiptLines paymentLines(Currency total, std::span<const Currency> payments,
                          std::span<const std::string> names, Currency change) {
    ReceiptLines lines = {{"ИТОГ", sumText(total)}};
    for (std::size_t type = 0; type < payments.size(); ++type)
        if (payments[type].units > 0) lines.push_back({names[type], sumText(payments[type])});
    if (change.units > 0) lines.push_back({"СДАЧА", sumText(change)});
    return lines;
}

Currency keptMoney(std::span<const Currency> payments, Currency change) {
    Currency kept{-change.units};
    for (const Currency payment : payments) kept.units += payment.units;
    return kept;
}

}  // namespace talvex
