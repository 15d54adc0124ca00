#include "platform/MachineLock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <cerrno>
#include <string>
#include <system_error>

#include "platform/Files.h"

namespace talvex {

namespace {

// Reading is enough for a lock, so nobody needs the right to write what others have created.
Descriptor openForAll(const Path& file) {
    constexpr int flags = O_RDONLY | O_NONBLOCK;
    Descriptor known = openFile(file, flags);
    if (known || errno != ENOENT) return known;
    Descriptor created = openFile(file, flags | O_CREAT | O_EXCL, 0644);
    if (!created) return errno == EEXIST ? openFile(file, flags) : Descriptor();
    fchmod(created.get(), 0644);  // whatever the umask says
    return created;
}

}  // namespace

MachineLock::MachineLock(std::string_view name) {
    const std::string file = std::string(name) + ".lock";
    file_ = openForAll(commonDataFolder() / file);
    // Nobody has installed the driver for all users, so there is no common folder.
    if (!file_) file_ = openForAll(std::filesystem::temp_directory_path() / ("talvex-" + file));
    if (!file_) throw std::system_error(errno, std::generic_category(), file);
}

bool MachineLock::tryLock() { return flock(file_.get(), LOCK_EX | LOCK_NB) == 0; }

}  // namespace talvex
