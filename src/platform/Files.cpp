#include "platform/Files.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <pwd.h>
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
    std::error_code error;
    if (std::filesystem::create_directories(folder, error) && access == Access::OwnerOnly)
        std::filesystem::permissions(folder, std::filesystem::perms::owner_all, error);
    return folder;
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
    const Descriptor descriptor(open(file.c_str(), O_RDONLY | O_CLOEXEC));
    if (!descriptor) fail(file);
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

void replaceFile(const Path& file, ByteView data, Access access) {
    std::string beside = file.string() + ".XXXXXX";
    Descriptor descriptor(mkostemp(beside.data(), O_CLOEXEC));
    if (!descriptor) fail(file);
    try {
        if (access == Access::Everyone && fchmod(descriptor.get(), 0644) < 0) fail(file);
        writeAll(descriptor.get(), data, file);
        if (fsync(descriptor.get()) < 0) fail(file);
        if (rename(beside.c_str(), file.c_str()) < 0) fail(file);
    } catch (...) {
        unlink(beside.c_str());
        throw;
    }
    flushFolder(file.parent_path());
}

bool isWritable(const Path& folder) { return access(folder.c_str(), W_OK | X_OK) == 0; }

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
