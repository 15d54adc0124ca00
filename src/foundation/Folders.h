// Where the driver's own files lie. What belongs to users is in platform/Files.h.
#pragma once

#include "platform/Files.h"

namespace talvex {

Path GetDllFileName();       // the driver library itself, not the host program
Path GetModulePath();        // its folder: Models.xml, Languages, locale
Path GetBackupTablesPath();  // the tables of registers, saved before an update; created by the
                             // saver

}  // namespace talvex
