#include "platform/Guid.h"

#include <fmt/format.h>
#include <sys/random.h>

#include <cerrno>
#include <charconv>
#include <system_error>

namespace talvex {

std::string guidToText(const GUID& guid) {
    const auto* d = guid.Data4;
    return fmt::format("{{{:08X}-{:04X}-{:04X}-{:02X}{:02X}-{:02X}{:02X}{:02X}{:02X}{:02X}{:02X}}}",
                       guid.Data1, guid.Data2, guid.Data3, d[0], d[1], d[2], d[3], d[4], d[5], d[6],
                       d[7]);
}

std::optional<GUID> textToGuid(std::string_view text) {
    constexpr std::string_view form = "{xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx}";
    if (text.size() != form.size()) return std::nullopt;
    std::string digits;
    for (std::size_t i = 0; i < form.size(); ++i) {
        if (form[i] == 'x') {
            digits += text[i];
        } else if (text[i] != form[i]) {
            return std::nullopt;
        }
    }
    std::size_t position = 0;
    bool valid = true;
    const auto take = [&](std::size_t count) {
        std::uint32_t value = 0;
        const char* first = digits.data() + position;
        const auto [end, error] = std::from_chars(first, first + count, value, 16);
        valid = valid && error == std::errc{} && end == first + count;
        position += count;
        return value;
    };
    GUID guid = {};
    guid.Data1 = take(8);
    guid.Data2 = static_cast<std::uint16_t>(take(4));
    guid.Data3 = static_cast<std::uint16_t>(take(4));
    for (auto& byte : guid.Data4) byte = static_cast<std::uint8_t>(take(2));
    if (!valid) return std::nullopt;
    return guid;
}

std::string newGuid() {
    GUID guid = {};
    if (getrandom(&guid, sizeof guid, 0) != sizeof guid)
        throw std::system_error(errno, std::generic_category());
    guid.Data3 = (guid.Data3 & 0x0FFF) | 0x4000;  // says that it is random
    guid.Data4[0] = (guid.Data4[0] & 0x3F) | 0x80;
    return guidToText(guid);
}

}  // namespace talvex
