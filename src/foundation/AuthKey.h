// The key with which the driver authorizes itself at newer registers, kept encrypted in a file that
// whoever may read the settings can read. Failures are exceptions.
#pragma once

#include "platform/Files.h"

namespace talvex {

Path GetAuthKeyFileName();
void SaveAuthKey(ByteView key);
Bytes ReadAuthKey();  // empty when there is no file

}  // namespace talvex
