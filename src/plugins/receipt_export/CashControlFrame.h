// One line of text in which a CashControl receiver is told of one event: fields between semicolons,
// then "*" and a checksum of two digits. What a field says is not escaped.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace talvex {

// A frame is one line, whatever the till has printed: a line break becomes a blank.
std::string onOneLine(std::string text);

struct TCashControlFrame {
    std::vector<std::string> Params;

    // With its line end, and with "?" for what the receiver's code page, 866, does not have.
    std::string Encode() const;

    // Takes the quotes off. A frame that was damaged on its way raises an exception.
    static TCashControlFrame Decode(std::string_view text);

    // Over all behind "#CREP;", by the low byte of each character.
    static std::string GetCRC(std::string_view text);
};

}  // namespace talvex
