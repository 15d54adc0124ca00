#include "foundation/Base64.h"

#include <openssl/evp.h>

namespace talvex {

std::string EncodeBase64(ByteView data) {
    std::string text(4 * ((data.size() + 2) / 3) + 1, '\0');  // OpenSSL ends it with a zero
    text.resize(EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()), data.data(),
                                static_cast<int>(data.size())));
    return text;
}

Bytes DecodeBase64(std::string_view text) {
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
