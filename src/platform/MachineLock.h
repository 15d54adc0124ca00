// A lock that all programs of this computer share by name, whatever account they run under. It is a
// lock on a file that everybody may read, so a killed program never leaves it taken. The file lies
// in a folder that only those accounts can write; without one, where any account can make it.
#pragma once

#include <optional>
#include <string_view>

#include "platform/Descriptor.h"
#include "platform/Files.h"

namespace talvex {

class MachineLock {
  public:
    // Not taken yet; throws std::system_error.
    MachineLock(const std::optional<Path>& folder, std::string_view name);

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
    MachineMark(const std::optional<Path>& folder, std::string_view name, std::string_view id);

    static bool IsSet(const std::optional<Path>& folder, std::string_view name,
                      std::string_view id);

  private:
    Descriptor file_;
};

}  // namespace talvex
