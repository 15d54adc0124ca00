#include "platform/MachineLock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <cerrno>
#include <functional>
#include <string>
#include <system_error>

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

Descriptor openNamed(const std::optional<Path>& folder, std::string_view name) {
    const std::string file = std::string(name) + ".lock";
    if (folder) return openForAll(*folder / file);
    Descriptor common = openForAll(commonDataFolder() / file);
    // Nobody has installed the driver for all users, so there is no common folder.
    return common ? std::move(common)
                  : openForAll(std::filesystem::temp_directory_path() / ("talvex-" + file));
}

// Each identifier has a byte of the file, which need not be there. Whoever may only read a file
// can lock it against writers, and ask whether a writer would have to wait.
struct flock byteOf(std::string_view id, short type) {
    struct flock place = {};
    place.l_type = type;
    place.l_start = static_cast<off_t>(std::hash<std::string_view>()(id) >> 2);
    place.l_len = 1;
    return place;
}

}  // namespace

MachineLock::MachineLock(const std::optional<Path>& folder, std::string_view name)
    : file_(openNamed(folder, name)) {
    if (!file_) throw std::system_error(errno, std::generic_category(), std::string(name));
}

bool MachineLock::tryLock() { return flock(file_.get(), LOCK_EX | LOCK_NB) == 0; }

MachineMark::MachineMark(const std::optional<Path>& folder, std::string_view name,
                         std::string_view id)
    : file_(openNamed(folder, name)) {
    struct flock place = byteOf(id, F_RDLCK);
    fcntl(file_.get(), F_OFD_SETLK, &place);
}

bool MachineMark::IsSet(const std::optional<Path>& folder, std::string_view name,
                        std::string_view id) {
    struct flock place = byteOf(id, F_WRLCK);
    return fcntl(openNamed(folder, name).get(), F_OFD_GETLK, &place) == 0 &&
           place.l_type != F_UNLCK;
}

}  // namespace talvex
