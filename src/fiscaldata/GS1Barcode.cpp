/*
 * Takes the GTIN and the serial number out of a marking code in either notation. DecodeGS1_full
 * chooses by the first character: a bracket leads to DecodeGS1, which searches the list that
 * DecodeTokens makes, and anything else is walked one identifier at a time. Except for an empty
 * code given to DecodeGS1_full, a code that lacks identifier 01 or 21 ends in an exception.
 */
#include "fiscaldata/GS1Barcode.h"

#include <algorithm>
#include <stdexcept>

#include "foundation/Format.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr char groupSeparator = 0x1D;

// Of the value that follows an application identifier, for those that have one; 0 for others.
std::size_t GetAILength(std::string_view identifier) {
    struct Length {
        std::string_view identifier;
        std::size_t length;
    };
    // Identifier 21 is not here because its value has no fixed length; DecodeGS1_full handles it
    // before it asks for one.
    constexpr Length lengths[] = {
        {"00", 18}, {"01", 14}, {"02", 14}, {"03", 14}, {"04", 16}, {"11", 6}, {"12", 6}, {"13", 6},
        {"14", 6},  {"15", 6},  {"16", 6},  {"17", 6},  {"18", 6},  {"19", 6}, {"20", 2}, {"30", 8},
    };
    const auto found = std::ranges::find(lengths, identifier, &Length::identifier);
    return found == std::end(lengths) ? 0 : found->length;
}

std::string valueOf(const std::vector<TGS1Token>& tokens, std::string_view id,
                    const char* description) {
    const auto found = std::ranges::find(tokens, id, &TGS1Token::id);
    if (found == tokens.end())
        throw std::runtime_error(Format(GetRes(text::TagNotFound), description));
    return found->Data;
}

}  // namespace

std::vector<TGS1Token> DecodeTokens(std::string_view code) {
    std::vector<TGS1Token> tokens;
    std::size_t start = code.find('(');
    while (start != std::string_view::npos) {
        const std::size_t end = code.find(')', start);
        if (end == std::string_view::npos || end + 1 == code.size()) break;
        // A bracket that ends the whole code belongs to the value.
        std::size_t next = code.find('(', end + 1);
        // In (01)123(21)AB( the last bracket opens nothing, so the second value is "AB(".
        if (next + 1 == code.size()) next = std::string_view::npos;
        const std::string_view id = code.substr(start + 1, end - start - 1);
        // Only what follows the last opening bracket counts as the identifier: (x(01)5 gives 01.
        // When no token follows, next is npos and substr stops at the end of the code.
        tokens.push_back({std::string(id.substr(id.rfind('(') + 1)),
                          std::string(code.substr(end + 1, next - end - 1))});
        start = next;
    }
    return tokens;
}

TGS1Barcode DecodeGS1(std::string_view code) {
    const std::vector<TGS1Token> tokens = DecodeTokens(code);
    return {valueOf(tokens, "01", "GTIN(01)"), valueOf(tokens, "21", "SerialNumber(21)")};
}

TGS1Barcode DecodeGS1_full(std::string_view code) {
    if (code.empty()) return {};
    if (code[0] == '(') return DecodeGS1(code);
    TGS1Barcode result;
    const auto fail = [&] {
        throw std::runtime_error("Can't parse GS code: " + std::string(code));
    };
    for (std::string_view left = code; !left.empty();) {
        const std::string_view identifier = left.substr(0, 2);
        left.remove_prefix(identifier.size());
        if (identifier == "21") {
            // The serial number runs to the group separator, or to the end of the code without
            // one. Nothing after it is read, so the GTIN has to come earlier:
            // 010460123456789021ABC gives 04601234567890 and ABC.
            result.Serial = left.substr(0, left.find(groupSeparator));
            break;
        }
        const std::size_t length = GetAILength(identifier);
        // Without a known length there is no telling where the next identifier starts, so the walk
        // can't go on.
        if (length == 0) fail();
        const std::string_view value = left.substr(0, length);
        if (identifier == "01") result.GTIN = value;
        // By the size of the value, not by length: at the end of the code the value may be
        // shorter, and remove_prefix must not go past the end.
        left.remove_prefix(value.size());
    }
    if (result.GTIN.empty() || result.Serial.empty()) fail();
    return result;
}

}  // namespace talvex
