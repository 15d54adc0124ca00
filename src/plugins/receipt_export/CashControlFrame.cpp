/*
 * Turns the fields of an event into one line with a checksum and such a line back into fields.
 * Both ways use GetCRC over the text up to and including the asterisk.
 */
#include "plugins/receipt_export/CashControlFrame.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <stdexcept>

#include <talvex/client.h>

#include "foundation/CodePage.h"

namespace talvex {

namespace {

constexpr std::string_view lineEnd = "\r\n";
// The six are "#CREP;", which the checksum leaves out.
constexpr std::size_t crcSize = 2, unchecked = 6;  // characters

}  // namespace

std::string onOneLine(std::string text) {
    // Each pair loses its first character, so that it becomes one blank, not two.
    for (std::size_t at; (at = text.find(lineEnd)) != std::string::npos;) text.erase(at, 1);
    for (char& character : text)
        if (character == '\r' || character == '\n') character = ' ';
    return text;
}

std::string TCashControlFrame::GetCRC(std::string_view text) {
    const std::u16string characters = toUtf16(text);
    unsigned crc = 0;
    // For "#CREP;1*" this is 0x31 ^ 0x2A, giving "1B"; six characters or fewer give "00".
    for (std::size_t i = unchecked; i < characters.size(); ++i) crc ^= characters[i] & 0xFF;
    return fmt::format("{:02X}", crc);
}

std::string TCashControlFrame::Encode() const {
    // The checksum is that of the text as the receiver will read it.
    const std::string text = onOneLine(fmt::format("{}*", fmt::join(Params, ";")));
    const std::string sent = decode(encode(text, CodePage::Dos866), CodePage::Dos866);
    return fmt::format("{}{}{}", sent, GetCRC(sent), lineEnd);
}

TCashControlFrame TCashControlFrame::Decode(std::string_view text) {
    if (text.ends_with(lineEnd)) text.remove_suffix(lineEnd.size());
    // A text shorter than a checksum leaves nothing before it, so the test for the asterisk
    // refuses it. Past that test, end is at least 1.
    const std::size_t end = text.size() - std::min(text.size(), crcSize);
    if (!text.substr(0, end).ends_with('*') || GetCRC(text.substr(0, end)) != text.substr(end))
        throw std::runtime_error("Invalid frame CRC.");

    TCashControlFrame frame;
    std::string_view rest = text.substr(0, end - 1);
    for (;;) {
        const std::size_t next = rest.find(';');
        std::string_view field = rest.substr(0, next);
        if (field.size() > 1 && field.starts_with('"') && field.ends_with('"'))
            field = field.substr(1, field.size() - 2);
        frame.Params.emplace_back(field);
        // The last field has no semicolon behind it, so "a;" gives two fields, the second empty.
        if (next == std::string_view::npos) return frame;
        rest.remove_prefix(next + 1);
    }
}

}  // namespace talvex
