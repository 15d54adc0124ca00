// The register's fonts, and how many characters of them fit into a line.

#include <algorithm>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/fonts/Fonts.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/PrinterError.h"

namespace talvex::fonts {

namespace {

struct Cell {
    int width, height;  // dots
};

constexpr Cell lowCells[] = {{12, 12}, {24, 22}, {12, 12}, {24, 25}, {10, 19},
                             {12, 12}, {12, 12}, {12, 12}, {24, 22}};
constexpr Cell highCells[] = {{12, 25}, {24, 45}, {12, 12}, {24, 25}, {10, 19},
                              {12, 25}, {12, 25}, {12, 25}, {24, 45}};
constexpr Cell smallCells[] = {{9, 9}, {18, 9}, {9, 9}, {18, 9}, {11, 9}, {22, 9}, {7, 9}};

// What registers that cannot be asked for their fonts have. A setting, a field of row 1 of their
// first table, says whether the characters are the low ones.
struct ModelFonts {
    int model;
    int count;
    int setting;
    int printWidth, widthOfFont5;  // dots
};

constexpr int none = 0, ofRibbon = -1;  // instead of a setting
constexpr ModelFonts olderModels[] = {
    {1, 2, none, 432, 432},     {2, 7, ofRibbon, 432, 400},  {3, 7, ofRibbon, 432, 400},
    {4, 7, ofRibbon, 432, 400}, {6, 7, ofRibbon, 432, 400},  {7, 7, 36, 360, 360},
    {8, 7, 36, 360, 360},       {9, 7, 25, 384, 384},        {10, 7, 25, 600, 600},
    {11, 7, 25, 432, 432},      {12, 7, ofRibbon, 432, 400}, {13, 7, 33, 600, 600},
    {14, 7, 33, 600, 600},      {15, 7, ofRibbon, 432, 400}, {16, 9, 9, 384, 380},
};

constexpr int halfRoundedUp(int value) { return (value + 1) / 2; }

int GetFontParams(TFiscalPrinter& p) {
    const int model = p.GetModel();
    const auto fonts = std::find_if(std::begin(olderModels), std::end(olderModels),
                                    [&](const ModelFonts& known) { return known.model == model; });
    if (fonts == std::end(olderModels))
        return p.setResult(refusal::UnknownCommand,
                           GetErrorDescription(refusal::UnknownCommand, false));

    const auto read = [&](int field) {
        const Kept properties(p.FieldSize, p.FieldType, p.ValueOfFieldString);
        p.Check(p.ReadTableByte(1, 1, field));
        return static_cast<int>(p.GetValueOfFieldInteger64());
    };
    int field = fonts->setting;
    if (field == ofRibbon) {
        if (!p.UseJournalRibbon && !p.UseReceiptRibbon) return p.InvalidParam("TapeType");
        field = p.UseJournalRibbon ? 31 : 32;
    }
    const int setting = field == none ? 0 : read(field);
    const Cell* cells = setting != 0 ? lowCells : highCells;
    int added = 0;  // to the height of all characters
    if (model == 7 || model == 8) {
        cells = smallCells;
        added = halfRoundedUp(setting);
    } else if (model == 13 || model == 14) {
        const int spacing = read(31);
        added = (setting != 0 ? halfRoundedUp(spacing) : spacing) - 5;
    }

    p.FFontCount = static_cast<std::uint8_t>(fonts->count);
    if (p.FontType < 1 || p.FontType > fonts->count) return p.InvalidParam("FontType");
    const Cell& cell = cells[p.FontType - 1];
    p.FPrintWidth =
        static_cast<std::uint16_t>(p.FontType == 5 ? fonts->widthOfFont5 : fonts->printWidth);
    p.FCharWidth = static_cast<std::uint8_t>(cell.width);
    p.FCharHeight = static_cast<std::uint8_t>(cell.height + added);
    return p.ClearResult();
}

}  // namespace

int GetFontMetrics(TFiscalPrinter& p) try {
    p.FECRInput.reset(), p.FECROutput.reset();
    if (!p.Known().FGetDeviceMetrics && !p.Known().FGetExDeviceMetrics)
        if (const int code = p.GetDeviceMetrics()) return code;
    if (p.IsProtocolAtLeast(1, 5)) return p.Send(p.Cmd(0x26).Password().Byte(p.FontType));
    return GetFontParams(p);
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int ReadDefaultFont(TFiscalPrinter& p) {
    constexpr int firstFont = 1;
    if (p.Known().defaultFont != 0) return p.Known().defaultFont;
    if (IsModelType2(p.GetPrinterModel().ModelID)) return p.Known().defaultFont = firstFont;
    const Kept password(p.FPassw);
    p.FPassw = p.SysAdminPassword;
    try {
        const auto font = static_cast<int>(p.ReadTableInt(table::Fonts, 1, 23));
        return p.Known().defaultFont =
                   std::max(font, firstFont);  // 0 is a setting that nobody has made
    } catch (const EDriverError& error) {
        // A register that refuses has no such setting; a broken link says nothing about it.
        if (error.ErrorCode() > 0) p.Known().defaultFont = firstFont;
        return firstFont;
    }
}

namespace {

// Registers tell it to their administrator.
int charactersInLine(TFiscalPrinter& p) {
    constexpr int usual = 40;
    const Kept password(p.FPassw);
    p.FPassw = p.SysAdminPassword;
    p.Check(GetFontMetrics(p));
    const bool known = p.FCharWidth > 0 && p.FPrintWidth >= p.FCharWidth;
    return known ? p.FPrintWidth / p.FCharWidth : usual;
}

}  // namespace

int GetPrintStringWidth(TFiscalPrinter& p) {
    if (p.Known().printStringWidth != 0) return p.Known().printStringWidth;
    p.Log().Debug("GetPrintStringWidth");
    p.FontType = ReadDefaultFont(p);
    return p.Known().printStringWidth = charactersInLine(p);
}

int GetCharLineLength(TFiscalPrinter& p) {
    const auto device = [&] { return p.Devices().ItemByNumber(p.Devices().FActiveLDNumber); };
    if (device() && device()->FLDCharLineLength > 0) return device()->FLDCharLineLength;
    const Kept font(p.FontType);
    p.FontType = 1;
    const int length = charactersInLine(p);
    if (device()) device()->FLDCharLineLength = length;
    return length;
}

}  // namespace talvex::fonts
