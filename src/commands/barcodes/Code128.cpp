#include <fmt/format.h>

#include <optional>
#include <stdexcept>
#include <string_view>

#include "commands/barcodes/Symbol.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

// Widths of bars and spaces in turn, by the symbol's value.
constexpr std::string_view patterns[] = {
    "212222", "222122", "222221", "121223", "121322", "131222", "122213", "122312", "132212",
    "221213", "221312", "231212", "112232", "122132", "122231", "113222", "123122", "123221",
    "223211", "221132", "221231", "213212", "223112", "312131", "311222", "321122", "321221",
    "312212", "322112", "322211", "212123", "212321", "232121", "111323", "131123", "131321",
    "112313", "132113", "132311", "211313", "231113", "231311", "112133", "112331", "132131",
    "113123", "113321", "133121", "313121", "211331", "231131", "213113", "213311", "213131",
    "311123", "311321", "331121", "312113", "312311", "332111", "314111", "221411", "431111",
    "111224", "111422", "121124", "121421", "141122", "141221", "112214", "112412", "122114",
    "122411", "142112", "142211", "241211", "221114", "413111", "241112", "134111", "111242",
    "121142", "121241", "114212", "124112", "124211", "411212", "421112", "421211", "212141",
    "214121", "412121", "111143", "111341", "131141", "114113", "114311", "411113", "411311",
    "113141", "114131", "311141", "411131", "211412", "211214", "211232",
};
constexpr std::string_view stopPattern = "2331112";
constexpr std::size_t firstStart = 103;  // that of set A
constexpr std::size_t valuesInChecksum = 103;

std::optional<std::size_t> valueOf(std::string_view piece, TBarcodeType set) {
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    if (set == bcCode128C) {
        if (piece.size() != 2 || !isDigit(piece[0]) || !isDigit(piece[1])) return std::nullopt;
        return (piece[0] - '0') * 10 + piece[1] - '0';
    }
    const auto character = static_cast<unsigned char>(piece[0]);
    if (set == bcCode128A && character < 0x20) return character + 64;
    if (character < 0x20 || character >= (set == bcCode128A ? 0x60 : 0x80)) return std::nullopt;
    return character - 0x20;
}

Picture BarsToDots(std::string_view bars) {
    int width = 0;
    for (const char bar : bars) width += bar - '0';
    Picture dots(width, 1);
    int x = 0;
    bool isBlack = true;
    for (const char bar : bars) {
        for (const int end = x + bar - '0'; x < end; ++x)
            if (isBlack) dots.Blacken(x, 0);
        isBlack = !isBlack;
    }
    return dots;
}

}  // namespace

Picture EncodeCode128(TBarcodeType type, const std::string& data) {
    constexpr std::size_t most = 1000;  // wider than any paper
    if (lengthOf(data) > most) RaiseError(result::InvalidProperty, GetRes(text::BarcodeTooWide));
    const bool inPairs = type == bcCode128C;
    const std::string text = inPairs && lengthOf(data) % 2 != 0 ? "0" + data : data;

    std::size_t checksum = firstStart + type, position = 0;
    std::string bars(patterns[checksum]);
    for (const std::string_view piece : cutIntoLines(text, inPairs ? 2 : 1)) {
        const auto value = valueOf(piece, type);
        if (!value)
            throw std::runtime_error(fmt::format("'{}' - {} {}", piece, GetRes(text::NotInBarcode),
                                                 GetBarcodeName(type)));
        checksum += *value * ++position;
        bars += patterns[*value];
    }
    bars += patterns[checksum % valuesInChecksum];
    bars += stopPattern;
    return BarsToDots(bars);
}

}  // namespace talvex
