// The files with copies of what was printed: one database and many texts for each fiscal storage.
// Several programs write them, under different accounts when the settings are the machine's.
#pragma once

#include <string>
#include <string_view>

#include "platform/NamedLock.h"

namespace talvex {

// "FS0000000000001234", by which the files of a fiscal storage begin. A number that could lead out
// of their folder is refused: -9 naming SerialNumber.
std::string StorageFileName(std::string_view serialNumber);

// Of all programs that write files into the folder of this one.
NamedLock LockOfFolder(const Path& file);

// Creates a missing file, empty and for all accounts that use it. The caller holds the lock.
void ProvideFile(const Path& file);

}  // namespace talvex
