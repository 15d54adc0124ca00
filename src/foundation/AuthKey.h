// The key with which the driver authorizes itself at newer registers, kept in a file that only its
// owner can read, and encrypted there. Failures are exceptions.
#pragma once

#include "platform/Files.h"

namespace talvex {

Path GetAuthKeyFileName();
void SaveAuthKey(ByteView key);
Bytes ReadAuthKey();  // empty when there is no file

}  // namespace talvex
