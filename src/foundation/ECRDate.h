// Dates and times as the register sends them, and what they are for the host: DATE, in which an
// impossible date or time is 0. Positions count from 0.
#pragma once

#include <cstddef>
#include <cstdint>

#include <talvex/automation.h>

#include "platform/Bytes.h"

namespace talvex {

struct TECRDate {
    std::uint8_t Day, Month, Year;  // since 2000

    friend bool operator==(const TECRDate&, const TECRDate&) = default;
};
struct TECRTime {
    std::uint8_t Hour, Min, Sec;

    friend bool operator==(const TECRTime&, const TECRTime&) = default;
};
struct TECRDateTime {
    std::uint8_t Day, Month, Year, Hour, Min, Sec;
};

DATE ECRDateTimeToDateTime(const TECRDateTime& value);

// The three bytes from `index` on; the BCD forms hold two decimal digits in each.
DATE Str2Date(ByteView bytes, std::size_t index);
DATE Str2DateBCD(ByteView bytes, std::size_t index);
DATE Str2Time(ByteView bytes, std::size_t index);
DATE Str2TimeBCD(ByteView bytes, std::size_t index);

}  // namespace talvex
