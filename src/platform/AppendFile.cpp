#include "platform/AppendFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace talvex {

bool AppendFile::open(const Path& file, Access access) {
    const Path folder = file.parent_path();
    if (openFolder(folder.parent_path())) createFolder(folder, Access::OwnerOnly);
    // A pipe would hold the program up, or end it with its reader.
    descriptor_ = openFile(file, O_WRONLY | O_CREAT | O_APPEND | O_NONBLOCK);
    struct stat status;
    if (isOpen() && (fstat(descriptor_.get(), &status) < 0 || !S_ISREG(status.st_mode))) close();
    if (isOpen() && status.st_size == 0) admit(descriptor_, openFolder(folder), access);
    file_ = file;
    return isOpen();
}

bool AppendFile::mayOpen(const Path& file) {
    if (access(file.c_str(), W_OK) == 0) return true;
    return errno == ENOENT && access(file.parent_path().c_str(), W_OK | X_OK) == 0;
}

bool AppendFile::append(ByteView data) {
    struct stat status;
    const bool isDeleted = fstat(descriptor_.get(), &status) == 0 && status.st_nlink == 0;
    if (isDeleted && !open(file_)) return false;
    ssize_t written;
    do written = ::write(descriptor_.get(), data.data(), data.size());
    while (written < 0 && errno == EINTR);
    return written == static_cast<ssize_t>(data.size());
}

std::uint64_t AppendFile::size() const {
    struct stat status;
    return fstat(descriptor_.get(), &status) == 0 ? status.st_size : 0;
}

bool AppendFile::claim() {
    if (flock(descriptor_.get(), LOCK_EX | LOCK_NB) < 0) return false;
    struct stat mine, named;
    return fstat(descriptor_.get(), &mine) == 0 && stat(file_.c_str(), &named) == 0 &&
           mine.st_dev == named.st_dev && mine.st_ino == named.st_ino;
}

}  // namespace talvex
