/*
 * Opens paths one component at a time, following links through targetOf, and builds the reading,
 * replacing and creating of files and folders on that. openFolderFrom walks the folders and calls
 * itself for the target of a link; openFile adds the last component. replaceFile fills a neighbour
 * of the file and renames it over the old one, while IncomingFile does so for content that arrives
 * in pieces. The helpers leave their reason in errno, and fail makes a std::system_error of it, so
 * nothing may change errno in between.
 */
#include "platform/Files.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <cstdlib>
#include <random>
#include <system_error>

namespace talvex {

namespace {

[[noreturn]] void fail(const Path& path) {
    throw std::system_error(errno, std::generic_category(), path.string());
}

Path homeFolder() {
    // An empty HOME counts as unset. Then the account database decides, and an account that it
    // lacks gets the root folder.
    if (const char* home = std::getenv("HOME"); home && *home) return home;
    passwd entry, *found = nullptr;
    std::string memory(16'384, '\0');
    getpwuid_r(getuid(), &entry, memory.data(), memory.size(), &found);
    return found ? Path(found->pw_dir) : Path("/");
}

Path dataFolder(const char* variable, const Path& usual, Access access) {
    const char* replacement = std::getenv(variable);
    const Path folder = replacement && *replacement ? Path(replacement) : usual;
    // createFolder reports nothing, so a folder that could not be made shows only when somebody
    // uses it.
    createFolder(folder, access);
    return folder;
}

// Where a symbolic link leads. Another account's may be a trap, and a circle never ends.
std::optional<Path> targetOf(const Descriptor& folder, const Path& name, int& links) {
    // O_PATH with O_NOFOLLOW opens the link itself. The owner is checked and the target read
    // through this one descriptor, so both concern the same link even if the name is given to
    // another meanwhile.
    const Descriptor link(openat(folder.get(), name.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
    struct stat status;
    if (!link || fstat(link.get(), &status) < 0) return std::nullopt;
    const bool isTrusted = status.st_uid == 0 || status.st_uid == geteuid();
    constexpr int mostLinks = 40;  // as many as the system follows
    // Sets the reason for a refusal in advance. ELOOP here means a link that may be followed, and
    // it is also the right error once there are too many. The count belongs to the whole walk, so
    // that a circle comes to an end.
    errno = !S_ISLNK(status.st_mode) ? ENOTDIR : !isTrusted ? EPERM : ELOOP;
    if (errno != ELOOP || ++links > mostLinks) return std::nullopt;
    std::string target(PATH_MAX, '\0');
    // With an empty name, readlinkat reads the link that is already open.
    const ssize_t size = readlinkat(link.get(), "", target.data(), target.size());
    if (size <= 0) return std::nullopt;
    target.resize(size);
    return target;
}

// The target of a link is walked from the folder that holds the link: in a/b, where b leads to
// ../c, the step for b opens ../c from a. An absolute target starts at the root again. The result
// is empty if a step fails, with errno telling why.
Descriptor openFolderFrom(int start, const Path& path, int& links) {
    constexpr int flags = O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;
    // A program may stand in a folder that it has no right to.
    Descriptor folder(openat(start, path.is_absolute() ? "/" : ".", flags));
    for (const Path& name : path) {
        if (!folder) break;
        // A path that ends in a slash has an empty last component.
        if (name.empty()) continue;
        Descriptor next(openat(folder.get(), name.c_str(), flags));
        if (!next && (errno == ENOTDIR || errno == ELOOP))
            if (const auto target = targetOf(folder, name, links))
                next = openFolderFrom(folder.get(), *target, links);
        folder = std::move(next);
    }
    return folder;
}

// To change its rights, which are only one's own to change.
Descriptor openOwnFolder(const Descriptor& around, const Path& name) {
    // Not O_PATH as elsewhere, because fchmod refuses such a descriptor.
    constexpr int flags = O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;
    Descriptor folder(openat(around.get(), name.c_str(), flags));
    struct stat status;
    const bool isOwn = folder && fstat(folder.get(), &status) == 0 && status.st_uid == geteuid();
    return isOwn ? std::move(folder) : Descriptor();
}

// What a file is to hold is written beside it first, locked for as long as somebody does so.
constexpr std::string_view unfinished = ".new-";

// Creates, locks and returns a file beside the one to be replaced, and gives its name to the
// caller for the rename. For a.txt and the random number 42 that is a.txt.new-0000002a. The rights
// 0600 keep others out until admit widens them.
Descriptor createBeside(const Descriptor& folder, const Path& file, std::string& name) {
    std::random_device random;
    for (;;) {
        // Out of a host's buffer, a name may have a zero behind it.
        name = fmt::format("{}{}{:08x}", file.filename().c_str(), unfinished, random());
        constexpr int flags = O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC;
        Descriptor created(openat(folder.get(), name.c_str(), flags, 0600));
        if (!created && errno == EEXIST) continue;
        if (!created) fail(file);
        while (flock(created.get(), LOCK_EX) < 0 && errno == EINTR) {
        }
        // Another program may have come first and removed it.
        struct stat status;
        if (fstat(created.get(), &status) == 0 && status.st_nlink > 0) return created;
    }
}

void removeUnfinished(const Descriptor& folder, const Path& file) {
    const std::string start = fmt::format("{}{}", file.filename().c_str(), unfinished);
    std::error_code error;
    std::filesystem::directory_iterator entry(file.has_parent_path() ? file.parent_path() : ".",
                                              error);
    for (; !error && entry != end(entry); entry.increment(error)) {
        const std::string name = entry->path().filename();
        if (!name.starts_with(start)) continue;
        // Without O_NONBLOCK, a pipe of such a name would hold up the open until somebody writes
        // to it.
        constexpr int flags = O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC;
        const Descriptor left(openat(folder.get(), name.c_str(), flags));
        // A lock that can be had at once shows that the writer is gone and the file is a leftover.
        // One that is still being written is locked and stays.
        if (left && flock(left.get(), LOCK_EX | LOCK_NB) == 0)
            unlinkat(folder.get(), name.c_str(), 0);
    }
}

void writeAll(int descriptor, ByteView data, const Path& path) {
    // write may take only a part, so the rest is offered again until nothing is left.
    while (!data.empty()) {
        const ssize_t written = write(descriptor, data.data(), data.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) fail(path);
        data = data.subspan(written);
    }
}

// Makes a rename last through a power cut. Not every file system can do it for a folder.
void flushFolder(const Descriptor& folder) {
    // The folder was opened with O_PATH, which fsync refuses, so it is opened once more for
    // reading.
    const Descriptor readable(openat(folder.get(), ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (readable) fsync(readable.get());
}

}  // namespace

Descriptor openFolder(const Path& folder) {
    int links = 0;
    return openFolderFrom(AT_FDCWD, folder, links);
}

Descriptor openFile(const Path& file, int flags, unsigned rights) {
    int links = 0;
    // O_NOFOLLOW makes a link in the last place fail with ELOOP. Its target then becomes the
    // place, with its parent walked from the link's folder, and the loop tries again. One count of
    // links covers folders and file together.
    Path place = file;
    Descriptor folder = openFolderFrom(AT_FDCWD, place.parent_path(), links);
    while (folder) {
        // A path that ends in a slash has no filename and means the folder itself.
        const Path name = place.has_filename() ? place.filename() : ".";
        Descriptor opened(
            openat(folder.get(), name.c_str(), flags | O_NOFOLLOW | O_CLOEXEC, rights));
        if (opened || errno != ELOOP) return opened;
        const auto target = targetOf(folder, name, links);
        if (!target) break;
        place = *target;
        folder = openFolderFrom(folder.get(), place.parent_path(), links);
    }
    return {};
}

bool admit(const Descriptor& created, const Descriptor& folder, Access access) {
    if (access == Access::OwnerOnly) return true;
    struct stat own, around;
    if (fstat(created.get(), &own) < 0 || fstat(folder.get(), &around) < 0) return false;
    // The group has to be the folder's before it gets any rights, or the creator's own group would
    // receive them. Where the system forbids the change, the rights stay with the owner alone, and
    // that is no failure.
    if (access != Access::Everyone && own.st_gid != around.st_gid &&
        fchown(created.get(), -1, around.st_gid) < 0)
        return errno == EPERM;
    // The search bit is for folders: the owner gets 7 and a reader 7 & 5 = 5, but for a file 6 and
    // 6 & 5 = 4. So GroupWrites makes 2770 and 0660, and Everyone makes 0755 and 0644.
    const mode_t owner = S_ISDIR(own.st_mode) ? 07 : 06, reader = owner & 05;
    const mode_t group = access == Access::GroupWrites ? owner : reader;
    const mode_t others = access == Access::Everyone ? reader : 0;
    const mode_t inherits = access == Access::GroupWrites && S_ISDIR(own.st_mode) ? S_ISGID : 0;
    return fchmod(created.get(), inherits | owner << 6 | group << 3 | others) == 0;
}

Bytes readFile(const Path& file, Source source) {
    // O_NONBLOCK keeps a pipe from holding up the open; it is refused further down as no regular
    // file.
    const Descriptor descriptor = openFile(file, O_RDONLY | O_NONBLOCK);
    struct stat status;
    if (!descriptor || fstat(descriptor.get(), &status) < 0) fail(file);
    // Foreign is a file whose owner is neither root nor this user, or that its group or everyone
    // may write. The answer comes from the open descriptor and so concerns the very file that is
    // read.
    const bool isForeign = (status.st_uid != 0 && status.st_uid != geteuid()) ||
                           (status.st_mode & (S_IWGRP | S_IWOTH));
    // No std::system_error, so readFileIfAny passes it on and does not take the file for a missing
    // one.
    if (source == Source::Trusted && isForeign)
        throw std::runtime_error(file.string() + ": another account may write this file");
    if (!S_ISREG(status.st_mode)) {
        errno = S_ISDIR(status.st_mode) ? EISDIR : EINVAL;
        fail(file);
    }
    Bytes data;
    constexpr std::size_t step = 65'536, largest = 256 << 20;  // somebody may have put it there
    // Reads until the end shows itself and does not rely on the size in status, since the file may
    // grow meanwhile. An interrupted read adds nothing and is repeated.
    for (;;) {
        const std::size_t size = data.size();
        data.resize(size + step);
        const ssize_t count = read(descriptor.get(), data.data() + size, step);
        data.resize(size + (count > 0 ? count : 0));
        if (count == 0) return data;
        if (data.size() > largest) errno = EFBIG;
        if (data.size() > largest || (count < 0 && errno != EINTR)) fail(file);
    }
}

std::optional<Bytes> readFileIfAny(const Path& file, Source source) try {
    return readFile(file, source);
} catch (const std::system_error& error) {
    // Below what is no folder, such as a home of /dev/null, there are no files either.
    if (error.code() == std::errc::no_such_file_or_directory ||
        error.code() == std::errc::not_a_directory)
        return std::nullopt;
    throw;
}

// Readers see the old content or the new, never a part of it. If the name itself is a link, the
// link is replaced and not the file that it leads to.
void replaceFile(const Path& file, ByteView data, Access access) {
    const Descriptor folder = openFolder(file.parent_path());
    if (!folder) fail(file);
    std::string beside;
    const Descriptor descriptor = createBeside(folder, file, beside);
    // The order matters: rights before content, and fsync before the rename, or a power cut could
    // leave the name on a file without its data. The descriptor stays open and so locked to the
    // end, which keeps another program's removeUnfinished away.
    try {
        if (!admit(descriptor, folder, access)) fail(file);
        writeAll(descriptor.get(), data, file);
        if (fsync(descriptor.get()) < 0) fail(file);
        if (renameat(folder.get(), beside.c_str(), folder.get(), file.filename().c_str()) < 0)
            fail(file);
    } catch (...) {
        unlinkat(folder.get(), beside.c_str(), 0);
        throw;
    }
    flushFolder(folder);
    removeUnfinished(folder, file);
}

// O_TRUNC discards what an earlier attempt left under the unfinished name. The file itself stays
// untouched until keep.
IncomingFile::IncomingFile(const Path& file)
    : file_(file.c_str()), descriptor_(openFile(unfinished(), O_WRONLY | O_CREAT | O_TRUNC)) {
    if (!descriptor_) fail(unfinished());
}

void IncomingFile::append(ByteView data) { writeAll(descriptor_.get(), data, unfinished()); }

void IncomingFile::keep() {
    // The data must be on the disk before the rename makes it the file, as in replaceFile.
    if (fsync(descriptor_.get()) < 0) fail(unfinished());
    if (rename(unfinished().c_str(), file_.c_str()) < 0) fail(file_);
    flushFolder(openFolder(file_.parent_path()));
}

// Creating an entry in a folder takes the right to search it as well as to write it.
bool isWritable(const Path& folder) { return access(folder.c_str(), W_OK | X_OK) == 0; }

void createFolder(const Path& folder, Access access) {
    std::error_code error;
    if (folder.empty() || std::filesystem::exists(folder, error)) return;
    // The group may write in the last folder alone; those created above it let the group only
    // read. The recursion ends at the first folder that exists, or at an empty path.
    const Access above = access == Access::GroupWrites ? Access::FolderGroup : access;
    createFolder(folder.parent_path(), above);
    const Descriptor around = openFolder(folder.parent_path());
    const Path name = folder.filename();
    // Also fails if another program created the folder first, whose rights are then left alone.
    if (!around || mkdirat(around.get(), name.c_str(), 0700) < 0) return;
    if (const Descriptor created = openOwnFolder(around, name)) admit(created, around, access);
}

void letGroupWrite(const Path& folder, bool may) {
    const Descriptor own = openOwnFolder(openFolder(folder.parent_path()), folder.filename());
    struct stat status;
    if (!own || fstat(own.get(), &status) < 0) return;
    constexpr mode_t writes = S_ISGID | S_IWGRP;
    // Without the type bits, which are no rights. A folder with 0750 becomes 2770, and 0750 again
    // when the right is withdrawn.
    const mode_t rights = status.st_mode & ~S_IFMT;
    fchmod(own.get(), may ? rights | writes : rights & ~writes);
}

Path userDataFolder() {
    // Moves only the root of the usual place, whereas TALVEX_USER_DATA replaces the whole path.
    const char* config = std::getenv("XDG_CONFIG_HOME");
    const Path root = config && *config ? Path(config) : homeFolder() / ".config";
    return dataFolder("TALVEX_USER_DATA", root / "Veltaria" / "Talvex", Access::OwnerOnly);
}

Path commonDataFolder() {
    return dataFolder("TALVEX_COMMON_DATA", "/var/lib/Veltaria/Talvex", Access::Everyone);
}

Path fileOfAddress(const void* address) {
    Dl_info info;
    // Empty if the address lies in no loaded file. If the path cannot be resolved below, the
    // loader's own name for the file is returned.
    if (!dladdr(address, &info) || !info.dli_fname) return {};
    std::error_code error;
    const Path file = std::filesystem::canonical(info.dli_fname, error);
    return error ? Path(info.dli_fname) : file;
}

}  // namespace talvex
