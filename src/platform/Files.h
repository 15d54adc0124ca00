// Files and folders. A file is always replaced whole: written beside, flushed, renamed.
// Failures are std::system_error with the path in their text.
//
// Other accounts may write in the folder too, so nothing here trusts a name: a symbolic link is
// only followed when root or this account has made it, and rights are given to what is open.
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

// What decides which code runs is taken from root or this account alone, from a file that nobody
// else may write.
enum class Source { Anybody, Trusted };

Bytes readFile(const Path& file, Source source = Source::Anybody);  // no pipe, which may not end
std::optional<Bytes> readFileIfAny(const Path& file, Source source = Source::Anybody);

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
// With those above it, in which the group may not write in any case. It may be there.
void createFolder(const Path& folder, Access access);
void letGroupWrite(const Path& folder, bool may);  // no more than that; only in one's own

// For whoever needs more than a whole file: nothing is open when it fails, and errno says why. The
// folder can be named and searched below, but not read.
Descriptor openFile(const Path& file, int flags, unsigned rights = 0600);
Descriptor openFolder(const Path& folder);
// Lets others into what was created for its owner alone, whatever the umask says.
bool admit(const Descriptor& created, const Descriptor& folder, Access access);

// Where the driver keeps what belongs to one user, and what all users of the machine share. They
// are created when first asked for. TALVEX_USER_DATA and TALVEX_COMMON_DATA replace them.
Path userDataFolder();
Path commonDataFolder();

// The file of the library or program that holds this address.
Path fileOfAddress(const void* address);

}  // namespace talvex
