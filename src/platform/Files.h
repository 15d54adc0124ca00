// Files and folders. A file is always replaced whole: written beside, flushed, renamed.
// Failures are std::system_error with the path in their text.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "platform/Bytes.h"

namespace talvex {

using Path = std::filesystem::path;

enum class Access { OwnerOnly, Everyone };  // who besides the owner may read a file or folder

Bytes readFile(const Path& file);
void replaceFile(const Path& file, ByteView data, Access access = Access::OwnerOnly);

inline ByteView bytesOf(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}
inline std::string_view charactersOf(ByteView bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

bool isWritable(const Path& folder);

// Where the driver keeps what belongs to one user, and what all users of the machine share. They
// are created when first asked for. TALVEX_USER_DATA and TALVEX_COMMON_DATA replace them.
Path userDataFolder();
Path commonDataFolder();

// The file of the library or program that holds this address.
Path fileOfAddress(const void* address);

}  // namespace talvex
