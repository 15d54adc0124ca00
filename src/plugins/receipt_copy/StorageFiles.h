// The files with copies of what was printed: one database and many texts for each fiscal storage.
// Several programs write them, under different accounts when the settings are the machine's.
#pragma once

#include <string>
#include <string_view>

namespace talvex {

// "FS0000000000001234", by which the files of a fiscal storage begin. A number that could lead out
// of their folder is refused: -9 naming SerialNumber.
std::string StorageFileName(std::string_view serialNumber);

}  // namespace talvex
