#include "link/IPUtils.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <optional>
#include <vector>

#include "foundation/Text.h"

namespace talvex {

namespace {

std::vector<std::string_view> split(std::string_view text, char separator) {
    std::vector<std::string_view> parts;
    for (;;) {
        const std::size_t end = text.find(separator);
        parts.push_back(text.substr(0, end));
        if (end == std::string_view::npos) return parts;
        text.remove_prefix(end + 1);
    }
}

std::optional<TIPv4> lenientIPv4(std::string_view text) {
    const auto parts = split(text, '.');
    if (parts.size() < 4) return std::nullopt;
    const auto byte = [&](std::size_t part) {
        const auto value = textToInteger(parts[part]).value_or(0);
        return static_cast<std::uint8_t>(value >= 0 && value <= 0xFFFF ? value : 0);
    };
    return TIPv4{byte(0), byte(1), byte(2), byte(3)};
}

// The number between two separators, or nothing when it is none or too large.
std::optional<std::uint16_t> number(std::string_view text, int base, std::uint32_t most) {
    std::uint32_t value = 0;
    const char* last = text.data() + text.size();
    const auto [end, error] = std::from_chars(text.data(), last, value, base);
    if (error != std::errc{} || end != last || value > most) return std::nullopt;
    return static_cast<std::uint16_t>(value);
}

// The groups on one side of "::"; an empty side has none.
std::optional<std::vector<std::uint16_t>> groupsOf(std::string_view text) {
    std::vector<std::uint16_t> groups;
    if (text.empty()) return groups;
    for (const std::string_view part : split(text, ':')) {
        const auto group = number(part, 16, 0xFFFF);
        if (!group) return std::nullopt;
        groups.push_back(*group);
    }
    return groups;
}

std::optional<TIPv6> fullIPv6(std::string_view text) {
    const auto parts = split(text, ':');
    TIPv6 address;
    if (parts.size() < address.size()) return std::nullopt;
    for (std::size_t i = 0; i < address.size(); ++i) {
        const auto group = number(parts[i], 16, 0xFFFF);
        if (!group) return std::nullopt;
        address[i] = *group;
    }
    return address;
}

std::optional<TIPv6> compressedIPv6(std::string_view before, std::string_view after) {
    const auto first = groupsOf(before);
    const auto last = groupsOf(after);
    TIPv6 address{};
    if (!first || !last || first->size() + last->size() > address.size()) return std::nullopt;
    std::copy(first->begin(), first->end(), address.begin());
    std::copy(last->begin(), last->end(), address.end() - last->size());
    return address;
}

// `after` is what follows "::", such as "ffff:10.0.0.1".
std::optional<TIPv6> mappedIPv6(std::string_view after) {
    if (after.size() < 5 || after[4] != ':' || number(after.substr(0, 4), 16, 0xFFFF) != 0xFFFF)
        return std::nullopt;
    const auto parts = split(after.substr(5), '.');
    if (parts.size() != 4) return std::nullopt;
    std::array<std::uint16_t, 4> bytes;
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        const auto byte = number(parts[i], 10, 0xFF);
        if (!byte) return std::nullopt;
        bytes[i] = *byte;
    }
    const auto word = [&](int i) {
        return static_cast<std::uint16_t>(bytes[i] << 8 | bytes[i + 1]);
    };
    return TIPv6{0, 0, 0, 0, 0, 0xFFFF, word(0), word(2)};
}

std::optional<TIPv6> readIPv6(std::string_view text) {
    const std::size_t gap = text.find("::");
    if (gap == std::string_view::npos) return fullIPv6(text);
    const std::string_view after = text.substr(gap + 2);
    return text.find('.') == std::string_view::npos ? compressedIPv6(text.substr(0, gap), after)
                                                    : mappedIPv6(after);
}

}  // namespace

TIPv4 IPUtils::StrToIPv4(std::string_view text) {
    if (const auto address = lenientIPv4(text)) return *address;
    throw std::runtime_error(fmt::format("Invalid IP address value {}", text));
}

TIPv4 NLDIPTypes::StrToIPv4(std::string_view text) {
    if (const auto address = lenientIPv4(text)) return *address;
    throw EIPv4Error(fmt::format("'{}' is not a valid IPv4 address", text));
}

TIPv6 NLDIPTypes::StrToIPv6(std::string_view text) {
    if (const auto address = readIPv6(text)) return *address;
    throw EIPv6Error(fmt::format("'{}' is not a valid IPv6 address", text));
}

}  // namespace talvex
