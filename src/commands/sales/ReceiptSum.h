// Is the open receipt mine? A register that has lost its receipt silently begins another one with
// the next line, and neither its mode nor its numbers tell the two apart. The sum does: whoever
// fills a receipt counts what the register has taken, and compares before he closes it.
#pragma once

#include <cstdlib>

#include "foundation/BinUtils.h"
#include "foundation/Currency.h"

namespace talvex {

class ReceiptSum {
  public:
    // Of a line that the register has taken. A discount is below zero.
    void add(Currency sum) {
        sum_.units += sum.units;
        ++lines_;
    }
    // Registers round each quantity times price in their own way.
    bool fits(Currency subtotal) const {
        constexpr std::int64_t kopeck = 100;
        return std::abs(subtotal.units - sum_.units) <= kopeck * lines_;
    }

    // Whether the line is in a receipt that comes to this.
    bool has(Currency line, Currency subtotal) const {
        const std::int64_t more = subtotal.units - sum_.units;
        return std::abs(more - line.units) < std::abs(more);
    }
    bool isEmpty() const { return lines_ == 0; }

  private:
    Currency sum_;
    int lines_ = 0;
};

// What a closing makes of the register's subtotal. A percentage below zero is a surcharge; the
// register gets it in hundredths.
inline Currency closingTotal(Currency subtotal, double discount, Currency rounding = {}) {
    const double part = static_cast<double>(Round2(discount * 100)) / 1'000'000;
    const std::int64_t kopecks = Round2(static_cast<double>(subtotal.units) * part);
    return {subtotal.units - kopecks * 100 - rounding.units};
}

}  // namespace talvex
