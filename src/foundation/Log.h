// The log: one file for the whole process, and a small named logger for each component that writes
// into it. Any thread may write. Writing never fails for the caller, and costs next to nothing
// while the log is off: texts are formatted only when they will be written.
#pragma once

#include <fmt/format.h>

#include <atomic>
#include <exception>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/AppendFile.h"
#include "platform/Machine.h"

namespace talvex {

enum class LogLevel { Trace, Info, Error, Debug };

class TLogFile {
  public:
    TLogFile() { lockedWhileForking(mutex_); }

    bool Enabled() const { return enabled_.load(std::memory_order_relaxed); }
    void SetEnabled(bool enabled);
    Path FileName() const;
    void SetFileName(const Path& file);

    // Past this size in megabytes the file becomes FileName.1.log, the one that had that name
    // FileName.2.log and so on, up to the count. With 0 in either the file grows for ever.
    int MaxFileSize() const { return maxFileSize_; }
    void SetMaxFileSize(int megabytes) { maxFileSize_ = megabytes; }
    int MaxFileCount() const { return maxFileCount_; }
    void SetMaxFileCount(int count) { maxFileCount_ = count; }

    // A line without a logger's name.
    void Write(LogLevel level, std::string_view text);

  private:
    std::atomic<bool> enabled_ = false;
    std::atomic<int> maxFileSize_ = 0;
    std::atomic<int> maxFileCount_ = 0;
    mutable std::mutex mutex_;
    Path name_;
    AppendFile file_;
};

inline TLogFile& Logger() {
    static auto& file = *new TLogFile;  // lives as long as the process
    return file;
}

// While one with a true value lives, the dumps of its thread show no bytes: an answer that may come
// holds a secret, and every protocol writes down what comes in.
class HiddenDumps {
  public:
    explicit HiddenDumps(bool hide) : before_(std::exchange(active, active || hide)) {}
    ~HiddenDumps() { active = before_; }
    HiddenDumps(const HiddenDumps&) = delete;
    HiddenDumps& operator=(const HiddenDumps&) = delete;

    static bool Active() { return active; }

  private:
    static thread_local bool active;
    bool before_;
};

class TLogger {
  public:
    // The name lives as long as the process: threads still write while its objects are destroyed.
    constexpr explicit TLogger(const char* name) : name_(name) {}

    template <class... Args>
    void Info(fmt::format_string<Args...> format, Args&&... args) const {
        if (Logger().Enabled()) write(LogLevel::Info, format, fmt::make_format_args(args...));
    }
    template <class... Args>
    void Debug(fmt::format_string<Args...> format, Args&&... args) const {
        if (Logger().Enabled()) write(LogLevel::Debug, format, fmt::make_format_args(args...));
    }
    template <class... Args>
    void Error(fmt::format_string<Args...> format, Args&&... args) const {
        if (Logger().Enabled()) write(LogLevel::Error, format, fmt::make_format_args(args...));
    }

    void WriteSeparator() const;
    // Hexadecimal, twenty bytes a line. Hidden bytes are shown as asterisks.
    void WriteData(std::string_view title, ByteView data,
                   const std::vector<bool>& hidden = {}) const {
        if (Logger().Enabled()) dump(title, data, hidden);
    }
    void WriteTxData(ByteView data, const std::vector<bool>& hidden = {}) const {
        WriteData("->", data, hidden);
    }
    void WriteRxData(ByteView data) const { WriteData("<-", data); }

  private:
    void write(LogLevel level, fmt::string_view format, fmt::format_args args) const;
    void dump(std::string_view title, ByteView data, const std::vector<bool>& hidden) const;

    const char* name_;
};

}  // namespace talvex
