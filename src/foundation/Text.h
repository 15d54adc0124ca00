// Text as people see it: everything here counts characters, where size() and substr() of a
// std::string count bytes. Letter case is that of Latin, Cyrillic and Armenian letters, whatever
// the host's locale. Parts of a text are views into it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace talvex {

std::size_t lengthOf(std::string_view text);
std::string_view left(std::string_view text, std::size_t count);
std::string_view right(std::string_view text, std::size_t count);
std::string_view middle(std::string_view text, std::size_t first,
                        std::size_t count = std::string_view::npos);

// Blanks up to this width; a longer text stays as it is.
std::string padLeft(std::string_view text, std::size_t width, char fill = ' ');
std::string padRight(std::string_view text, std::size_t width);

// Exactly this many characters: cut at the end, or filled.
std::string AddLeadingZeros(std::string_view text, std::size_t length);
std::string AddFinalSpaces(std::string_view text, std::size_t length);

// Pieces of `width` characters; an empty text is one empty line.
std::vector<std::string_view> cutIntoLines(std::string_view text, std::size_t width);

// At line breaks of any kind. One at the end begins no further line.
std::vector<std::string_view> linesOf(std::string_view text);

// Without blanks and control characters at the ends.
std::string_view trim(std::string_view text);
std::string_view trimRight(std::string_view text);
std::string_view Trim2(std::string_view text);  // and cut before its first zero character

std::string toLower(std::string_view text);
std::string toUpper(std::string_view text);
// Below, above or equal to zero, as with std::string::compare.
int compareIgnoringCase(std::string_view a, std::string_view b);

// The name of a register's table, which sends it in capitals: "Тип и режим кассы".
std::string GetTableName(std::string_view text);

// The whole text must be the number; blanks around it are allowed.
std::optional<std::int64_t> textToInteger(std::string_view text);

// Fields that any of the delimiters separates, counted from 0. A missing one is "" or 0; one
// that should be a number and is not raises EDriverError.
std::string_view GetString(std::string_view text, std::size_t index, std::string_view delimiters);
int GetInteger(std::string_view text, std::size_t index, std::string_view delimiters);

constexpr std::string_view BoolToStr(bool value) { return value ? "True" : "False"; }

}  // namespace talvex
