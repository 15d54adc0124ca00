// Money: a whole number of ten-thousandths, so that sums are exact.
#pragma once

#include <compare>
#include <cstdint>

namespace talvex {

struct Currency {
    std::int64_t units = 0;

    friend auto operator<=>(const Currency&, const Currency&) = default;
};

}  // namespace talvex
