// The files that SQLite may use for one database: itself and its journals, in the folder as it was
// opened. Where several accounts write, a journal may name any file of the machine, which SQLite
// would delete, and a pipe or a link may stand where it expects a file.
#pragma once

#include <sqlite3.h>

#include <string>

#include "platform/Files.h"

namespace talvex {

class DatabaseFiles : private sqlite3_vfs {
  public:
    explicit DatabaseFiles(const Path& database);  // throws std::system_error without its folder
    ~DatabaseFiles() { sqlite3_vfs_unregister(this); }
    DatabaseFiles(const DatabaseFiles&) = delete;
    DatabaseFiles& operator=(const DatabaseFiles&) = delete;

    // Of the database, and of the rules under which SQLite opens it.
    const char* name() const { return name_.c_str(); }

  private:
    static bool mayUse(const sqlite3_vfs* files, const char* name);

    Descriptor folder_;
    std::string name_;
};

}  // namespace talvex
