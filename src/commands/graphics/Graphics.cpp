/*
 * Loads rows of dots into the register's graphics buffers and prints them from there by number, or
 * prints one row straight away. The properties of TFiscalPrinter serve as both input and working
 * storage: the picture loaders cut a Picture into blocks, put each block into LineData with its
 * line numbers, and call the same single-command functions that a host can call. A loading loop
 * stops at the first code other than success, when the blocks before it have already gone out.
 * Printing takes the lines from FirstLineNumber to LastLineNumber, which LoadImage leaves set for
 * the picture it has loaded.
 */
#include "commands/graphics/Graphics.h"

#include <algorithm>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "foundation/BinUtils.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "link/Frames.h"
#include "platform/Files.h"

namespace talvex::graphics {

namespace {

constexpr int bytesInLine = StoredWidth / 8, bytesInLine512 = StoredWidth512 / 8;

// Both ends of each span are valid: 1520 and 65000 pass, 1521 and 64999 do not.
bool isLine(std::int32_t number) {
    return (number >= 0 && number <= 1520) || (number >= 65000 && number <= 65512);
}

// The lines to print, each number in so many bytes.
Command range(TFiscalPrinter& p, std::uint16_t code, int size) {
    // A number outside these spans is noted in the command instead of thrown, so callers without a
    // try block can hand the command to Send as it is.
    Command command = p.Cmd(code).Password();
    if (!isLine(p.FirstLineNumber)) command.Fail(InvalidProperty("FirstLineNumber"));
    if (!isLine(p.LastLineNumber)) command.Fail(InvalidProperty("LastLineNumber"));
    return command.Number(p.FirstLineNumber, size).Number(p.LastLineNumber, size);
}

// Hands back the very command it was given, so callers keep it in a local variable until Send has
// taken it.
Command& addFlags(TFiscalPrinter& p, Command& command) {
    return p.GetPrinterModel().GetCapPrintFlagsGraphics() ? command.TapeType() : command;
}

// How many lines of so many bytes one command loads: what the model takes, less `head` bytes that
// it wants for the rest of the command, but no more than a frame carries.
int linesInCommand(TFiscalPrinter& p, int head, int lineLength) {
    constexpr std::size_t frames[] = {LongestCommand, LongestCommand2, LongestCommand3};
    const int protocol = p.ConnectionParams().ProtocolType;
    // A ProtocolType other than 1 and 2 uses the first limit, which also keeps the index inside
    // the array.
    const auto frame = static_cast<int>(frames[protocol == 1 || protocol == 2 ? protocol : 0]);
    const int longest = std::clamp(p.GetPrinterModel().GetMaxCmdLength(), 0, frame);
    // With 250 bytes to spend, a head of 10 and lines of 40 bytes this gives 240 / 40 = 6. The
    // floor of 1 keeps the callers' loops moving when the model reports a length of 0 or less.
    return std::max(1, (longest - head) / lineLength);
}

int storedLinesInCommand(TFiscalPrinter& p) {
    constexpr int head = 10;
    return p.GetPrinterModel().GetCapLoadBlockGraphics() ? linesInCommand(p, head, bytesInLine) : 1;
}

// The first dot of a line is the lowest bit of its first byte.
Bytes lineOf(const Picture& picture, int y, int length) {
    Bytes line(length);
    // A dot at x = 10 sets bit 2 of byte 1. Dots beyond the length are cut off, and the bytes to
    // the right of a narrower picture stay 0, which is blank.
    for (int x = 0; x < std::min(picture.Width(), length * 8); ++x)
        line[x / 8] |= picture.IsBlack(x, y) << x % 8;
    return line;
}

Bytes linesOf(const Picture& picture, int first, int count, int length, int blankBytes = 0) {
    Bytes lines;
    for (int y = first; y < first + count; ++y) {
        // The blank bytes on the left are taken out of the row itself, so each row stays exactly
        // `length` bytes: 7 blank bytes in a line of 40 leave 33 for the picture.
        Bytes line = lineOf(picture, y, length - blankBytes);
        lines.insert(lines.end(), blankBytes, 0);
        lines.insert(lines.end(), line.begin(), line.end());
    }
    return lines;
}

// Only PrintLine asks this; lines that are loaded go out with their bits as they stand in
// LineData.
bool reversesBits(const TFiscalPrinter& p) {
    switch (p.SwapBytesMode) {
        case 0:
            return true;
        case 1:
            return false;
        case 2:
            return p.LineSwapBytes;
        default:
            return p.KnownModel().GetSwapLineBytes();
    }
}

}  // namespace

// The older commands have room for the low byte of a line's number, and registers count on it:
// hosts load and print the line 300 as the line 44.
int LoadLineData(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xC0)
                      .Password()
                      .Byte(p.LineNumber, 0, 0xFFFF)
                      .Data(AddFinalZeroByts(p.LineData, bytesInLine)));
}

int LoadLineDataEx(TFiscalPrinter& p) try {
    const bool isBlock = p.GetPrinterModel().GetCapLoadBlockGraphics();
    // A model that loads blocks gets the whole of LineData in one command, and at least one full
    // line; the others work with one line of 40 bytes.
    const std::size_t length =
        isBlock ? std::max<std::size_t>(p.LineData.size(), bytesInLine) : std::size_t{bytesInLine};
    return p.Send(
        p.Cmd(0xC4).Password().Word(p.LineNumber).Data(AddFinalZeroByts(p.LineData, length)));
} catch (const std::exception& error) {
    return p.HandleException(error);
}

// Data that fills its last command is followed by a blank line: hosts have always got it.
int WideLoadLineData(TFiscalPrinter& p) try {
    const int lines = storedLinesInCommand(p);
    const std::size_t length = lines * bytesInLine;
    const Kept properties(p.LineData, p.LineNumber);
    // The loop overwrites LineData with each piece, so the pieces are cut from a copy.
    const Bytes data = p.LineData;
    // The test is <= so that a last, empty piece goes out as zeros: 80 bytes at 40 a command give
    // pieces at 0, 40 and 80, the third one blank. Empty LineData still loads one blank line.
    for (std::size_t at = 0; at <= data.size(); at += length, p.LineNumber += lines) {
        const ByteView piece = ByteView(data).subspan(at, std::min(length, data.size() - at));
        p.LineData.assign(piece.begin(), piece.end());
        if (const int code = LoadLineDataEx(p)) return code;
    }
    return result::Success;
} catch (const std::exception& error) {
    return p.HandleException(error);
}

// Here LineNumber is the count of lines that LineData holds, not the number of one, and LineLength
// is the bytes in each.
int LoadGraphics512(TFiscalPrinter& p) {
    if (!isLine(p.FirstLineNumber)) return p.InvalidParam("FirstLineNumber");
    if (p.GraphBufferType != 0 && p.GraphBufferType != 1) return p.InvalidParam("GraphBufferType");
    Command command = p.Cmd(0x4E)
                          .Password()
                          .Byte(p.LineLength, 1, bytesInLine512)
                          .Word(p.FirstLineNumber)
                          .Word(p.LineNumber)
                          .Byte(p.GraphBufferType);
    // LineLength and LineNumber are multiplied only after the command has accepted both, since one
    // out of range would give a meaningless length for the padding.
    if (command.failure()) return p.Send(command);
    return p.Send(command.Data(AddFinalZeroByts(p.LineData, p.LineLength * p.LineNumber)));
}

int Draw(TFiscalPrinter& p) { return p.Send(range(p, 0xC1, 1)); }

int DrawEx(TFiscalPrinter& p) try {
    Command command = range(p, 0xC3, 2);
    return p.Send(addFlags(p, command));
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int DrawScale(TFiscalPrinter& p) {
    return p.Send(range(p, 0x4F, 1).Byte(p.VertScale).Byte(p.HorizScale));
}

// Adds the tape type on every model, whereas DrawEx and PrintLine first ask whether the model
// takes it.
int PrintGraphics512(TFiscalPrinter& p) {
    return p.Send(range(p, 0x4D, 2).Byte(p.VertScale, 1, 0xFF).Byte(p.HorizScale, 1, 6).TapeType());
}

int PrintLine(TFiscalPrinter& p) try {
    constexpr int modelWithWideLines = 19, wideLine = 72;
    const TPrinterModel& model = p.GetPrinterModel();
    Bytes line = reversesBits(p) ? SwapBytes(p.LineData) : p.LineData;
    // A negative width becomes 0 before the cast, which would otherwise turn it into a huge size.
    auto width = static_cast<std::size_t>(std::max(model.GetMaxLineWidth(), 0));
    if (model.ModelID == modelWithWideLines && line.size() > width) width = wideLine;
    // Newer protocols get exactly `width` bytes, cut or filled with zeros; older ones get the line
    // at its own length. If model 19 has a width of 48, 60 bytes become 72 and 40 become 48.
    if (p.IsProtocolAtLeast(1, 13)) line.resize(width);
    Command command = p.Cmd(0xC5).Password().Word(p.LineNumber);
    return p.Send(addFlags(p, command).Data(line));
} catch (const std::exception& error) {
    return p.HandleException(error);
}

void CheckHeight(std::int64_t lines) {
    constexpr int most = 1200;
    if (lines > most) RaiseError(result::InvalidProperty, GetRes(text::PictureTooHigh));
}

int LoadImage(TFiscalPrinter& p) try {
    if (p.LineNumber == 0) p.LineNumber = 1;
    p.FirstLineNumber = p.LineNumber;
    const Picture picture = readPicture(readFile(p.FileName), [](int width, int height) {
        if (width > StoredWidth) RaiseError(result::InvalidProperty, GetRes(text::PictureTooWide));
        CheckHeight(height);
    });
    // LoadBlockGraphics moves LineNumber from block to block, so the start line is held here
    // meanwhile.
    const Kept line(p.LineNumber);
    if (const int code = LoadBlockGraphics(p, picture)) return code;
    p.LastLineNumber = p.FirstLineNumber + picture.Height() - 1;
    return result::Success;
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int LoadBlockGraphics(TFiscalPrinter& p, const Picture& picture) {
    const int most = storedLinesInCommand(p);
    // Half the free margin in whole bytes: a picture 200 dots wide leaves 120, and 120 / 16 = 7
    // bytes, or 56 dots, go to the left. A picture wider than StoredWidth could make this
    // negative, so callers check the width first.
    const int blankBytes = p.CenterImage ? (StoredWidth - picture.Width()) / 16 : 0;
    for (int y = 0; y < picture.Height(); y += most) {
        // With 6 lines a command, 100 rows take 17 commands, the last one with 4 lines.
        const int count = std::min(most, picture.Height() - y);
        p.LineNumber = p.FirstLineNumber + y;
        p.LineData = linesOf(picture, y, count, bytesInLine, blankBytes);
        if (const int code = LoadLineDataEx(p)) return code;
    }
    return result::Success;
}

int LoadBlockGraphics512(TFiscalPrinter& p, const Picture& picture) {
    constexpr int head = 12;
    const int widest = p.GraphBufferType != 0 ? bytesInLine512 : bytesInLine;
    // Rounded up to whole bytes, so 300 dots take 38; what exceeds the buffer's line is cut off on
    // the right by lineOf.
    p.LineLength = std::min(widest, (picture.Width() + 7) / 8);
    const int most = linesInCommand(p, head, p.LineLength);
    const Kept firstLine(p.FirstLineNumber);
    // LoadGraphics512 reads FirstLineNumber as the place of each block, so it advances together
    // with y.
    for (int y = 0; y < picture.Height(); y += most, p.FirstLineNumber += most) {
        p.LineNumber = std::min(most, picture.Height() - y);
        p.LineData = linesOf(picture, y, p.LineNumber, p.LineLength);
        if (const int code = LoadGraphics512(p)) return code;
    }
    return result::Success;
}

std::string Get_LineData2(TFiscalPrinter& p) { return StrToDec(p.LineData); }
// What was read can be written back, although no ";" follows its last number.
void Set_LineData2(TFiscalPrinter& p, const std::string& value) {
    p.LineData = DecToStr(value + ";");
}
std::string GetLineDataHex(TFiscalPrinter& p) { return StrToHex(p.LineData); }
void SetLineDataHex(TFiscalPrinter& p, const std::string& value) { p.LineData = HexToStr(value); }

}  // namespace talvex::graphics
