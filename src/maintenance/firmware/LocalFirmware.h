// Firmware in a folder of the shop: each in a folder named by its date, the newest of which counts.
#pragma once

#include <talvex/automation.h>

#include "platform/Files.h"

namespace talvex {

struct TLocalFolderUpdateRec {
    bool UpdateAvailable = false;
    bool Critical = false;  // the file critical.ini lies beside it
    DATE Version = 0;       // that date
    Path FileName;
};

// Why there is nothing for this register is in the log.
TLocalFolderUpdateRec LocalFolderCheckForUpdate(const Path& folder, bool withKeys,
                                                DATE firmwareDate);

// The file that was found: whole, as far as it says so itself, and no text or link.
Bytes ReadLocalFirmware(const Path& file);

}  // namespace talvex
