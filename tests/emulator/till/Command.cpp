/*
 * Reads and writes the little-endian fields of commands; number and text both go through take,
 * which guards the length.
 */
#include "emulator/till/Command.h"

#include "emulator/till/Letters.h"

namespace emulator {

Bytes Fields::take(std::size_t count) {
    // Checked before taken_ moves, so a refusal consumes nothing.
    if (count > left()) throw Refusal::Parameters;
    const auto start = bytes_.begin() + static_cast<std::ptrdiff_t>(taken_);
    taken_ += count;
    return Bytes(start, start + static_cast<std::ptrdiff_t>(count));
}

std::uint64_t Fields::number(int width) { return numberIn(take(static_cast<std::size_t>(width))); }

std::string Fields::text(std::size_t width) { return textOf(take(width), Letters::Till); }

std::uint64_t numberIn(const Bytes& bytes) {
    std::uint64_t number = 0;
    // From the last byte down: 34 12 gives 0x12, then 0x1234.
    for (std::size_t i = bytes.size(); i-- > 0;) number = number << 8 | bytes[i];
    return number;
}

void append(Bytes& bytes, std::uint64_t number, int width) {
    // Bytes beyond the width are dropped.
    for (; width > 0; --width, number >>= 8) bytes.push_back(static_cast<std::uint8_t>(number));
}

void append(Bytes& bytes, const Bytes& more) {
    bytes.insert(bytes.end(), more.begin(), more.end());
}

}  // namespace emulator
