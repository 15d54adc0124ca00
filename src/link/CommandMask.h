// Keeps passwords and keys out of the log.
#pragma once

#include <vector>

#include "platform/Bytes.h"

namespace talvex {

// What the log may show of a frame. Besides the secret itself the bytes behind the command are
// hidden: a checksum over a short password gives it away.
struct LoggedFrame {
    ByteView shown;            // without the end when the command carries a key
    std::vector<bool> hidden;  // for each byte of `shown`
};

// `start` is where the command begins in the frame, `length` how many bytes it has.
LoggedFrame withoutSecrets(ByteView frame, std::size_t start, std::size_t length);

// Whether all that follows the command's code is secret: the register's authorization key, or the
// code that takes it out, or the key of the marking-code scanner.
bool carriesKey(ByteView command);

// Whether the fiscal storage answers with what it has decrypted.
bool asksForPlainData(ByteView command);

// Whether the answer may not be shown either, since it holds a password or the like.
bool asksForSecrets(ByteView command);

}  // namespace talvex
