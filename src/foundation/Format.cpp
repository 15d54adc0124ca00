/*
 * Fills a format by cutting it into pieces, each a conversion or plain text. takePiece does the
 * cutting for both public functions; formatValues then shows each value through Shown, which picks
 * the form by the value's kind and the type letter, and pads the result. sameConversions needs no
 * values and compares just the lists of conversions.
 */
#include "foundation/Format.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/Text.h"
#include "platform/Numbers.h"

namespace talvex {

namespace {

constexpr int longest = 255;   // width and precision
constexpr int fromValue = -2;  // "*"
constexpr int none = -1;

// Members are compared in this order, so sorting goes by index first.
struct Conversion {
    int index = none;
    bool alignLeft = false;
    int width = none;
    int precision = none;
    char type = 0;

    friend auto operator<=>(const Conversion&, const Conversion&) = default;
};

// A number, "*", or nothing.
int takeCount(std::string_view& text) {
    if (text.starts_with('*')) {
        text.remove_prefix(1);
        return fromValue;
    }
    int count = none;
    while (!text.empty() && text.front() >= '0' && text.front() <= '9') {
        // The limit is applied at each digit, so a long number cannot overflow: "300" goes 3, 30,
        // 255.
        count = std::min(std::max(count, 0) * 10 + (text.front() - '0'), longest);
        text.remove_prefix(1);
    }
    return count;
}

// Takes a conversion off the front of what follows a "%", or nothing when there is none.
std::optional<Conversion> takeConversion(std::string_view& text) {
    // Parsing works on a copy, so text is untouched when this turns out to be no conversion.
    std::string_view rest = text;
    Conversion found;
    const int first = takeCount(rest);
    if (first >= 0 && rest.starts_with(':')) {
        found.index = first;
        rest.remove_prefix(1);
    } else {
        // Without a colon the digits were the width, so they are read again: "%5d" has width 5,
        // "%1:5d" has index 1 and width 5.
        rest = text;
    }
    if (rest.starts_with('-')) {
        found.alignLeft = true;
        rest.remove_prefix(1);
    }
    found.width = takeCount(rest);
    if (rest.starts_with('.')) {
        rest.remove_prefix(1);
        found.precision = takeCount(rest);
    }
    if (rest.empty()) return std::nullopt;
    // Setting this bit makes a capital letter small, so "%D" works as "%d".
    found.type = static_cast<char>(rest.front() | 0x20);
    if (std::string_view("duxsf").find(found.type) == std::string_view::npos) return std::nullopt;
    text = rest.substr(1);
    return found;
}

// What stands next in a format: a conversion, or text (then the type is 0).
struct Piece {
    std::string_view text;
    Conversion conversion;
};

// The format must not be empty, since substr(1) would throw; both callers check that in their
// loops.
Piece takePiece(std::string_view& format) {
    std::string_view rest = format.substr(1);
    if (format.starts_with("%%")) {
        format.remove_prefix(2);
        return {"%", {}};
    }
    if (format.starts_with('%')) {
        if (const auto conversion = takeConversion(rest)) {
            const std::size_t size = format.size() - rest.size();
            // Moves the format past the conversion and returns its own characters too, which are
            // shown when it has no value.
            return {std::exchange(format, rest).substr(0, size), *conversion};
        }
    }
    // The search starts at 1, so a "%" that begins no conversion is taken as text and each call
    // takes at least one character. Otherwise the callers' loops would not end.
    const std::size_t size = std::min(format.find('%', 1), format.size());
    const std::string_view text = format.substr(0, size);
    format.remove_prefix(size);
    return {text, {}};
}

// Brings digits such as "-12.345" to this many decimals; halves are rounded away from zero.
std::string withDecimals(std::string digits, std::size_t decimals) {
    // Works on the decimal digits, not on a double. The first dropped digit decides: "12.345" to 2
    // decimals is cut to "12.34" and becomes "12.35".
    if (digits.find('.') == std::string::npos) digits += '.';
    const std::size_t point = digits.find('.');
    const std::size_t end = point + 1 + decimals;
    const bool roundUp = digits.size() > end && digits[end] >= '5';
    digits.resize(end, '0');
    const std::size_t first = digits.starts_with('-');
    bool carry = roundUp;
    // The carry runs left over nines and the point. "9.99" to 1 decimal is cut to "9.9", turns to
    // "0.0" with a carry left over, and ends as "10.0".
    for (std::size_t i = digits.size(); carry && i-- > first;) {
        if (digits[i] == '.') continue;
        carry = digits[i] == '9';
        digits[i] = carry ? '0' : static_cast<char>(digits[i] + 1);
    }
    if (carry) digits.insert(first, 1, '1');
    if (decimals == 0) digits.pop_back();
    // Nothing but zeros is left, so the minus goes: "-0.001" to 2 decimals is "0.00".
    if (digits.find_first_not_of("-0.") == std::string::npos) digits.erase(0, first);
    return digits;
}

// Without a precision to_chars writes the shortest digits that read back as the same value. So
// 1.005 comes as "1.005" and rounds to 1.01, although the stored double lies slightly below it.
std::string fixedPoint(double value) {
    std::array<char, 512> buffer;  // the largest has 309 digits, the smallest over 330
    const auto end = std::to_chars(buffer.data(), buffer.data() + buffer.size(), value,
                                   std::chars_format::fixed);
    return {buffer.data(), end.ptr};
}

// The sign does not count as a digit: "-5" with at least 3 is "-005".
std::string withDigits(std::string digits, int least) {
    const std::size_t first = digits.starts_with('-');
    const std::size_t wanted = first + std::max(least, 0);
    if (digits.size() < wanted) digits.insert(first, wanted - digits.size(), '0');
    return digits;
}

// A value in the form that the conversion asks for, or else in its own.
struct Shown {
    char type;
    int precision;
    int size;

    std::string operator()(std::int64_t value) const {
        if (type == 'x' || type == 'u') {
            const auto bits = static_cast<std::uint64_t>(value);
            // Keeps the bits of the value's original type: -1 from a two-byte integer gives FFFF.
            // Eight bytes go apart, since a shift by 64 is undefined.
            return (*this)(size < 8 ? bits & ((std::uint64_t{1} << (8 * size)) - 1) : bits);
        }
        return type == 'f' ? decimals(fmt::to_string(value)) : integer(fmt::to_string(value));
    }
    std::string operator()(std::uint64_t value) const {
        if (type == 'f') return decimals(fmt::to_string(value));
        return integer(type == 'x' ? fmt::format("{:X}", value) : fmt::to_string(value));
    }
    std::string operator()(double value) const {
        // Infinity and NaN have no digits that withDecimals could round.
        return type == 'f' && std::isfinite(value) ? decimals(fixedPoint(value))
                                                   : numberToText(value);
    }
    std::string operator()(Currency value) const {
        const std::string digits = currencyToText({value.units});
        return type == 'f' ? decimals(digits) : digits;
    }
    std::string operator()(std::string_view value) const {
        return std::string(precision < 0 ? value : left(value, precision));
    }

  private:
    std::string integer(std::string digits) const {
        // For "s" a precision is a length of text, so it adds no zeros to a number.
        return type == 's' ? digits : withDigits(std::move(digits), precision);
    }
    std::string decimals(std::string digits) const {
        return withDecimals(std::move(digits), precision < 0 ? 2 : precision);
    }
};

// A negative count becomes 0 and a large one 255. A value that is no integer gives none, but
// formatValues has used it up all the same.
int countFrom(const FormatValue& value) {
    if (const auto* number = std::get_if<std::int64_t>(&value.value))
        return static_cast<int>(std::clamp<std::int64_t>(*number, 0, longest));
    const auto* number = std::get_if<std::uint64_t>(&value.value);
    return number ? static_cast<int>(std::min<std::uint64_t>(*number, longest)) : none;
}

}  // namespace

std::string formatValues(std::string_view format, std::span<const FormatValue> values) {
    std::string out;
    std::size_t next = 0;
    const auto resolved = [&](int count) {
        if (count != fromValue) return count;
        return next < values.size() ? countFrom(values[next++]) : none;
    };
    while (!format.empty()) {
        const auto [text, conversion] = takePiece(format);
        // An index also moves the place from which later conversions go on: after "%1:s" a plain
        // "%s" takes value 2.
        if (conversion.type && conversion.index >= 0) next = conversion.index;
        // Width must be resolved before precision, and both before the value, because each "*"
        // takes the next value: "%*.*f" with 8, 2, 3.14159 gives "3.14" after four spaces.
        const int width = resolved(conversion.width);
        const int precision = resolved(conversion.precision);
        if (!conversion.type || next >= values.size()) {
            out += text;
            continue;
        }
        const FormatValue& value = values[next++];
        const std::string shown =
            std::visit(Shown{conversion.type, precision, value.size}, value.value);
        out += conversion.alignLeft ? padRight(shown, std::max(width, 0))
                                    : padLeft(shown, std::max(width, 0));
    }
    return out;
}

bool sameConversions(std::string_view source, std::string_view translation) {
    const auto conversions = [](std::string_view format) {
        std::vector<Conversion> found;
        int next = 0;
        while (!format.empty()) {
            Conversion conversion = takePiece(format).conversion;
            if (!conversion.type) continue;
            // Conversions without an index get the one they would use, so "%s %d" and "%1:d %0:s"
            // sort into equal lists. A value used twice is listed twice and makes the lists
            // differ.
            if (conversion.index < 0) conversion.index = next;
            // Counts as formatValues does: "%*d" at index 0 uses values 0 and 1, so the next is 2.
            next = conversion.index + 1 + (conversion.width == fromValue) +
                   (conversion.precision == fromValue);
            found.push_back(conversion);
        }
        std::sort(found.begin(), found.end());
        return found;
    };
    return conversions(source) == conversions(translation);
}

}  // namespace talvex
