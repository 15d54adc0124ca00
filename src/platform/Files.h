// Files and folders. A file is always replaced whole: written beside, flushed, renamed.
// Failures are std::system_error with the path in their text.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "platform/Bytes.h"
#include "platform/Descriptor.h"

namespace talvex {

using Path = std::filesystem::path;

// Who besides the owner may read a file or folder. A file for the group of its folder stays with
// its owner when that group is not his to give.
enum class Access {
    OwnerOnly,
    FolderGroup,  // the group of the folder around it may read
    GroupWrites,  // and write; what is created in such a folder belongs to that group as well
    Everyone,
};

Bytes readFile(const Path& file);  // never a pipe or a device, which may not end
std::optional<Bytes> readFileIfAny(const Path& file);

// Removes also what killed programs left behind of the same file.
void replaceFile(const Path& file, ByteView data, Access access = Access::OwnerOnly);

inline ByteView bytesOf(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}
inline std::string_view charactersOf(ByteView bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// A file that comes piece by piece and gets its name when it is whole. Until then it has ".tmp"
// behind it, and what is left of a broken one stays until the next try. One at a time for each
// name.
class IncomingFile {
  public:
    explicit IncomingFile(const Path& file);

    Path unfinished() const { return file_.string() + ".tmp"; }
    void append(ByteView data);
    void keep();

  private:
    Path file_;
    Descriptor descriptor_;
};

bool isWritable(const Path& folder);
void createFolder(const Path& folder, Access access);  // with those above it; it may be there

// Where the driver keeps what belongs to one user, and what all users of the machine share. They
// are created when first asked for. TALVEX_USER_DATA and TALVEX_COMMON_DATA replace them.
Path userDataFolder();
Path commonDataFolder();

// The file of the library or program that holds this address.
Path fileOfAddress(const void* address);

}  // namespace talvex
