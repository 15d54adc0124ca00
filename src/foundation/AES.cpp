/*
 * Encrypts and decrypts with AES-128 in CBC mode through OpenSSL. The public functions differ in
 * where key and vector come from; encrypt and decrypt then see to whole blocks, and transform runs
 * the cipher. The length of the data is not stored, so decryption returns the filled-up blocks,
 * and a caller who needs the exact length has to know it or, like DecryptPass, cut the zeros off.
 */
#include "foundation/AES.h"

#include <openssl/evp.h>

#include <algorithm>
#include <array>
#include <memory>
#include <stdexcept>

#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/Secrets.h"

namespace talvex {

namespace {

constexpr std::size_t blockSize = 16;
using Block = std::array<std::uint8_t, blockSize>;

constexpr Block zeroVector = {};

// The values are those that EVP_CipherInit_ex expects for its direction argument.
enum class Direction { Decrypt = 0, Encrypt = 1 };

// Whole blocks only.
Bytes transform(ByteView data, ByteView key, ByteView vector, Direction direction) {
    // A shorter key keeps zeros at its end, and of a longer one only the first 16 bytes count.
    Block wholeKey = {};
    std::copy_n(key.begin(), std::min(key.size(), blockSize), wholeKey.begin());
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(
        EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    Bytes result(data.size());
    int length = 0;
    // With padding off, the update puts out every whole block at once, so no final call is needed
    // and the length must equal that of the input. With it on, decryption would hold back the last
    // block. The vector must have 16 bytes, as OpenSSL reads that many.
    const bool done = context &&
                      EVP_CipherInit_ex(context.get(), EVP_aes_128_cbc(), nullptr, wholeKey.data(),
                                        vector.data(), static_cast<int>(direction)) &&
                      EVP_CIPHER_CTX_set_padding(context.get(), 0) &&
                      EVP_CipherUpdate(context.get(), result.data(), &length, data.data(),
                                       static_cast<int>(data.size()));
    if (!done || static_cast<std::size_t>(length) != data.size())
        throw std::runtime_error("AES failed");
    return result;
}

Bytes encrypt(ByteView data, ByteView key, ByteView vector) {
    Bytes blocks(data.begin(), data.end());
    // Rounds up to whole blocks, and resize fills with zeros: 20 bytes become 32, while 16 stay 16
    // and 0 stay 0.
    blocks.resize((data.size() + blockSize - 1) / blockSize * blockSize);
    return transform(blocks, key, vector, Direction::Encrypt);
}

Bytes decrypt(ByteView data, ByteView key, ByteView vector) {
    if (data.size() % blockSize) throw std::runtime_error("Invalid buffer size for decryption");
    return transform(data, key, vector, Direction::Decrypt);
}

}  // namespace

Bytes AESEncrypt(ByteView data, ByteView key) { return encrypt(data, key, zeroVector); }
Bytes AESDecrypt(ByteView data, ByteView key) { return decrypt(data, key, zeroVector); }

Bytes AESEncrypt_Kelmor(ByteView data, ByteView key) {
    return encrypt(data, key, ReadStoredKey(StoredKey::UpdateServiceVector));
}
Bytes AESDecrypt_Kelmor(ByteView data, ByteView key) {
    return decrypt(data, key, ReadStoredKey(StoredKey::UpdateServiceVector));
}

Bytes aes256::Encode(ByteView data) {
    return encrypt(data, ReadStoredKey(StoredKey::RoutineKey),
                   ReadStoredKey(StoredKey::RoutineVector));
}

Bytes PKCS7Padding(ByteView data) {
    // Data of 20 bytes gets 12 bytes of value 12. Data of 16 gets a whole block of 16 more, so the
    // last byte tells in every case how much to remove.
    const std::size_t count = blockSize - data.size() % blockSize;
    Bytes result(data.begin(), data.end());
    result.insert(result.end(), count, static_cast<std::uint8_t>(count));
    return result;
}

std::string EncryptPass(std::string_view password) {
    // An empty password stays an empty text, and DecryptPass turns that back into an empty
    // password.
    if (password.empty()) return {};
    return StrToHex2(
        AESEncrypt(encode(password, AnsiPage), MakeStoredKey(StoredKey::SettingsPassword)));
}

std::string DecryptPass(std::string_view text) {
    if (text.empty()) return {};
    const Bytes data = AESDecrypt(HexToStr(text), ReadStoredKey(StoredKey::SettingsPassword));
    // Searches from the back for the last byte that is not zero. For a password of 5 bytes in a
    // block of 16 it passes 11 zeros, and rend() - end gives 5; a block of zeros gives 0.
    const auto end = std::find_if(data.rbegin(), data.rend(), [](auto byte) { return byte != 0; });
    return decode(ByteView(data).first(data.rend() - end), AnsiPage);
}

}  // namespace talvex
