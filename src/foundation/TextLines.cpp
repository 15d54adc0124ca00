#include "foundation/TextLines.h"

#include <algorithm>

#include <talvex/client.h>

#include "foundation/CodePage.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

constexpr std::string_view utf8Mark = "\xEF\xBB\xBF";
constexpr std::string_view lowFirstMark = "\xFF\xFE", highFirstMark = "\xFE\xFF";

std::string textOfUtf16(ByteView data, bool highFirst) {
    std::u16string text;
    for (std::size_t i = 0; i + 1 < data.size(); i += 2)
        text += static_cast<char16_t>(data[i + highFirst] | data[i + !highFirst] << 8);
    return toUtf8(text);
}

}  // namespace

TextLines ReadTextLines(const Path& file) {
    const Bytes data = readFileIfAny(file).value_or(Bytes());
    TextLines result;
    const std::string_view characters = charactersOf(data);
    const bool highFirst = characters.starts_with(highFirstMark);
    const bool isUtf16 = highFirst || characters.starts_with(lowFirstMark);
    const bool isMarked = characters.starts_with(utf8Mark);
    // Hardly any text in Russian letters of one byte happens to be valid UTF-8.
    const bool isPlainUtf8 = !isUtf16 && !isMarked && toUtf8(toUtf16(characters)) == characters &&
                             std::ranges::any_of(data, [](auto byte) { return byte > 0x7F; });
    result.isUtf8 = isUtf16 || isMarked || isPlainUtf8;
    const std::string text =
        isUtf16         ? textOfUtf16(ByteView(data).subspan(lowFirstMark.size()), highFirst)
        : result.isUtf8 ? std::string(characters.substr(isMarked ? utf8Mark.size() : 0))
                        : decode(data, AnsiPage);
    for (const std::string_view line : linesOf(text)) result.lines.emplace_back(line);
    return result;
}

void WriteTextLines(const Path& file, const TextLines& text, Access access) {
    std::string joined;
    for (const auto& line : text.lines) joined.append(line).append("\r\n");
    const Bytes bytes = encode(joined, AnsiPage);
    const bool fits = !text.isUtf8 && decode(bytes, AnsiPage) == joined;
    replaceFile(file, fits ? bytes : bytesOf(std::string(utf8Mark) + joined), access);
}

}  // namespace talvex
