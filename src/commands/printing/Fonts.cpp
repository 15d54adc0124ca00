// The register's fonts, and how many characters of them fit into a line.

#include <algorithm>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/PrinterError.h"

namespace talvex {

namespace {

struct Cell {
    int width, height;  // dots
};

// The cell tables are indexed by FontType - 1. They must have at least as many entries as the
// count of any model that uses them: nine here, for model 16, and seven in smallCells, for models
// 7 and 8.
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
    // A field number, or one of the two constants below, which are not positive and so cannot be
    // mistaken for a field.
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

}  // namespace

int TFiscalPrinter::GetFontMetrics() try {
    FECRInput.reset(), FECROutput.reset();
    // Either kind of metrics will do. They are fetched before the protocol version is judged, and
    // a failure to get them ends the call.
    if (!known_.FGetDeviceMetrics && !known_.FGetExDeviceMetrics)
        if (const int code = GetDeviceMetrics()) return code;
    if (IsProtocolAtLeast(1, 5)) return Send(Cmd(0x26).Password().Byte(FontType));
    return GetFontParams();
} catch (const std::exception& error) {
    return HandleException(error);
}

// Works out the metrics from the model's row in olderModels and a few table fields, and leaves
// them in the members that charactersInLine reads.
int TFiscalPrinter::GetFontParams() {
    const int model = GetModel();
    const auto fonts = std::find_if(std::begin(olderModels), std::end(olderModels),
                                    [&](const ModelFonts& known) { return known.model == model; });
    // An unlisted model ends with the code for an unknown command, as if the register itself had
    // refused.
    if (fonts == std::end(olderModels))
        return setResult(refusal::UnknownCommand,
                         GetErrorDescription(refusal::UnknownCommand, false));

    const auto read = [this](int field) {
        // Reading a field passes through these properties of the host, so they are put back once
        // the value has been taken out.
        const Kept properties(FieldSize, FieldType, ValueOfFieldString);
        Check(ReadTableByte(1, 1, field));
        return static_cast<int>(GetValueOfFieldInteger64());
    };
    int field = fonts->setting;
    if (field == ofRibbon) {
        // If both ribbons are chosen, the journal decides.
        if (!UseJournalRibbon && !UseReceiptRibbon) return InvalidParam("TapeType");
        field = UseJournalRibbon ? 31 : 32;
    }
    const int setting = field == none ? 0 : read(field);
    // Models without a setting have 0 here and so get the high cells.
    const Cell* cells = setting != 0 ? lowCells : highCells;
    int added = 0;  // to the height of all characters
    if (model == 7 || model == 8) {
        cells = smallCells;
        // For these models the setting is no switch but a number that adds to the height: 5 adds
        // 3, which makes a cell of 9 dots 12 high.
        added = halfRoundedUp(setting);
    } else if (model == 13 || model == 14) {
        const int spacing = read(31);
        // A spacing of 8 gives 8 - 5 = 3 more dots for high characters, but 4 - 5 = -1 for low
        // ones, so the height can also shrink.
        added = (setting != 0 ? halfRoundedUp(spacing) : spacing) - 5;
    }

    // The count is stored before FontType is checked, so it is known even when the font is
    // refused. The check also keeps the index below inside the cell table.
    FFontCount = static_cast<std::uint8_t>(fonts->count);
    if (FontType < 1 || FontType > fonts->count) return InvalidParam("FontType");
    const Cell& cell = cells[FontType - 1];
    FPrintWidth =
        static_cast<std::uint16_t>(FontType == 5 ? fonts->widthOfFont5 : fonts->printWidth);
    FCharWidth = static_cast<std::uint8_t>(cell.width);
    FCharHeight = static_cast<std::uint8_t>(cell.height + added);
    return ClearResult();
}

int TFiscalPrinter::ReadDefaultFont() {
    constexpr int firstFont = 1;
    // Zero stands for not yet known, which is why each value stored here is at least 1.
    if (known_.defaultFont != 0) return known_.defaultFont;
    if (IsModelType2(GetPrinterModel().ModelID)) return known_.defaultFont = firstFont;
    const Kept password(FPassw);
    FPassw = SysAdminPassword;
    try {
        const auto font = static_cast<int>(ReadTableInt(table::Fonts, 1, 23));
        return known_.defaultFont =
                   std::max(font, firstFont);  // 0 is a setting that nobody has made
    } catch (const EDriverError& error) {
        // A register that refuses has no such setting; a broken link says nothing about it.
        if (error.ErrorCode() > 0) known_.defaultFont = firstFont;
        // The first font is returned after either error, but after a broken link nothing is
        // remembered, so the next call asks again.
        return firstFont;
    }
}

// Registers tell it to their administrator.
int TFiscalPrinter::charactersInLine() {
    constexpr int usual = 40;
    const Kept password(FPassw);
    FPassw = SysAdminPassword;
    Check(GetFontMetrics());
    // The test prevents a division by zero and a line of no characters. 432 dots and a character
    // of 12 give 36; without usable metrics the line counts as 40.
    const bool known = FCharWidth > 0 && FPrintWidth >= FCharWidth;
    return known ? FPrintWidth / FCharWidth : usual;
}

int TFiscalPrinter::GetPrintStringWidth() {
    if (known_.printStringWidth != 0) return known_.printStringWidth;
    logger_.Debug("GetPrintStringWidth");
    // FontType changes only when the width is not remembered yet, so callers cannot rely on this
    // call to select the font.
    FontType = ReadDefaultFont();
    return known_.printStringWidth = charactersInLine();
}

int TFiscalPrinter::GetCharLineLength() {
    // The device is looked up anew at each use, so no pointer to it is held while the register is
    // being asked.
    const auto device = [this] { return devices_.ItemByNumber(devices_.FActiveLDNumber); };
    if (device() && device()->FLDCharLineLength > 0) return device()->FLDCharLineLength;
    // This length is that of font 1, whatever the default font is, and the host's FontType comes
    // back afterwards.
    const Kept font(FontType);
    FontType = 1;
    const int length = charactersInLine();
    if (device()) device()->FLDCharLineLength = length;
    return length;
}

}  // namespace talvex
