#include <cstdlib>
#include <limits>

#include <talvex/client.h>

namespace talvex {

namespace {

// The length in bytes stands in the four bytes before the first character; eight are reserved so
// that the text is as well aligned as malloc's own memory needs it for a char16_t.
constexpr std::size_t prefix = 8;

std::uint32_t* byteLength(BSTR text) { return reinterpret_cast<std::uint32_t*>(text) - 1; }

void appendUtf8(std::string& out, char32_t c) {
    if (c < 0x80) {
        out += static_cast<char>(c);
    } else if (c < 0x800) {
        out += static_cast<char>(0xC0 | c >> 6);
        out += static_cast<char>(0x80 | (c & 0x3F));
    } else if (c < 0x10000) {
        out += static_cast<char>(0xE0 | c >> 12);
        out += static_cast<char>(0x80 | (c >> 6 & 0x3F));
        out += static_cast<char>(0x80 | (c & 0x3F));
    } else {
        out += static_cast<char>(0xF0 | c >> 18);
        out += static_cast<char>(0x80 | (c >> 12 & 0x3F));
        out += static_cast<char>(0x80 | (c >> 6 & 0x3F));
        out += static_cast<char>(0x80 | (c & 0x3F));
    }
}

constexpr char32_t replacement = 0xFFFD;

// Takes one character off the front; a byte that starts none is taken alone.
char32_t takeUtf8(std::string_view& text) {
    const auto lead = static_cast<unsigned char>(text.front());
    text.remove_prefix(1);
    if (lead < 0x80) return lead;
    const int more = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
    if (lead < 0xC2 || lead > 0xF4 || text.size() < static_cast<std::size_t>(more))
        return replacement;
    char32_t c = lead & (0x3F >> more);
    for (int i = 0; i < more; ++i) {
        const auto next = static_cast<unsigned char>(text[i]);
        if ((next & 0xC0) != 0x80) return replacement;
        c = c << 6 | (next & 0x3F);
    }
    const bool shortForm = (more == 2 && c < 0x800) || (more == 3 && c < 0x10000);
    if (shortForm || c > 0x10FFFF || (c >= 0xD800 && c < 0xE000)) return replacement;
    text.remove_prefix(more);
    return c;
}

}  // namespace

std::u16string toUtf16(std::string_view utf8) {
    std::u16string out;
    out.reserve(utf8.size());
    while (!utf8.empty()) {
        const char32_t c = takeUtf8(utf8);
        if (c < 0x10000) {
            out += static_cast<char16_t>(c);
        } else {
            out += static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10));
            out += static_cast<char16_t>(0xDC00 + ((c - 0x10000) & 0x3FF));
        }
    }
    return out;
}

std::string toUtf8(std::u16string_view utf16) {
    std::string out;
    out.reserve(utf16.size());
    for (std::size_t i = 0; i < utf16.size(); ++i) {
        char32_t c = utf16[i];
        if (c >= 0xD800 && c < 0xE000) {
            const bool pair = c < 0xDC00 && i + 1 < utf16.size() && utf16[i + 1] >= 0xDC00 &&
                              utf16[i + 1] < 0xE000;
            c = pair ? 0x10000 + ((c - 0xD800) << 10) + (utf16[++i] - 0xDC00) : replacement;
        }
        appendUtf8(out, c);
    }
    return out;
}

BSTR SysAllocString(const char16_t* text) {
    if (!text) return nullptr;
    const std::size_t length = std::char_traits<char16_t>::length(text);
    if (length > std::numeric_limits<ULONG>::max()) return nullptr;
    return SysAllocStringLen(text, static_cast<ULONG>(length));
}

BSTR SysAllocStringLen(const char16_t* text, ULONG length) {
    constexpr ULONG longest = (std::numeric_limits<ULONG>::max() - 16) / sizeof(char16_t);
    if (length > longest) return nullptr;
    const std::size_t bytes = std::size_t{length} * sizeof(char16_t);
    auto* memory = static_cast<char*>(std::malloc(prefix + bytes + sizeof(char16_t)));
    if (!memory) return nullptr;
    BSTR result = reinterpret_cast<BSTR>(memory + prefix);
    *byteLength(result) = static_cast<std::uint32_t>(bytes);
    if (text) {
        std::memcpy(result, text, bytes);
    } else {
        std::memset(result, 0, bytes);
    }
    result[length] = 0;
    return result;
}

ULONG SysStringLen(BSTR text) { return text ? *byteLength(text) / sizeof(char16_t) : 0; }

void SysFreeString(BSTR text) {
    if (text) std::free(reinterpret_cast<char*>(text) - prefix);
}

}  // namespace talvex
