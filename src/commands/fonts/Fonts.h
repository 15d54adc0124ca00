// A font of the shop's own: the register keeps it and prints it in place of a built-in one.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/Bytes.h"

namespace talvex {

class TFiscalPrinter;

namespace fonts {

int LoadFont(TFiscalPrinter& p);  // all symbols of the font file FileName
int LoadFontSymbol(TFiscalPrinter& p);
int ReadFontHash(TFiscalPrinter& p);
int ResetFont(TFiscalPrinter& p);

// A font file, checked as a whole. Symbols are views into it; only the last may be cut short.
struct FontSymbol {
    std::uint8_t code;
    ByteView dots;
};
struct FontFile {
    int width, height;  // of every symbol
    std::vector<FontSymbol> symbols;
};
FontFile ParseFont(ByteView file);

}  // namespace fonts
}  // namespace talvex
