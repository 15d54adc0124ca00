#include "commands/barcodes/Barcodes.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/barcodes/BarcodeRender.h"
#include "commands/barcodes/Symbol.h"
#include "commands/fonts/Fonts.h"
#include "commands/graphics/Graphics.h"
#include "commands/marking/CodeText.h"
#include "commands/paper/Paper.h"
#include "foundation/BinUtils.h"
#include "foundation/CodePage.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex::barcodes {

namespace {

void log(std::string_view text) { Logger().Write(LogLevel::Debug, text); }

// What the register draws itself.
Bytes dataOf(const std::string& barcode) {
    Bytes data = marking::encodeExactly(barcode, AnsiPage, "Barcode");
    if (data.empty()) throw InvalidProperty("Barcode");
    return data;
}

// Registers tell it to their administrator.
void readFont(TFiscalPrinter& p) {
    const Kept password(p.FPassw);
    p.FPassw = p.SysAdminPassword;
    p.Check(fonts::GetFontMetrics(p));
}

TBarcodeRender render(const TFiscalPrinter& p, int printWidth) {
    return {p.BarCode, p.BarcodeType, p.BarWidth, p.BarcodeAlignment, printWidth};
}

constexpr int textBelow = 1, textAbove = 2;  // bits of PrintBarcodeText
bool hasText(const TFiscalPrinter& p, int where) {
    return p.PrintBarcodeText >= 0 && p.PrintBarcodeText <= (textBelow | textAbove) &&
           (p.PrintBarcodeText & where) != 0;
}

// Where a barcode stands: the paper and the printed line are so many dots wide.
struct Place {
    int paper, line, character, barcode;
};

// Prints what the barcode says as text, aligned to it. Hosts find the text and the choice of
// ribbons changed afterwards.
int PrintBCText(TFiscalPrinter& p, const Place& place) {
    const auto [paper, line, width, barcode] = place;
    const int character = width != 0 ? width : 12;
    const int length = static_cast<int>(lengthOf(p.BarCode));
    const int inBarcode = (barcode / character - length) / 2;
    int blanks = 0;
    if (p.BarcodeAlignment == 0) blanks = (paper / character - length) / 2;
    if (p.BarcodeAlignment == 1) blanks = (paper - line) / (2 * character) + inBarcode;
    if (p.BarcodeAlignment == 2)
        blanks = ((paper - line) / 2 + line - barcode) / character + inBarcode;
    p.StringForPrinting = std::string(std::max(blanks, 0), ' ') + p.BarCode;
    p.UseJournalRibbon = p.UseSlipDocument = false;
    p.UseReceiptRibbon = true;
    return talvex::paper::PrintString(p);
}

// Whatever follows on the paper would be refused while the text is being printed.
void printTextAbove(TFiscalPrinter& p, const Place& place) {
    if (!hasText(p, textAbove)) return;
    p.Check(PrintBCText(p, place));
    p.Check(p.letPrinterFinish());
}

// Draws the barcode into the register's memory, from the line FirstLineNumber on. Gives its width.
int LoadBarcodeGraph(TFiscalPrinter& p) {
    log("LoadBarcodeGraph");
    const TPrinterModel& model = p.GetPrinterModel();
    const bool isLarge = model.GetCapGraphics512();
    const int paper = p.FPrintWidth;
    if (isLarge) p.FPrintWidth = static_cast<std::uint16_t>(8 * model.GetMaxLineWidth512());
    log(fmt::format("GraphicWidth = {}", p.FPrintWidth));

    // A line of the memory may end before the paper does, and the other way round.
    const int stored = isLarge ? graphics::StoredWidth512 : graphics::StoredWidth;
    const auto [picture, width] =
        render(p, p.FPrintWidth).Draw2DBarcode(p.LineNumber, std::min(stored, paper));
    const Kept properties(p.LineNumber, p.CenterImage);
    p.CenterImage = false;
    p.Check(isLarge ? graphics::LoadBlockGraphics512(p, picture)
                    : graphics::LoadBlockGraphics(p, picture));
    p.LastLineNumber = p.FirstLineNumber + picture.Height() - 1;
    return width;
}

// The register's code of where a barcode stands.
int Get2DBarcodeAlignment(const TFiscalPrinter& p) {
    if (p.BarcodeAlignment == 1) return 0;
    return p.BarcodeAlignment == 2 ? 2 : 1;
}

// The command that draws what was loaded. Data is described by whoever calls, between the two.
Command begin2DBarcode(TFiscalPrinter& p) {
    constexpr int delayed = 0x40;
    return p.Cmd(0xDE).Password().Number(p.BarcodeType | (p.DelayedPrint ? delayed : 0), 1);
}
Command& end2DBarcode(TFiscalPrinter& p, Command& command) {
    return command.Byte(p.BarcodeParameter1)
        .Byte(p.BarcodeParameter2)
        .Byte(p.BarcodeParameter3)
        .Byte(p.BarcodeParameter4)
        .Byte(p.BarcodeParameter5)
        .Number(Get2DBarcodeAlignment(p), 1);
}

}  // namespace

int PrintBarCode(TFiscalPrinter& p) {
    constexpr std::size_t digits = 12;
    const auto number = textToInteger(left(p.BarCode, digits));
    if (!number || *number < 0) return p.InvalidParam("Barcode");
    return p.Send(p.Cmd(0xC2).Password().Number(*number, 5));
}

int PrintBarcodeUsingPrinter(TFiscalPrinter& p) try {
    constexpr std::size_t most = 48;
    Command command = p.Cmd(0xCB)
                          .Password()
                          .Byte(p.LineNumber)
                          .Byte(p.BarWidth)
                          .Byte(p.HRIPosition)
                          .Byte(p.FontType)
                          .Byte(p.BarcodeType);
    if (command.failure()) return p.Send(command);
    return p.Send(command.Data(dataOf(std::string(left(p.BarCode, most)))));
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int PrintBarcodeLine(TFiscalPrinter& p) try {
    constexpr auto printing = std::chrono::milliseconds(700);
    if (p.BarCode.empty()) return p.InvalidParam("Barcode");
    p.FontType = 1;
    readFont(p);
    const int line = 8 * std::clamp(p.GetPrinterModel().GetMaxLineWidth(), 0, 0xFF);
    const auto [dots, width] = render(p, line).CreateBarcode();
    const Place place = {p.FPrintWidth, p.FPrintWidth, p.FCharWidth, width};
    printTextAbove(p, place);
    p.LineData = dots;
    p.Check(graphics::PrintLine(p));
    std::this_thread::sleep_for(printing);
    return hasText(p, textBelow) ? PrintBCText(p, place) : result::Success;
} catch (const std::exception& error) {
    return p.HandleException(error);
}

// Afterwards FirstLineNumber is the line that was printed first, which is not the one that was
// loaded first on models that begin elsewhere: hosts set it before each barcode.
int PrintBarcodeGraph(TFiscalPrinter& p) try {
    log("PrintBarcodeGraph");
    // It would print what the memory still holds.
    if (p.BarCode.empty()) return p.InvalidParam("Barcode");
    p.FontType = std::max(p.FontType, 1);
    readFont(p);
    Place place = {p.FPrintWidth, graphics::StoredWidth, p.FCharWidth, 0};
    p.GraphBufferType = 1;
    place.barcode = LoadBarcodeGraph(p);
    printTextAbove(p, place);
    const TPrinterModel& model = p.GetPrinterModel();
    p.FirstLineNumber += model.GetFirstDrawLine() - 1;
    p.LastLineNumber += model.GetFirstDrawLine() - 1;
    p.VertScale = p.HorizScale = 1;
    p.Check(model.GetCapGraphics512() ? graphics::PrintGraphics512(p) : graphics::DrawEx(p));
    if (!hasText(p, textBelow)) return result::Success;
    p.Check(p.letPrinterFinish());
    return PrintBCText(p, place);
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int LoadBlockData(TFiscalPrinter& p) {
    constexpr int plainText = 250;  // a type whose data the host gives as it is
    constexpr std::size_t most = 64;
    const Bytes data =
        p.BlockType == plainText ? encode(p.BlockDataHex, AnsiPage) : HexToStr(p.BlockDataHex);
    Command command = p.Cmd(0xDD).Password().Byte(p.BlockType).Byte(p.BlockNumber).Data(data);
    if (data.size() > most) command.Fail(InvalidProperty("BlockDataHex"));
    return p.Send(command);
}

int Print2DBarcode(TFiscalPrinter& p) {
    Command command = begin2DBarcode(p).Word(p.BarcodeDataLength).Byte(p.BarcodeStartBlockNumber);
    return p.Send(end2DBarcode(p, command));
}

int LoadAndPrint2DBarcode(TFiscalPrinter& p) try {
    log("LoadAndPrint2DBarcode");
    const TPrinterModel& model = p.GetPrinterModel();
    if (!model.GetCap2DBarcode() && !model.GetCapFN()) {
        log("2d barcode is not supported");
        p.BarcodeType = bcQRCode;
        p.FirstLineNumber = p.BarcodeFirstLine != 0 ? p.BarcodeFirstLine : 1;
        return PrintBarcodeGraph(p);
    }
    constexpr int barcodeBlocks = 0, firstBlock = 0;
    const Bytes data = dataOf(p.BarCode);
    Command command =
        begin2DBarcode(p).Number(static_cast<std::int64_t>(data.size()), 2).Number(firstBlock, 1);
    if (end2DBarcode(p, command).failure()) return p.Send(command);
    if (const int code = p.LoadBarcodeData(barcodeBlocks, data)) return code;
    return p.whenPrinted(command);
} catch (const std::exception& error) {
    return p.HandleException(error);
}

std::string GetBarcodeTypes(TFiscalPrinter&) { return talvex::GetBarcodeTypes(); }

std::string GetBarcodeAlignments(TFiscalPrinter&) {
    return GetRes("По центру") + "\r\n" + GetRes("Влево") + "\r\n" + GetRes("Вправо");
}

std::string GetBarcodeHex(TFiscalPrinter& p) { return StrToHex(encode(p.BarCode, AnsiPage)); }
void SetBarcodeHex(TFiscalPrinter& p, const std::string& value) {
    p.BarCode = decode(HexToStr(value), AnsiPage);
}

}  // namespace talvex::barcodes
