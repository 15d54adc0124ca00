#include "platform/NamedLock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <cerrno>
#include <map>
#include <mutex>
#include <system_error>
#include <thread>

#include "platform/Descriptor.h"
#include "platform/FairLock.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

// Accounts that write in the same folder share its locks, so whoever creates one lets the others
// in.
void share(const Descriptor& created, const Path& folder) {
    struct stat status;
    if (fstat(openFolder(folder).get(), &status) < 0) return;
    if (status.st_mode & S_IWOTH) {
        fchmod(created.get(), 0666);
    } else if (status.st_mode & S_IWGRP && fchown(created.get(), -1, status.st_gid) == 0) {
        fchmod(created.get(), 0660);
    }
}

Descriptor openLock(const Path& file) {
    constexpr int flags = O_RDWR | O_NONBLOCK;
    for (int tries = 0;; ++tries) {
        Descriptor known = openFile(file, flags);
        if (known) return known;
        if (errno == EACCES && tries < 5) {  // perhaps created just now, and not shared yet
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            continue;
        }
        if (errno != ENOENT) return known;
        Descriptor created = openFile(file, flags | O_CREAT | O_EXCL);
        if (created) share(created, file.parent_path());
        if (created || errno != EEXIST) return created;
    }
}

}  // namespace

struct NamedLock::Entry {
    Path file;
    pid_t process = getpid();  // a forked child holds none of its parent's locks
    FairLock threads;          // decides within this process; the file decides between processes
    int depth = 0;
    Descriptor descriptor;

    // Called with `threads` held for the first time.
    bool lockFile(FairLock::Clock::time_point deadline) {
        Descriptor opened = openLock(file);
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
    static auto& mutex = lockedWhileForking(*new std::mutex);
    static auto& entries = *new std::map<Path, std::weak_ptr<Entry>>;
    const std::lock_guard guard(mutex);
    auto& known = entries[file];
    auto entry = known.lock();
    if (!entry || entry->process != getpid()) {
        entry = std::make_shared<Entry>();
        entry->file = file;
        known = entry;
    }
    return entry;
}

void NamedLock::lock() { entry_->lockUntil(FairLock::Clock::time_point::max()); }

bool NamedLock::lockFor(std::chrono::milliseconds time) {
    return entry_->lockUntil(FairLock::Clock::now() + time);
}

bool NamedLock::isNested() const { return entry_->depth > 1; }

void NamedLock::unlock() {
    if (--entry_->depth == 0) entry_->descriptor.reset();
    entry_->threads.unlock();
}

}  // namespace talvex
