#include "commands/fonts/Fonts.h"

#include <algorithm>
#include <stdexcept>

#include "commands/FiscalPrinter.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/DriverError.h"
#include "platform/Files.h"

namespace talvex::fonts {

namespace {

std::size_t sizeOfSymbol(int width, int height) {
    return static_cast<std::size_t>((width + 7) / 8) * static_cast<std::size_t>(height);
}

}  // namespace

FontFile ParseFont(ByteView file) {
    constexpr std::size_t headSize = 9;
    constexpr std::uint8_t signature[] = {'S', 'P', 'F'};
    const auto refuseWhen = [](bool isBad) {
        if (isBad) throw std::runtime_error("Invalid SPF file format");
    };
    refuseWhen(file.size() < headSize || !std::ranges::equal(file.first(3), signature));
    const std::size_t count = file[4];
    if (count == 0) throw std::runtime_error("Invalid SPF file format (symbol count = 0)");
    FontFile font = {
        static_cast<int>(BinToInt(file, 5, 2)), static_cast<int>(BinToInt(file, 7, 2)), {}};

    const std::size_t symbolSize = sizeOfSymbol(font.width, font.height);
    for (ByteView rest = file.subspan(headSize); font.symbols.size() < count;) {
        refuseWhen(rest.empty());
        const std::uint8_t code = rest[0];
        rest = rest.subspan(1);
        const ByteView dots = rest.first(std::min(symbolSize, rest.size()));
        font.symbols.push_back({code, dots});
        rest = rest.subspan(dots.size());
    }
    return font;
}

int LoadFont(TFiscalPrinter& p) try {
    const Bytes file = readFile(p.FileName);
    const FontFile font = ParseFont(file);
    p.SymbolWidth = font.width;
    p.SymbolHeight = font.height;
    for (const auto& [symbol, dots] : font.symbols) {
        p.SymbolCode = symbol;
        p.BlockData = decode(dots, AnsiPage);
        if (const int code = LoadFontSymbol(p)) return code;
    }
    return result::Success;
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int LoadFontSymbol(TFiscalPrinter& p) {
    Command command = p.Cmd(0xFE03).Byte(p.SymbolCode).Word(p.SymbolWidth).Word(p.SymbolHeight);
    if (command.failure()) return p.Send(command);
    Bytes dots = encode(p.BlockData, AnsiPage);
    dots.resize(std::min(dots.size(), sizeOfSymbol(p.SymbolWidth, p.SymbolHeight)));
    return p.Send(command.Data(dots));
}

int ReadFontHash(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFE09).Number(0, 4)); }
int ResetFont(TFiscalPrinter& p) { return p.Send(p.Cmd(0xFE0A).Number(0, 4)); }

}  // namespace talvex::fonts
