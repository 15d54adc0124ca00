#include "foundation/Base64.h"

#include <openssl/evp.h>

#include <algorithm>
#include <stdexcept>
#include <string>

namespace talvex {

std::string EncodeBase64(ByteView data) {
    std::string text(4 * ((data.size() + 2) / 3) + 1, '\0');  // OpenSSL ends it with a zero
    text.resize(EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()), data.data(),
                                static_cast<int>(data.size())));
    return text;
}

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

Bytes DecodeLooseBase64(std::string_view text) {
    constexpr std::string_view alphabet =
        "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    Bytes data;
    std::uint32_t bits = 0;
    int count = 0;
    for (const char letter : text) {
        const std::size_t value = alphabet.find(letter);
        if (value == std::string_view::npos) continue;
        bits = bits << 6 | static_cast<std::uint32_t>(value);
        count += 6;
        if (count < 8) continue;
        count -= 8;
        data.push_back(static_cast<std::uint8_t>(bits >> count));
    }
    return data;
}

}  // namespace talvex
