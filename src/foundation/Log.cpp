#include "foundation/Log.h"

#include <fcntl.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>

#include <algorithm>
#include <ctime>

#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"

namespace talvex {

namespace {

std::string_view word(LogLevel level) {
    switch (level) {
        case LogLevel::Trace:
            return "[TRACE] ";
        case LogLevel::Info:
            return "[ INFO] ";
        case LogLevel::Error:
            return "[ERROR] ";
        case LogLevel::Debug:
            return "[DEBUG] ";
    }
    return {};
}

std::string lineHeader() {
    timeval now = {};
    gettimeofday(&now, nullptr);
    tm t = {};
    localtime_r(&now.tv_sec, &t);
    return fmt::format("[{:02}.{:02}.{:04} {:02}:{:02}:{:02}.{:03}] [{:08}] ", t.tm_mday,
                       t.tm_mon + 1, t.tm_year + 1900, t.tm_hour, t.tm_min, t.tm_sec,
                       now.tv_usec / 1000, syscall(SYS_gettid));
}

}  // namespace

TLogFile& Logger() {
    static auto& file = *new TLogFile;
    return file;
}

void TLogFile::SetEnabled(bool enabled) {
    std::lock_guard guard(mutex_);
    enabled_ = enabled;
    descriptor_ = {};
}

void TLogFile::SetFileName(const Path& file) {
    std::lock_guard guard(mutex_);
    if (file == file_) return;
    file_ = file;
    descriptor_ = {};
}

bool TLogFile::open() {
    if (descriptor_) return true;
    std::error_code error;
    std::filesystem::create_directory(file_.parent_path(), error);
    descriptor_ =
        Descriptor(::open(file_.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600));
    return static_cast<bool>(descriptor_);
}

void TLogFile::Write(LogLevel level, std::string_view text) {
    if (!Enabled()) return;
    const Bytes line = encode(fmt::format("{}{}{}\r\n", lineHeader(), word(level), text), AnsiPage);
    std::lock_guard guard(mutex_);
    if (!Enabled() || !open()) return;
    [[maybe_unused]] const ssize_t written = ::write(descriptor_.get(), line.data(), line.size());
}

void TLogger::write(LogLevel level, fmt::string_view format, fmt::format_args args) const {
    if (!Logger().Enabled()) return;
    Logger().Write(level, fmt::format("{} {}", name_, fmt::vformat(format, args)));
}

void TLogger::WriteSeparator() const { Info("{:-<60}", ""); }

void TLogger::WriteData(std::string_view title, ByteView data,
                        const std::vector<bool>& hidden) const {
    if (!Logger().Enabled()) return;
    constexpr std::size_t bytesPerLine = 20;
    std::size_t next = 0;
    do {
        std::string line(title);
        const std::size_t end = std::min(next + bytesPerLine, data.size());
        for (; next < end; ++next) {
            const bool secret = next < hidden.size() && hidden[next];
            line += ' ';
            line += secret ? "*" : StrToHex(data.subspan(next, 1));
        }
        Debug("{}", line);
    } while (next < data.size());
}

}  // namespace talvex
