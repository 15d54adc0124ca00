#include "foundation/Log.h"

#include <algorithm>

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
    const auto [t, millisecond] = localNow();
    return fmt::format("[{:02}.{:02}.{:04} {:02}:{:02}:{:02}.{:03}] [{:08}] ", t.day, t.month,
                       t.year, t.hour, t.minute, t.second, millisecond, currentThreadId());
}

bool isTaken(const Path& file) {
    std::error_code error;
    return std::filesystem::symlink_status(file, error).type() !=
           std::filesystem::file_type::not_found;
}

// Renames the log to the first of its old names and what has that one to the next. Only when all
// names are taken the oldest file goes. Where a renaming fails it ends, so that trying again for
// the next line costs no further file.
void keepOld(const Path& log, int count) {
    const auto old = [&](int number) { return Path(log) += fmt::format(".{}.log", number); };
    std::error_code error;
    int free = 1;
    while (free < count && isTaken(old(free))) ++free;
    if (isTaken(old(free)) && !std::filesystem::remove(old(free), error)) return;
    for (; free > 1 && !error; --free) std::filesystem::rename(old(free - 1), old(free), error);
    if (!error) std::filesystem::rename(log, old(1), error);
}

}  // namespace

void TLogFile::SetEnabled(bool enabled) {
    std::lock_guard guard(mutex_);
    enabled_ = enabled;
    file_.close();
}

Path TLogFile::FileName() const {
    std::lock_guard guard(mutex_);
    return name_;
}

void TLogFile::SetFileName(const Path& file) {
    std::lock_guard guard(mutex_);
    if (file == name_) return;
    name_ = file;
    file_.close();
}

void TLogFile::Write(LogLevel level, std::string_view text) try {
    if (!Enabled()) return;
    std::lock_guard guard(mutex_);
    if (!Enabled() || (!file_.isOpen() && !file_.open(name_))) return;
    // Under the lock, since the system's clock has one of its own that a fork must not meet either.
    const Bytes line = encode(fmt::format("{}{}{}\r\n", lineHeader(), word(level), text), AnsiPage);
    file_.append(line);
    const std::uint64_t megabytes = std::max(MaxFileSize(), 0);
    if (megabytes > 0 && MaxFileCount() > 0 && file_.size() > megabytes << 20) {
        // Another program that writes the same log may be renaming it, or have done so. Whatever
        // comes of this, the next line opens the file that has the name then.
        if (file_.claim()) keepOld(name_, MaxFileCount());
        file_.close();
    }
} catch (const std::exception&) {
    // Without memory for a line there is none.
}

thread_local bool HiddenDumps::active = false;

void TLogger::write(LogLevel level, fmt::string_view format, fmt::format_args args) const try {
    Logger().Write(level, fmt::format("{} {}", name_, fmt::vformat(format, args)));
} catch (const std::exception&) {
    // As above.
}

void TLogger::WriteSeparator() const { Info("{:-<60}", ""); }

void TLogger::dump(std::string_view title, ByteView data, const std::vector<bool>& hidden) const {
    if (data.empty()) return Debug("{} ", title);
    constexpr std::size_t bytesPerLine = 20;
    std::size_t next = 0;
    do {
        std::string line(title);
        const std::size_t end = std::min(next + bytesPerLine, data.size());
        for (; next < end; ++next) {
            const bool secret = HiddenDumps::Active() || (next < hidden.size() && hidden[next]);
            line += ' ';
            line += secret ? "*" : StrToHex(data.subspan(next, 1));
        }
        Debug("{}", line);
    } while (next < data.size());
}

}  // namespace talvex
