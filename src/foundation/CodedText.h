// Texts that belong to numbers, such as the register's error codes.
#pragma once

#include <algorithm>
#include <functional>
#include <span>
#include <string_view>

namespace talvex {

struct CodedText {
    int code;
    std::string_view text;
};

constexpr bool ascending(std::span<const CodedText> table) {
    return std::ranges::adjacent_find(table, std::greater_equal(), &CodedText::code) == table.end();
}

// "" for a code that the ascending table does not have.
inline std::string_view findText(std::span<const CodedText> table, int code) {
    const auto row = std::ranges::lower_bound(table, code, {}, &CodedText::code);
    return row != table.end() && row->code == code ? row->text : std::string_view();
}

}  // namespace talvex
