#include "foundation/TextFile.h"

#include <string>

#include "foundation/CodePage.h"

namespace talvex {

void TTextFile::SetFileName(const Path& file) {
    std::lock_guard guard(mutex_);
    if (file == name_) return;
    name_ = file;
    file_.close();
}

void TTextFile::Write(std::string_view text) {
    const Bytes line = encode(std::string(text) + "\r\n", AnsiPage);
    std::lock_guard guard(mutex_);
    if (file_.isOpen() || file_.open(name_)) file_.append(line);
}

}  // namespace talvex
