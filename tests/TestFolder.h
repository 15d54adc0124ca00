// Data folders of a test's own, empty at its start and gone at its end, so that no test reads or
// changes what belongs to the user or to another test.
#pragma once

#include <stdlib.h>

#include <filesystem>
#include <string>
#include <system_error>

class TestFolder {
  public:
    TestFolder() {
        std::string name = (std::filesystem::temp_directory_path() / "talvex-XXXXXX").string();
        path_ = mkdtemp(name.data());
        setenv("TALVEX_USER_DATA", (path_ / "user").c_str(), 1);
        setenv("TALVEX_COMMON_DATA", (path_ / "common").c_str(), 1);
    }
    // A thread of the driver may still be writing its last line of the log.
    ~TestFolder() {
        std::error_code error;
        std::filesystem::remove_all(path_, error);
    }
    TestFolder(const TestFolder&) = delete;
    TestFolder& operator=(const TestFolder&) = delete;

    const std::filesystem::path& path() const { return path_; }

  private:
    std::filesystem::path path_;
};
