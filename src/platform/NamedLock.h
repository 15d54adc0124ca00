// A lock that all processes of one user share by name, or everybody who may change the same file.
// It is a lock on a file, so a killed process never leaves it taken. The thread that holds it may
// take it again.
#pragma once

#include <chrono>
#include <memory>
#include <string_view>

#include "platform/Files.h"

namespace talvex {

class NamedLock {  // copies are the same lock
  public:
    explicit NamedLock(std::string_view name);
    static NamedLock besideFile(const Path& file);  // for whoever may change that file

    // Failures of the system are std::system_error; nothing is held then.
    void lock();
    bool lockFor(std::chrono::milliseconds time);
    void unlock();
    bool isNested() const;  // the thread that holds it had taken it before

  private:
    struct Entry;
    explicit NamedLock(std::shared_ptr<Entry> entry) : entry_(std::move(entry)) {}
    static std::shared_ptr<Entry> entryOf(const Path& file);

    std::shared_ptr<Entry> entry_;  // one for each file in this process
};

}  // namespace talvex
