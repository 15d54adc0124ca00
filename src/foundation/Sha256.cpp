#include "foundation/Sha256.h"

#include <openssl/evp.h>

#include <array>
#include <stdexcept>

#include "foundation/BinUtils.h"

namespace talvex {

std::string Sha256(ByteView data) {
    std::array<std::uint8_t, 32> hash;
    if (EVP_Digest(data.data(), data.size(), hash.data(), nullptr, EVP_sha256(), nullptr) != 1)
        throw std::runtime_error("SHA-256 failed");
    return StrToHex2(hash);
}

}  // namespace talvex
