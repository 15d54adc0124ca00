// Text on the register's paper, and what is done with paper and documents outside a receipt.

#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "foundation/CodePage.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

// The register refuses while it is still printing, or while its buffer is full. Tries are counted,
// not their time: on a slow line each of them takes long.
int whileBusy(FunctionRef<int()> print) {
    // Only busy answers are repeated; success or another error returns at once. The fifth busy
    // answer goes back to the caller without a pause after it.
    constexpr int tries = 5;
    constexpr std::chrono::milliseconds pause{50};
    for (int left = tries;;) {
        const int code = print();
        const bool busy = code == refusal::StillPrinting || code == refusal::BufferFull;
        if (!busy || --left == 0) return code;
        std::this_thread::sleep_for(pause);
    }
}

}  // namespace

int TFiscalPrinter::printLine(Command command, std::size_t width) try {
    constexpr std::size_t longestCommand = 255;
    if (!GetPrinterModel().GetCapVarnok()) return Send(command.PrintText(width));
    // Registers of this protocol take the text as long as it is.
    Bytes text = StrToDevice(StringForPrinting);
    // The room is what the command's bytes so far leave of 255, and a longer text is cut without
    // an error. The subtraction is unsigned, so the part before the text must stay shorter than
    // 255 bytes.
    text.resize(std::min(text.size(), longestCommand - command.bytes().size()));
    return Send(command.Data(text));
} catch (const std::exception& error) {
    return HandleException(error);
}

// With WrapStrings the text goes out in the default font and in as many lines as it needs; without
// it, as a single line.
int TFiscalPrinter::PrintString() { return WrapStrings ? PrintStringWithWrap() : DoPrintString(); }
int TFiscalPrinter::DoPrintString() { return printLine(Cmd(0x17).Password().TapeType(), 40); }
int TFiscalPrinter::PrintWideString() { return printLine(Cmd(0x12).Password().TapeType(), 20); }

int TFiscalPrinter::PrintStringWithFont() {
    return printLine(Cmd(0x2F).Password().TapeType().Byte(FontType), 40);
}

// Sends the text as separate font commands, one for each line of the measured width. It stops at
// the first line that fails and returns that line's code.
int TFiscalPrinter::PrintStringWithWrap() try {
    logger_.Debug("PrintStringWithWrap");
    const int width = GetPrintStringWidth();
    logger_.Debug("Print width: {}", width);
    // Needed although GetPrintStringWidth sets the font too: with a remembered width it returns
    // before doing so, and the lines would be printed in whatever font the host chose last.
    FontType = ReadDefaultFont();
    // The lines are cut from this copy, because the loop replaces StringForPrinting with each line
    // in turn.
    const std::string text = StringForPrinting;
    // Puts the whole text back on every way out, an exception included.
    const Kept kept(StringForPrinting);
    int code = result::Success;
    for (const std::string_view line : cutIntoLines(text, width)) {
        StringForPrinting = line;
        // Only the current line is tried again, so a full buffer in the middle of a long text does
        // not repeat the lines before it.
        code = whileBusy([this] { return PrintStringWithFont(); });
        if (code != result::Success) break;
    }
    return code;
} catch (const std::exception& error) {
    return HandleException(error);
}

// The host's StringForPrinting is replaced only for the call. With wrap false the text is still
// wrapped if WrapStrings is set.
int TFiscalPrinter::PrintText(const std::string& text, bool wrap) {
    const Kept kept(StringForPrinting);
    StringForPrinting = text;
    return wrap ? PrintStringWithWrap() : PrintString();
}

// Cuts the text in place, so a caller that needs the full name must keep it. A length of 5 makes
// "Chocolate" into "Choco"; zero or less leaves the text whole, and a second call changes nothing
// more.
void TFiscalPrinter::UpdateStringForPrinting() {
    if (ItemNameLength > 0)
        StringForPrinting = std::string(left(StringForPrinting, ItemNameLength));
}

int TFiscalPrinter::PrintDocumentTitle() {
    return Send(Cmd(0x18).Password().Text(DocumentName, 30).Word(DocumentNumber));
}

int TFiscalPrinter::PrintHeader() try {
    std::vector<std::string> lines;
    // Reading comes first for all rows, so printing starts only when the whole header is at hand.
    // Once it has started, the first error ends it with the earlier lines already sent.
    for (const int row : {4, 5, 6}) lines.push_back(ReadTableStr(table::Texts, row, 1));
    for (const std::string& line : lines)
        if (const int code = PrintText(line, false)) return code;
    return result::Success;
} catch (const std::exception& error) {
    return HandleException(error);
}

int TFiscalPrinter::PrintCliche() { return Send(Cmd(0x52).Password()); }
int TFiscalPrinter::PrintTrailer() { return Send(Cmd(0x54).Password()); }

int TFiscalPrinter::FinishDocument() { return Send(Cmd(0x53).Password().Byte(FinishDocumentMode)); }

int TFiscalPrinter::OpenNonfiscalDocument() { return Send(Cmd(0xE2).Password()); }
int TFiscalPrinter::CloseNonfiscalDocument() { return Send(Cmd(0xE3).Password()); }

int TFiscalPrinter::PrintAttribute() {
    constexpr std::size_t longest = 200;
    Command command = Cmd(0xE4).Password().Byte(AttributeNumber);
    // An empty or overlong value marks the command as failed, and Send receives it in that state.
    if (AttributeValue.empty() || lengthOf(AttributeValue) > longest)
        command.Fail(InvalidProperty("AttributeValue"));
    return Send(command.Data(encode(AttributeValue, AnsiPage)));
}

int TFiscalPrinter::FeedDocument() {
    return Send(Cmd(0x29).Password().TapeType().Byte(StringQuantity));
}

void TFiscalPrinter::Feed(int lines) {
    // The feed command takes its ribbon and its count from these properties, which keep the new
    // values afterwards.
    UseReceiptRibbon = true;
    StringQuantity = lines;
    whileBusy([this] { return FeedDocument(); });
}

int TFiscalPrinter::CutCheck() {
    constexpr int onReceiptRibbon = 2;
    // FeedLineCount matters only with FeedAfterCut. It is refused here, while the paper is still
    // uncut, if one byte cannot hold it.
    if (FeedAfterCut && (FeedLineCount < 0 || FeedLineCount > 0xFF))
        return InvalidParam("FeedLineCount");
    // Without the status the comparison below would judge the firmware by values that have not
    // been read.
    if (!known_.FGetECRStatus)
        if (const int code = GetECRStatus()) return code;
    // This firmware has the two kinds of cut the other way round.
    const bool swapped = ECRBuild == 4766 && ECRSoftDateInt == TECRDate{30, 1, 6};
    // Where the kinds are swapped the value is inverted: a CutType of false is sent as 1 instead
    // of 0.
    const int code = Send(Cmd(0x25).Password().Number(CutType != swapped, 1));
    if (code != result::Success || !FeedAfterCut) return code;
    // Reached only after a successful cut, so an error from here concerns the feed alone;
    // repeating the whole call would cut again.
    return whenPrinted(Cmd(0x29).Password().Number(onReceiptRibbon, 1).Byte(FeedLineCount));
}

int TFiscalPrinter::OpenScreen() { return Send(Cmd(0xF0).Password().Number(1, 1)); }
int TFiscalPrinter::CloseScreen() { return Send(Cmd(0xF0).Password().Number(0, 1)); }
int TFiscalPrinter::PresenterKeep() { return Send(Cmd(0xF1).Password().Number(1, 1)); }
int TFiscalPrinter::PresenterPush() { return Send(Cmd(0xF1).Password().Number(0, 1)); }
int TFiscalPrinter::OutputReceipt() { return Send(Cmd(0xF1).Password().Byte(ReceiptOutputType)); }

int TFiscalPrinter::PrintZReportInBuffer() { return Send(Cmd(0xC6).Password()); }
int TFiscalPrinter::PrintZReportFromBuffer() { return Send(Cmd(0xC7).Password()); }
// The answer also overwrites LineNumber, which ReadPrintBufferLine sends, so a host that walks
// through the lines must set it after this call.
int TFiscalPrinter::ReadPrintBufferLineNumber() { return Send(Cmd(0xC8).Password()); }
// The line arrives in StringForPrinting and replaces the text there; PrintBufferFormat decides how
// the printer's marks in it are shown.
int TFiscalPrinter::ReadPrintBufferLine() { return Send(Cmd(0xC9).Password().Word(LineNumber)); }
int TFiscalPrinter::ClearPrintBuffer() { return Send(Cmd(0xCA).Password()); }

int TFiscalPrinter::ReadReportBufferLine() {
    // PrintBufferFormat means something else here than for the print buffer: 1 gives the bytes in
    // hexadecimal, 2 the readable text. The answer sets OperatorNumber too.
    return Send(Cmd(0xDB).Password().Byte(DocumentNumber).Byte(LineNumber));
}

int TFiscalPrinter::ClearReportBuffer() { return Send(Cmd(0xDC).Password()); }

}  // namespace talvex
