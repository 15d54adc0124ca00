#include "platform/Machine.h"

#include <pthread.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>

#include <array>
#include <ctime>
#include <vector>

namespace talvex {

LocalTime localNow() {
    timeval now = {};
    gettimeofday(&now, nullptr);
    tm t = {};
    localtime_r(&now.tv_sec, &t);
    return {{t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec},
            static_cast<int>(now.tv_usec / 1000)};
}

int minutesEastOfUTC() {
    const std::time_t now = std::time(nullptr);
    tm local = {};
    localtime_r(&now, &local);
    return static_cast<int>(local.tm_gmtoff / 60);
}

int currentProcessId() { return getpid(); }

long currentThreadId() { return syscall(SYS_gettid); }

std::mutex& lockedWhileForking(std::mutex& mutex) {
    static auto& known = *new std::mutex;
    static auto& mutexes = *new std::vector<std::mutex*>;
    const auto lock = [] {
        known.lock();
        for (std::mutex* each : mutexes) each->lock();
    };
    const auto unlock = [] {
        for (std::mutex* each : mutexes) each->unlock();
        known.unlock();
    };
    [[maybe_unused]] static const int result = pthread_atfork(lock, unlock, unlock);
    const std::lock_guard guard(known);
    mutexes.push_back(&mutex);
    return mutex;
}

std::string GetCompName() {
    std::array<char, 256> name{};
    return gethostname(name.data(), name.size() - 1) == 0 ? name.data() : "";
}

}  // namespace talvex
