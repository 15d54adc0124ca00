/*
 * Breaks texts into lines and sets pairs of texts at both edges of the paper. The forms with two
 * texts build a whole line and pass it to the plain add, which appends it.
 */
#include "plugins/receipt_copy/CopyText.h"

#include "foundation/Text.h"

namespace talvex {

namespace {

constexpr std::string_view lineEnd = "\r\n";

}  // namespace

// The host's texts may have line ends of their own.
void CopyText::add(std::string_view text) {
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        // The last line has no line feed to skip, hence the limit.
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        const bool endsByReturn = line.ends_with('\r');
        for (const std::string_view piece :
             cutIntoLines(line.substr(0, line.size() - endsByReturn), width_))
            text_.append(piece).append(lineEnd);
    }
}

void CopyText::add(const std::vector<std::string>& texts) {
    for (const std::string& text : texts) add(text);
}

void CopyText::add(std::string_view start, std::string_view end) {
    // With a width of 10, "ABC" and "12.50" take 8, so the end is padded to 7 and closes the line
    // at the right edge.
    const std::size_t taken = lengthOf(start);
    if (taken + lengthOf(end) <= width_)
        return add(std::string(start) + padLeft(end, width_ - taken));
    add(start);
    add(padLeft(end, width_));
}

void CopyText::addInOneLine(std::string_view start, std::string_view end) {
    const bool fits = lengthOf(start) + lengthOf(end) <= width_;
    fits ? add(start, end) : add(left(start, width_));
}

void CopyText::addInOneLine(const ReceiptLines& lines) {
    for (const auto& [start, end] : lines) addInOneLine(start, end);
}

}  // namespace talvex
