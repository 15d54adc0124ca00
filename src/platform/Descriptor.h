// Owns a file descriptor of the operating system.
#pragma once

#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

namespace talvex {

class Descriptor {
  public:
    Descriptor() = default;
    explicit Descriptor(int descriptor) : descriptor_(descriptor) {}
    Descriptor(Descriptor&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
    ~Descriptor() { reset(); }
    Descriptor& operator=(Descriptor&& other) noexcept {
        std::swap(descriptor_, other.descriptor_);
        return *this;
    }

    int get() const { return descriptor_; }
    explicit operator bool() const { return descriptor_ >= 0; }
    void reset() {
        if (descriptor_ < 0) return;
        const int error = errno;      // that somebody is about to tell
        flock(descriptor_, LOCK_UN);  // a forked process may have the file open still
        close(std::exchange(descriptor_, -1));
        errno = error;
    }

  private:
    int descriptor_ = -1;
};

}  // namespace talvex
