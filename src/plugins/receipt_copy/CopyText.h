// The text of a copy while it grows: lines of the paper's width, each ended by CR LF.
#pragma once

#include <string>
#include <string_view>

#include "plugins/ReceiptText.h"

namespace talvex {

class CopyText {
  public:
    explicit CopyText(std::size_t width) : width_(width) {}

    const std::string& text() const { return text_; }
    void begin(const CopyText& earlier) { text_.insert(0, earlier.text_); }

    // An empty text adds nothing; one that is too long takes several lines.
    void add(std::string_view text);
    void add(const std::vector<std::string>& texts);
    // Too long together, they take a line each.
    void add(std::string_view start, std::string_view end);
    void add(std::string_view start, Currency sum) { add(start, sumText(sum)); }
    // One line in any case: a start that leaves no room stands there alone.
    void addInOneLine(std::string_view start, std::string_view end);
    void addInOneLine(const ReceiptLines& lines);

  private:
    std::size_t width_;
    std::string text_;
};

}  // namespace talvex
