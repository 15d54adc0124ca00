#include "foundation/TimeZones.h"

#include "platform/Machine.h"

namespace talvex {

std::optional<int> GetSystemTimeZone() {
    const int east = minutesEastOfUTC(), zone = east / 60 - 1;
    if (east % 60 != 0 || zone < westernmostZone || zone > easternmostZone) return std::nullopt;
    return zone;
}

}  // namespace talvex
