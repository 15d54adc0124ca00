/*
 * Builds the name by which one storage's files begin, checking its number first.
 */
#include "plugins/receipt_copy/StorageFiles.h"

#include <algorithm>

#include "foundation/DriverError.h"
#include "foundation/Text.h"

namespace talvex {

std::string StorageFileName(std::string_view serialNumber) {
    constexpr std::size_t digits = 16;
    const auto isPlain = [](char c) {
        return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    };
    // This shuts out separators and dots, while an empty number passes and becomes sixteen zeros.
    if (!std::ranges::all_of(serialNumber, isPlain)) throw InvalidProperty("SerialNumber");
    return "FS" + padLeft(serialNumber, digits, '0');
}

}  // namespace talvex
