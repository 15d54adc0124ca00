/*
 * Turns whole numbers, money, times and text into the value bytes of a tag, and back again.
 * Decimal numbers leave through fvln and come in through decimalsOf, which agree on a first byte
 * that counts the decimals. Doubles pass wholeNumber before they become integers, so a value out
 * of range raises an error.
 */
#include "fiscaldata/FormatTLV.h"

#include <algorithm>
#include <cmath>

#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr int currencyDecimals = 4;
constexpr int doubleDecimals = 6;
constexpr int mostDecimals = 8;
constexpr DATE unixEpoch = 25569;  // 1 January 1970
constexpr double secondsPerDay = 86400;

[[noreturn]] void tooLarge() { RaiseError(result::OtherFailure, "to large data"); }

// The limit is the largest double below 2^63; casting anything beyond the range of int64 would be
// undefined. The cast drops the fraction, so callers round first.
std::int64_t wholeNumber(double value) {
    constexpr double limit = 9.2233720368547748e18;
    if (!(std::abs(value) < limit)) tooLarge();  // not a number included
    return static_cast<std::int64_t>(value);
}

// Trailing zeros go first: 12500 with 4 decimals becomes 125 with 2, written 02 7D. Zero loses all
// its decimals and is written 00 00.
Bytes fvln(std::int64_t digits, int decimals) {
    for (; decimals > 0 && digits % 10 == 0; --decimals) digits /= 10;
    Bytes value = VLN2ValueTLV(digits);
    value.insert(value.begin(), static_cast<std::uint8_t>(decimals));
    return value;
}

int decimalsOf(ByteView value) {
    if (value.size() < 2 || value[0] > mostDecimals)
        RaiseError(result::OtherFailure, GetRes("Неверная длина FVLN"));
    return value[0];
}

// For values that are not negative, which ValueTLV2FVLN checks beforehand: 25 gives 2, 35 gives 4.
std::int64_t tenthHalfToEven(std::int64_t value) {
    const std::int64_t tenth = value / 10, rest = value % 10;
    return tenth + (rest > 5 || (rest == 5 && tenth % 2 != 0));
}

}  // namespace

Bytes Int2ValueTLV(std::int64_t value, int length) {
    if (length < 1 || length > 8) tooLarge();
    return IntToBin(value, length);
}

Bytes VLN2ValueTLV(std::int64_t value) {
    Bytes bytes;
    // Unsigned, so that the shift brings in zeros and the loop ends for negative values too. The
    // test comes last because zero still needs one byte.
    auto rest = static_cast<std::uint64_t>(value);
    do {
        bytes.push_back(static_cast<std::uint8_t>(rest));
        rest >>= 8;
    } while (rest);
    return bytes;
}

Bytes FVLN2ValueTLV(Currency value) { return fvln(value.units, currencyDecimals); }

Bytes FVLND2ValueTLV(double value) {
    // A little more than a half, for halves that binary fractions store just below.
    const double rounding = std::copysign(0.51, value);
    return fvln(wholeNumber(value * 1e6 + rounding), doubleDecimals);
}

Bytes UnixTime2ValueTLV(DATE value) {
    return IntToBin(wholeNumber(std::nearbyint((value - unixEpoch) * secondsPerDay)), 4);
}

Bytes ASCII2ValueTLV(std::string_view text) {
    return encode(text.substr(0, text.find('\0')), CodePage::FiscalText);
}

std::int64_t ValueTLV2Int(ByteView value) {
    return BinToInt(value, 0, std::min<std::size_t>(value.size(), 8));
}

Currency ValueTLV2FVLN(ByteView value) {
    int decimals = decimalsOf(value);
    std::int64_t units = ValueTLV2Int(value.subspan(1));
    if (units < 0) tooLarge();
    // Brings the digits to the four decimals of Currency: 02 7D is 125 with 2 decimals and becomes
    // 12500 units.
    for (; decimals < currencyDecimals; ++decimals)
        if (__builtin_mul_overflow(units, 10, &units)) tooLarge();
    for (; decimals > currencyDecimals; --decimals) units = tenthHalfToEven(units);
    return {units};
}

std::string ValueTLV2FVLNstr(ByteView value) {
    if (value.empty()) return {};
    const std::size_t decimals = decimalsOf(value);
    std::string text = std::to_string(static_cast<std::uint64_t>(ValueTLV2Int(value.subspan(1))));
    if (decimals == 0) return text;
    // Makes room for a digit before the point: 5 with 3 decimals is padded to 0005 and comes out
    // as 0.005.
    if (text.size() <= decimals) text.insert(0, decimals + 1 - text.size(), '0');
    return text.insert(text.size() - decimals, 1, '.');
}

DATE ValueTLV2UnixTime(ByteView value) {
    if (value.size() != 4) return 0;
    // The divisor is a double, so the time of day survives as a fraction: 43200 seconds give
    // 25569.5.
    return unixEpoch + static_cast<std::int32_t>(ValueTLV2Int(value)) / secondsPerDay;
}

std::string ValueTLV2ASCII(ByteView value) {
    const auto end = std::find(value.begin(), value.end(), 0);
    return decode({value.begin(), end}, CodePage::FiscalText);
}

}  // namespace talvex
