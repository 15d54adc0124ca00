#include "foundation/LogValues.h"

#include <fmt/format.h>

namespace talvex {

std::string StrToText(std::string_view text) {
    if (text.empty()) return "''";
    std::string shown;
    bool quoted = false;
    for (const char c : text) {
        const bool control = static_cast<unsigned char>(c) < ' ';
        if (quoted == control) shown += '\'';
        quoted = !control;
        if (control) {
            shown += fmt::format("#${:02x}", c);
        } else {
            shown += c;
        }
    }
    return quoted ? shown + '\'' : shown;
}

}  // namespace talvex
