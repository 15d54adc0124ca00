#include "platform/AppendFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace talvex {

namespace {

bool isShared(const Path& folder) {
    struct stat status;
    if (stat(folder.empty() ? "." : folder.c_str(), &status) < 0) return false;
    const bool isOwn = status.st_uid == geteuid() || status.st_uid == 0;
    return !isOwn || (status.st_mode & (S_IWGRP | S_IWOTH));
}

}  // namespace

bool AppendFile::open(const Path& file) {
    std::error_code error;
    std::filesystem::create_directory(file.parent_path(), error);
    const int follow = isShared(file.parent_path()) ? O_NOFOLLOW : 0;
    // A pipe would hold the program up, or end it with its reader.
    constexpr int flags = O_WRONLY | O_CREAT | O_APPEND | O_NONBLOCK | O_CLOEXEC;
    descriptor_ = Descriptor(::open(file.c_str(), flags | follow, 0600));
    struct stat status;
    if (isOpen() && (fstat(descriptor_.get(), &status) < 0 || !S_ISREG(status.st_mode))) close();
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
