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

}  // namespace talvex
