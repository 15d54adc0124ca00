/*
 * Turns the printer object's properties into commands for text, paper, presenter and buffers, and
 * returns the result code of sending them. Text goes from PrintString either straight to printLine
 * or through PrintStringWithWrap, which sends it line by line with PrintStringWithFont.
 * StringForPrinting carries the text between these steps, so whoever replaces it for a while must
 * put it back. The answers to the buffer commands overwrite it as well.
 */
#include "commands/paper/Paper.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/fonts/Fonts.h"
#include "foundation/CodePage.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"

namespace talvex::paper {

namespace {

// The register refuses while it is still printing, or while its buffer is full. Tries are counted,
// not their time: on a slow line each of them takes long.
int whileBusy(FunctionRef<int()> print) {
    constexpr int tries = 5;
    constexpr std::chrono::milliseconds pause{50};
    for (int left = tries;;) {
        const int code = print();
        const bool busy = code == refusal::StillPrinting || code == refusal::BufferFull;
        // The count goes down only on a busy answer, and the last one is returned without a
        // further pause: at most five tries with four pauses, 200 ms of waiting between them.
        if (!busy || --left == 0) return code;
        std::this_thread::sleep_for(pause);
    }
}

int printLine(TFiscalPrinter& p, Command command, std::size_t width) try {
    constexpr std::size_t longestCommand = 255;
    if (!p.GetPrinterModel().GetCapVarnok()) return p.Send(command.PrintText(width));
    // Registers of this protocol take the text as long as it is.
    Bytes text = p.StrToDevice(p.StringForPrinting);
    // The limit holds for the whole command in bytes, so the text is measured after its conversion
    // and loses its end if it is too long. With 7 bytes already in the command, 248 remain for
    // text.
    text.resize(std::min(text.size(), longestCommand - command.bytes().size()));
    return p.Send(command.Data(text));
} catch (const std::exception& error) {
    return p.HandleException(error);
}

}  // namespace

int PrintString(TFiscalPrinter& p) {
    return p.WrapStrings ? PrintStringWithWrap(p) : PrintOneString(p);
}
int PrintOneString(TFiscalPrinter& p) {
    return printLine(p, p.Cmd(0x17).Password().TapeType(), 40);
}
int PrintWideString(TFiscalPrinter& p) {
    return printLine(p, p.Cmd(0x12).Password().TapeType(), 20);
}

int PrintStringWithFont(TFiscalPrinter& p) {
    return printLine(p, p.Cmd(0x2F).Password().TapeType().Byte(p.FontType), 40);
}

int PrintStringWithWrap(TFiscalPrinter& p) try {
    p.Log().Debug("PrintStringWithWrap");
    const int width = fonts::GetPrintStringWidth(p);
    p.Log().Debug("Print width: {}", width);
    // FontType keeps the default font after the call, since only StringForPrinting is put back.
    p.FontType = fonts::ReadDefaultFont(p);
    // The loop overwrites StringForPrinting, so the lines are cut from a copy that stays unchanged
    // until the last of them is sent.
    const std::string text = p.StringForPrinting;
    const Kept kept(p.StringForPrinting);
    int code = result::Success;
    for (const std::string_view line : cutIntoLines(text, width)) {
        p.StringForPrinting = line;
        code = whileBusy([&] { return PrintStringWithFont(p); });
        // Lines before the failing one have already been accepted, so a caller that repeats the
        // whole text prints them twice.
        if (code != result::Success) break;
    }
    return code;
} catch (const std::exception& error) {
    return p.HandleException(error);
}

// A false wrap does not forbid wrapping: PrintString then decides by WrapStrings.
int PrintText(TFiscalPrinter& p, const std::string& text, bool wrap) {
    const Kept kept(p.StringForPrinting);
    p.StringForPrinting = text;
    return wrap ? PrintStringWithWrap(p) : PrintString(p);
}

int PrintDocumentTitle(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x18).Password().Text(p.DocumentName, 30).Word(p.DocumentNumber));
}

int PrintHeader(TFiscalPrinter& p) try {
    std::vector<std::string> lines;
    // All three rows are read before the first is printed, so a read that throws leaves no half of
    // a header on the paper.
    for (const int row : {4, 5, 6}) lines.push_back(p.ReadTableStr(table::Texts, row, 1));
    for (const std::string& line : lines)
        if (const int code = PrintText(p, line, false)) return code;
    return result::Success;
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int FinishDocument(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x53).Password().Byte(p.FinishDocumentMode));
}

int PrintAttribute(TFiscalPrinter& p) {
    constexpr std::size_t longest = 200;
    Command command = p.Cmd(0xE4).Password().Byte(p.AttributeNumber);
    // The failure is stored in the command instead of being thrown, as this method has no handler
    // of its own. The length is that of the text before it is encoded.
    if (p.AttributeValue.empty() || lengthOf(p.AttributeValue) > longest)
        command.Fail(InvalidProperty("AttributeValue"));
    return p.Send(command.Data(encode(p.AttributeValue, AnsiPage)));
}

int FeedDocument(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0x29).Password().TapeType().Byte(p.StringQuantity));
}

void Feed(TFiscalPrinter& p, int lines) {
    // Both properties stay changed after the call, and FeedDocument reads them again on each try.
    p.UseReceiptRibbon = true;
    p.StringQuantity = lines;
    whileBusy([&] { return FeedDocument(p); });
}

int CutCheck(TFiscalPrinter& p) {
    constexpr int onReceiptRibbon = 2;
    // The count must fit the one byte of the feed command. It is checked before anything is sent,
    // so a wrong count does not surface after the paper has been cut.
    if (p.FeedAfterCut && (p.FeedLineCount < 0 || p.FeedLineCount > 0xFF))
        return p.InvalidParam("FeedLineCount");
    // The build and the date compared below come with the status, which is asked for only if it is
    // not known yet.
    if (!p.Known().FGetECRStatus)
        if (const int code = p.GetECRStatus()) return code;
    // This firmware has the two kinds of cut the other way round.
    const bool swapped = p.ECRBuild == 4766 && p.ECRSoftDateInt == TECRDate{30, 1, 6};
    // The inequality works as an exclusive or: a CutType of true goes out as 1, but as 0 where the
    // kinds are swapped.
    const int code = p.Send(p.Cmd(0x25).Password().Number(p.CutType != swapped, 1));
    if (code != result::Success || !p.FeedAfterCut) return code;
    // The code returned here is that of the feed; if it is an error, the cut has already been
    // accepted.
    return p.whenPrinted(p.Cmd(0x29).Password().Number(onReceiptRibbon, 1).Byte(p.FeedLineCount));
}

int OpenScreen(TFiscalPrinter& p) { return p.Send(p.Cmd(0xF0).Password().Number(1, 1)); }
int CloseScreen(TFiscalPrinter& p) { return p.Send(p.Cmd(0xF0).Password().Number(0, 1)); }
int PresenterKeep(TFiscalPrinter& p) { return p.Send(p.Cmd(0xF1).Password().Number(1, 1)); }
int PresenterPush(TFiscalPrinter& p) { return p.Send(p.Cmd(0xF1).Password().Number(0, 1)); }
int OutputReceipt(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xF1).Password().Byte(p.ReceiptOutputType));
}

int ReadPrintBufferLine(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xC9).Password().Word(p.LineNumber));
}

// The report line goes into StringForPrinting, in the form that PrintBufferFormat selects.
int ReadReportBufferLine(TFiscalPrinter& p) {
    return p.Send(p.Cmd(0xDB).Password().Byte(p.DocumentNumber).Byte(p.LineNumber));
}

}  // namespace talvex::paper
