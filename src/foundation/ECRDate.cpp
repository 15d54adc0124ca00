/*
 * Turns three register bytes, or a whole TECRDateTime, into a DATE. The four Str2 functions share
 * read and differ in two choices: how a byte becomes a number, and whether the three numbers are a
 * date or a time.
 */
#include "foundation/ECRDate.h"

#include <algorithm>

#include "foundation/BinUtils.h"
#include "platform/Date.h"

namespace talvex {

namespace {

using Parts = int[3];

int asNumber(std::uint8_t byte) { return byte; }

DATE read(ByteView bytes, std::size_t index, int (*decode)(std::uint8_t),
          DATE (*convert)(const Parts&)) {
    Parts parts;
    // The size is compared first because the subtraction is unsigned: with 2 bytes, 2 - 3 would
    // wrap to a huge number and let a bad index through.
    if (bytes.size() < std::size(parts) || index > bytes.size() - std::size(parts)) return 0;
    std::transform(bytes.begin() + index, bytes.begin() + index + std::size(parts), parts, decode);
    return convert(parts);
}

DATE dateOf(const Parts& parts) {
    // The bytes come as day, month, year: 5, 3, 24 is 5 March 2024.
    return toDate({2000 + parts[2], parts[1], parts[0]}).value_or(0);
}

DATE timeOf(const Parts& parts) {
    return toDate({.hour = parts[0], .minute = parts[1], .second = parts[2]}).value_or(0);
}

}  // namespace

DATE ECRDateTimeToDateTime(const TECRDateTime& value) {
    return toDate({2000 + value.Year, value.Month, value.Day, value.Hour, value.Min, value.Sec})
        .value_or(0);
}

DATE Str2Date(ByteView bytes, std::size_t index) { return read(bytes, index, asNumber, dateOf); }

DATE Str2DateBCD(ByteView bytes, std::size_t index) {
    return read(bytes, index, ByteBCDToInt, dateOf);
}

DATE Str2Time(ByteView bytes, std::size_t index) { return read(bytes, index, asNumber, timeOf); }

DATE Str2TimeBCD(ByteView bytes, std::size_t index) {
    return read(bytes, index, ByteBCDToInt, timeOf);
}

}  // namespace talvex
