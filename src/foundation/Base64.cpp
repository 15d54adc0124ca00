#include "foundation/Base64.h"

#include <openssl/evp.h>

#include <algorithm>
#include <stdexcept>
#include <string>

namespace talvex {

Bytes DecodeBase64(std::string_view lines) {
    constexpr std::size_t mostPadding = 2;
    std::string text(lines);
    std::erase_if(text, [](char c) { return c == ' ' || c == '\r' || c == '\n' || c == '\t'; });
    const std::size_t padding = text.size() - std::min(text.find('='), text.size());
    Bytes bytes(text.size() / 4 * 3);
    const int size =
        EVP_DecodeBlock(bytes.data(), reinterpret_cast<const unsigned char*>(text.data()),
                        static_cast<int>(text.size()));
    const bool isPaddedWell =
        padding <= mostPadding && text.ends_with(std::string_view("==", padding));
    if (size != static_cast<int>(bytes.size()) || !isPaddedWell)
        throw std::runtime_error("Base64 decode error");
    bytes.resize(bytes.size() - padding);
    return bytes;
}

}  // namespace talvex
