#include "platform/Files.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <system_error>

#include "platform/Descriptor.h"

namespace talvex {

namespace {

[[noreturn]] void fail(const Path& path) {
    throw std::system_error(errno, std::generic_category(), path.string());
}

Path homeFolder() {
    if (const char* home = std::getenv("HOME"); home && *home) return home;
    passwd entry, *found = nullptr;
    std::string memory(16'384, '\0');
    getpwuid_r(getuid(), &entry, memory.data(), memory.size(), &found);
    return found ? Path(found->pw_dir) : Path("/");
}

Path dataFolder(const char* variable, const Path& usual, Access access) {
    const char* replacement = std::getenv(variable);
    const Path folder = replacement && *replacement ? Path(replacement) : usual;
    createFolder(folder, access);
    return folder;
}

// Lets others read what was created for the owner alone, whatever the umask says.
bool admit(const Descriptor& created, const Path& folder, Access access) {
    if (access == Access::OwnerOnly) return true;
    struct stat own, around;
    if (fstat(created.get(), &own) < 0 || stat(folder.empty() ? "." : folder.c_str(), &around) < 0)
        return false;
    if (access != Access::Everyone && own.st_gid != around.st_gid &&
        fchown(created.get(), -1, around.st_gid) < 0)
        return errno == EPERM;
    const mode_t owner = S_ISDIR(own.st_mode) ? 07 : 06, reader = owner & 05;
    const mode_t group = access == Access::GroupWrites ? owner : reader;
    const mode_t others = access == Access::Everyone ? reader : 0;
    const mode_t inherits = access == Access::GroupWrites && S_ISDIR(own.st_mode) ? S_ISGID : 0;
    return fchmod(created.get(), inherits | owner << 6 | group << 3 | others) == 0;
}

// What a file is to hold is written beside it first, locked for as long as somebody does so.
constexpr std::string_view unfinished = ".new-";

Descriptor createBeside(const Path& file, std::string& name) {
    for (;;) {
        name = fmt::format("{}{}XXXXXX", file.string(), unfinished);
        Descriptor created(mkostemp(name.data(), O_CLOEXEC));
        if (!created) fail(file);
        while (flock(created.get(), LOCK_EX) < 0 && errno == EINTR) {
        }
        // Another program may have come first and removed it.
        struct stat status;
        if (fstat(created.get(), &status) == 0 && status.st_nlink > 0) return created;
    }
}

void removeUnfinished(const Path& file) {
    const std::string start = fmt::format("{}{}", file.filename().string(), unfinished);
    const Path folder = file.has_parent_path() ? file.parent_path() : ".";
    std::error_code error;
    std::filesystem::directory_iterator entry(folder, error);
    for (; !error && entry != end(entry); entry.increment(error)) {
        const Path& found = entry->path();
        if (!found.filename().string().starts_with(start)) continue;
        const Descriptor left(open(found.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
        if (left && flock(left.get(), LOCK_EX | LOCK_NB) == 0) unlink(found.c_str());
    }
}

void writeAll(int descriptor, ByteView data, const Path& path) {
    while (!data.empty()) {
        const ssize_t written = write(descriptor, data.data(), data.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) fail(path);
        data = data.subspan(written);
    }
}

// Makes a rename last through a power cut. Not every file system can do it for a folder.
void flushFolder(const Path& folder) {
    const Descriptor descriptor(
        open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (descriptor) fsync(descriptor.get());
}

}  // namespace

Bytes readFile(const Path& file) {
    const Descriptor descriptor(open(file.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    struct stat status;
    if (!descriptor || fstat(descriptor.get(), &status) < 0) fail(file);
    if (!S_ISREG(status.st_mode)) {
        errno = S_ISDIR(status.st_mode) ? EISDIR : EINVAL;
        fail(file);
    }
    Bytes data;
    constexpr std::size_t step = 65'536;
    for (;;) {
        const std::size_t size = data.size();
        data.resize(size + step);
        const ssize_t count = read(descriptor.get(), data.data() + size, step);
        data.resize(size + (count > 0 ? count : 0));
        if (count == 0) return data;
        if (count < 0 && errno != EINTR) fail(file);
    }
}

std::optional<Bytes> readFileIfAny(const Path& file) try {
    return readFile(file);
} catch (const std::system_error& error) {
    // Below what is no folder, such as a home of /dev/null, there are no files either.
    if (error.code() == std::errc::no_such_file_or_directory ||
        error.code() == std::errc::not_a_directory)
        return std::nullopt;
    throw;
}

void replaceFile(const Path& file, ByteView data, Access access) {
    std::string beside;
    const Descriptor descriptor = createBeside(file, beside);
    try {
        if (!admit(descriptor, file.parent_path(), access)) fail(file);
        writeAll(descriptor.get(), data, file);
        if (fsync(descriptor.get()) < 0) fail(file);
        if (rename(beside.c_str(), file.c_str()) < 0) fail(file);
    } catch (...) {
        unlink(beside.c_str());
        throw;
    }
    flushFolder(file.parent_path());
    removeUnfinished(file);
}

IncomingFile::IncomingFile(const Path& file)
    : file_(file),
      descriptor_(
          open(unfinished().c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC, 0600)) {
    if (!descriptor_) fail(unfinished());
}

void IncomingFile::append(ByteView data) { writeAll(descriptor_.get(), data, unfinished()); }

void IncomingFile::keep() {
    if (fsync(descriptor_.get()) < 0) fail(unfinished());
    if (rename(unfinished().c_str(), file_.c_str()) < 0) fail(file_);
    flushFolder(file_.parent_path());
}

bool isWritable(const Path& folder) { return access(folder.c_str(), W_OK | X_OK) == 0; }

void createFolder(const Path& folder, Access access) {
    std::error_code error;
    if (folder.empty() || std::filesystem::exists(folder, error)) return;
    createFolder(folder.parent_path(), access);
    if (mkdir(folder.c_str(), 0700) < 0) return;
    const Descriptor created(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (created) admit(created, folder.parent_path(), access);
}

Path userDataFolder() {
    const char* config = std::getenv("XDG_CONFIG_HOME");
    const Path root = config && *config ? Path(config) : homeFolder() / ".config";
    return dataFolder("TALVEX_USER_DATA", root / "Veltaria" / "Talvex", Access::OwnerOnly);
}

Path commonDataFolder() {
    return dataFolder("TALVEX_COMMON_DATA", "/var/lib/Veltaria/Talvex", Access::Everyone);
}

Path fileOfAddress(const void* address) {
    Dl_info info;
    if (!dladdr(address, &info) || !info.dli_fname) return {};
    std::error_code error;
    const Path file = std::filesystem::canonical(info.dli_fname, error);
    return error ? Path(info.dli_fname) : file;
}

}  // namespace talvex
