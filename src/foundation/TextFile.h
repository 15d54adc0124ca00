// A text file that only grows, in the ANSI page, such as the daily receipts. Any thread may write.
#pragma once

#include <mutex>
#include <string_view>

#include "platform/Files.h"

namespace talvex {

class TTextFile {
  public:
    void SetFileName(const Path& file);
    // And a line end, at once, so programs that share the file never mix their texts. False when
    // not all of it has been written.
    bool Write(std::string_view text, Access access = Access::OwnerOnly);

  private:
    std::mutex mutex_;
    Path name_;  // opened for each text, since people move such files away
};

}  // namespace talvex
