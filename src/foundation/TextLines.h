// Small text files that people edit, read and replaced whole. They are in the ANSI page; one that
// an editor saved as UTF-8, with its mark or without, or as UTF-16 is read as such. It is written
// as UTF-8 with the mark, and so is a text with letters that the page lacks.
#pragma once

#include <string>
#include <vector>

#include "platform/Files.h"

namespace talvex {

struct TextLines {
    std::vector<std::string> lines;
    bool isUtf8 = false;
};

TextLines ReadTextLines(const Path& file);  // a missing file has no lines
void WriteTextLines(const Path& file, const TextLines& text, Access access = Access::OwnerOnly);

}  // namespace talvex
