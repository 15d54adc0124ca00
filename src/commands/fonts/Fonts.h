// The register's fonts: how many of their characters fit into a line, and fonts of the shop's own,
// which the register keeps and prints in place of built-in ones.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/Bytes.h"

namespace talvex {

class TFiscalPrinter;

namespace fonts {

int GetFontMetrics(TFiscalPrinter& p);
// These raise what fails.
int ReadDefaultFont(TFiscalPrinter& p);
int GetPrintStringWidth(TFiscalPrinter& p);  // of the default font
int GetCharLineLength(TFiscalPrinter& p);    // of font 1; kept with the active logical device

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
