// A text file that only grows, in the ANSI page, such as the daily receipts. Any thread may write;
// what cannot be written is dropped.
#pragma once

#include <mutex>
#include <string_view>

#include "platform/AppendFile.h"

namespace talvex {

class TTextFile {
  public:
    void SetFileName(const Path& file);
    void Write(std::string_view text);  // and a line end

  private:
    std::mutex mutex_;
    Path name_;
    AppendFile file_;
};

}  // namespace talvex
