#include "plugins/Quantity.h"

#include <fmt/format.h>

#include <cstdlib>

namespace talvex {

std::string QuantityToStr(TQuantity quantity) {
    const std::int64_t number = quantity.thousandths;
    return fmt::format("{}{}.{:03}", number < 0 ? "-" : "", std::abs(number / 1000),
                       std::abs(number % 1000));
}

}  // namespace talvex
