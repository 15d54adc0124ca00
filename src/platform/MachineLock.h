// A lock that all programs of this computer share by name, whatever account they run under. It is a
// lock on a file that everybody may read, so a killed program never leaves it taken.
#pragma once

#include <string_view>

#include "platform/Descriptor.h"

namespace talvex {

class MachineLock {
  public:
    explicit MachineLock(std::string_view name);  // not taken yet; throws std::system_error

    bool tryLock();  // until this object is destroyed

  private:
    Descriptor file_;
};

// Tells all programs of this computer that something is under way. Any number of things may be,
// each with an identifier of its own. The mark stands until its object is destroyed or its program
// ends. Without a file for it nobody sees a mark, which is no failure.
class MachineMark {
  public:
    MachineMark() = default;
    MachineMark(std::string_view name, std::string_view id);

    static bool IsSet(std::string_view name, std::string_view id);

  private:
    Descriptor file_;
};

}  // namespace talvex
