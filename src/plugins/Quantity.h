// How much of an item is sold.
#pragma once

#include <cstdint>
#include <string>

namespace talvex {

struct TQuantity {
    std::int64_t thousandths = 0;
};

std::string QuantityToStr(TQuantity quantity);  // "2.000"

}  // namespace talvex
