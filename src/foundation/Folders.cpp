/*
 * Finds the library by the address of a function inside it, and builds folders from there.
 */
#include "foundation/Folders.h"

namespace talvex {

Path GetDllFileName() { return fileOfAddress(reinterpret_cast<const void*>(&GetDllFileName)); }

Path GetModulePath() { return GetDllFileName().parent_path(); }

Path GetBackupTablesPath() { return userDataFolder() / "Tables"; }

}  // namespace talvex
