// The lines of a receipt much as the register prints them, for plug-ins that show it to others.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "plugins/ReportedCommand.h"

namespace talvex {

struct ReceiptLine {
    std::string start, end;  // the end stands at the right edge of the paper
};
using ReceiptLines = std::vector<ReceiptLine>;

// Characters in a line of a model that cannot be asked.
std::size_t usualLineWidth(int model);

std::string sumText(Currency sum);                            // "=12.50"
std::string taxLetters(std::span<const std::int32_t> taxes);  // "_АБ", or nothing
std::string_view adjustmentTitle(std::uint16_t command);

ReceiptLines itemLines(const ReportedCommand& item, std::string_view label, std::string_view taxes);

// Takes the discount on the whole receipt off its total. One of fewer percent has no lines.
ReceiptLines discountLines(const ReportedCommand& closing, double leastPercent, Currency& total);
ReceiptLines paymentLines(Currency total, std::span<const Currency> payments,
                          std::span<const std::string> names, Currency change);
// What a receipt comes to as far as its payments tell.
Currency keptMoney(std::span<const Currency> payments, Currency change);

}  // namespace talvex
