// A file that only grows, such as the log. Every append is one write at its end, so programs that
// share the file never mix their lines. Nothing here throws: who writes a log has no use for its
// failures.
#pragma once

#include <cstdint>

#include "platform/Bytes.h"
#include "platform/Descriptor.h"
#include "platform/Files.h"

namespace talvex {

class AppendFile {
  public:
    // Creates the file and its folder, but not that one's parents.
    bool open(const Path& file, Access access = Access::OwnerOnly);
    void close() { descriptor_.reset(); }
    static bool mayOpen(const Path& file);  // without creating it
    bool isOpen() const { return static_cast<bool>(descriptor_); }

    bool append(ByteView data);  // to a new file when somebody has deleted it
    std::uint64_t size() const;

    // Whoever wants to rename the file asks first. True when no other program does so right now and
    // the file still has the name under which it was opened; the answer holds until it is closed.
    bool claim();

  private:
    Path file_;
    Descriptor descriptor_;
};

}  // namespace talvex
