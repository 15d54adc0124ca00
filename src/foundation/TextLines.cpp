#include "foundation/TextLines.h"

#include <system_error>

#include "foundation/CodePage.h"

namespace talvex {

namespace {

constexpr std::string_view utf8Mark = "\xEF\xBB\xBF";

Bytes dataOf(const Path& file) try {
    return readFile(file);
} catch (const std::system_error& error) {
    if (error.code() == std::errc::no_such_file_or_directory) return {};
    throw;
}

}  // namespace

TextLines ReadTextLines(const Path& file) {
    const Bytes data = dataOf(file);
    TextLines result;
    result.isUtf8 = charactersOf(data).starts_with(utf8Mark);
    const std::string text = result.isUtf8 ? std::string(charactersOf(data).substr(utf8Mark.size()))
                                           : decode(data, AnsiPage);
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = std::min(text.find_first_of("\r\n", start), text.size());
        result.lines.push_back(text.substr(start, end - start));
        start = end + (text.compare(end, 2, "\r\n") == 0 ? 2 : 1);
    }
    return result;
}

void WriteTextLines(const Path& file, const TextLines& text, Access access) {
    std::string joined;
    for (const auto& line : text.lines) joined.append(line).append("\r\n");
    if (text.isUtf8) {
        replaceFile(file, bytesOf(std::string(utf8Mark) + joined), access);
    } else {
        replaceFile(file, encode(joined, AnsiPage), access);
    }
}

}  // namespace talvex
