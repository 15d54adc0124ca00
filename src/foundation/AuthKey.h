// The key with which the driver authorizes itself at newer registers, kept encrypted in a file that
// whoever may read the settings can read. Failures are exceptions.
#pragma once

#include <vector>

#include "platform/Files.h"

namespace talvex {

Path GetAuthKeyFileName();
void SaveAuthKey(ByteView key);
Bytes ReadAuthKey();  // empty when there is no file

// Beside it: keys that went out to the register, while nobody knows whether it has taken them.
std::vector<Bytes> ReadNewAuthKeys();
void SaveNewAuthKeys(const std::vector<Bytes>& keys);  // without any there is no file

}  // namespace talvex
