// AES-128 in CBC mode as the driver's files and peers use it: a key counts up to its 16th byte and
// is filled up with zeros, and so is the last block of the data. Failures are std::runtime_error.
#pragma once

#include <string>
#include <string_view>

#include "platform/Bytes.h"

namespace talvex {

// With an initialization vector of zeros. What comes back keeps the zeros of the last block.
Bytes AESEncrypt(ByteView data, ByteView key);
Bytes AESDecrypt(ByteView data, ByteView key);

// With the vector of the firmware update service.
Bytes AESEncrypt_Kelmor(ByteView data, ByteView key);
Bytes AESDecrypt_Kelmor(ByteView data, ByteView key);

namespace aes256 {
// For what the register's own encryption receives: key and vector are settings. With a key of 16
// bytes the cipher is AES-128 here too, whatever the name says.
Bytes Encode(ByteView data);
}  // namespace aes256

// Adds 1 to 16 bytes, each holding their number.
Bytes PKCS7Padding(ByteView data);

// Passwords as the settings hold them. A text that is no such password raises.
std::string EncryptPass(std::string_view password);
std::string DecryptPass(std::string_view text);

}  // namespace talvex
