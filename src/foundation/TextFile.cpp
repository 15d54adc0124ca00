#include "foundation/TextFile.h"

#include <string>

#include "foundation/CodePage.h"
#include "platform/AppendFile.h"

namespace talvex {

void TTextFile::SetFileName(const Path& file) {
    std::lock_guard guard(mutex_);
    name_ = file;
}

bool TTextFile::Write(std::string_view text, Access access) {
    const Bytes line = encode(std::string(text) + "\r\n", AnsiPage);
    std::lock_guard guard(mutex_);
    AppendFile file;
    return file.open(name_, access) && file.append(line);
}

}  // namespace talvex
