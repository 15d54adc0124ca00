#include "platform/NamedLock.h"

#include <fcntl.h>
#include <sys/file.h>

#include <cerrno>
#include <map>
#include <mutex>
#include <system_error>
#include <thread>

#include "platform/Descriptor.h"
#include "platform/FairLock.h"

namespace talvex {

struct NamedLock::Entry {
    Path file;
    FairLock threads;  // decides within this process; the file decides between processes
    int depth = 0;
    Descriptor descriptor;

    // Called with `threads` held for the first time.
    bool lockFile(FairLock::Clock::time_point deadline) {
        Descriptor opened(open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
        if (!opened) throw std::system_error(errno, std::generic_category(), file.string());
        const bool forever = deadline == FairLock::Clock::time_point::max();
        while (flock(opened.get(), forever ? LOCK_EX : LOCK_EX | LOCK_NB) < 0) {
            if (errno == EINTR) continue;
            if (errno != EWOULDBLOCK)
                throw std::system_error(errno, std::generic_category(), file.string());
            if (FairLock::Clock::now() >= deadline) return false;
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        descriptor = std::move(opened);
        return true;
    }

    bool lockUntil(FairLock::Clock::time_point deadline) {
        const bool forever = deadline == FairLock::Clock::time_point::max();
        if (forever) {
            threads.lock();
        } else if (!threads.lockUntil(deadline)) {
            return false;
        }
        try {
            if (depth > 0 || lockFile(deadline)) {
                ++depth;
                return true;
            }
        } catch (...) {
            threads.unlock();
            throw;
        }
        threads.unlock();
        return false;
    }
};

NamedLock::NamedLock(std::string_view name)
    : NamedLock(entryOf(userDataFolder() / (std::string(name) + ".lock"))) {}

NamedLock NamedLock::besideFile(const Path& file) {
    return NamedLock(entryOf(file.string() + ".lock"));
}

std::shared_ptr<NamedLock::Entry> NamedLock::entryOf(const Path& file) {
    static auto& mutex = *new std::mutex;
    static auto& entries = *new std::map<Path, std::weak_ptr<Entry>>;
    const std::lock_guard guard(mutex);
    auto& known = entries[file];
    auto entry = known.lock();
    if (!entry) {
        entry = std::make_shared<Entry>();
        entry->file = file;
        known = entry;
    }
    return entry;
}

NamedLock::~NamedLock() = default;

void NamedLock::lock() { entry_->lockUntil(FairLock::Clock::time_point::max()); }

bool NamedLock::lockFor(std::chrono::milliseconds time) {
    return entry_->lockUntil(FairLock::Clock::now() + time);
}

void NamedLock::unlock() {
    if (--entry_->depth == 0) entry_->descriptor.reset();
    entry_->threads.unlock();
}

}  // namespace talvex
