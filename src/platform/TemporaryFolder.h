// A folder for files that only this program may see, for as long as this object lives.
#pragma once

#include "platform/Files.h"

namespace talvex {

class TemporaryFolder {
  public:
    TemporaryFolder();  // throws std::system_error
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const Path& path() const { return path_; }

  private:
    Path path_;
};

}  // namespace talvex
