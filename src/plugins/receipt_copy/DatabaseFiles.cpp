#include "plugins/receipt_copy/DatabaseFiles.h"

#include <fmt/format.h>

#include <cerrno>
#include <string_view>
#include <system_error>

namespace talvex {

namespace {

sqlite3_vfs* usual() { return sqlite3_vfs_find("unix"); }

}  // namespace

DatabaseFiles::DatabaseFiles(const Path& database)
    : sqlite3_vfs(*usual()), folder_(openFolder(database.parent_path())) {
    if (!folder_) throw std::system_error(errno, std::generic_category(), database.string());
    name_ = fmt::format("/proc/self/fd/{}/{}", folder_.get(), database.filename().string());
    zName = name_.c_str();
    // It would look up where the folder is, and go there by its name.
    xFullPathname = [](sqlite3_vfs*, const char* name, int size, char* full) {
        return fmt::format_to_n(full, size, "{}{}", name, '\0').size > std::size_t(size)
                   ? SQLITE_CANTOPEN
                   : SQLITE_OK;
    };
    xOpen = [](sqlite3_vfs* files, const char* name, sqlite3_file* file, int flags, int* opened) {
        file->pMethods = nullptr;
        // The index of a write-ahead log is opened right after it, but not through here.
        if (flags & SQLITE_OPEN_WAL && !mayUse(files, fmt::format("{}-shm", files->zName).c_str()))
            return SQLITE_CANTOPEN;
        return mayUse(files, name) ? usual()->xOpen(usual(), name, file, flags, opened)
                                   : SQLITE_CANTOPEN;
    };
    xDelete = [](sqlite3_vfs* files, const char* name, int flushes) {
        return mayUse(files, name) ? usual()->xDelete(usual(), name, flushes) : SQLITE_OK;
    };
    sqlite3_vfs_register(this, false);
}

bool DatabaseFiles::mayUse(const sqlite3_vfs* files, const char* name) {
    if (!name) return true;  // one without a name is its own
    const std::string_view wanted = name, database = files->zName;
    if (!wanted.starts_with(database) || wanted.find('/', database.size()) != wanted.npos)
        return false;
    std::error_code error;
    const auto type = std::filesystem::symlink_status(wanted, error).type();
    return type == std::filesystem::file_type::regular ||
           type == std::filesystem::file_type::not_found;
}

}  // namespace talvex
