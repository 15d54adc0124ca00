// The answers about what waits to be printed. Its lines hold marks of the printer between the
// letters; PrintBufferFormat says how the host wants to see them.

#include <fmt/format.h>

#include <algorithm>

#include "commands/AnswerFields.h"

namespace talvex {

namespace {

constexpr AnswerField bufferLineNumber[] = {
    {0, 2, number<&Printer::FPrintBufferLineNumber>},
    {2, 2, number<&Printer::LineNumber>},
};

bool isControl(char character) { return static_cast<unsigned char>(character) < ' '; }

// As people read it on the paper.
std::string FilterStringText(std::string line) {
    constexpr std::string_view fiscalMark = "\x0D\x0E\x0F";
    if (const auto at = line.find(fiscalMark); at != std::string::npos)
        line.replace(at, fiscalMark.size(), "ФП");
    std::string text;
    for (const char character : line) {
        if (!isControl(character)) text += character;
        if (character == '\x08') text += "Графика: ";
        if (character == '\x09') text += "Штрихкод: ";
        if (character == '\x0C') text += '-';
        if (character == '\x10') text += '=';
    }
    return std::string(trimRight(text));
}

std::string FilterStringChar(const std::string& line) {
    std::string text;
    for (const char character : line) {
        if (isControl(character)) {
            text += fmt::format("#{:02x} ", static_cast<int>(character));
        } else {
            text += character;
        }
    }
    return std::string(trimRight(text));
}

// 0xC9: a line of the print buffer
void printBufferLine(Printer& printer, ByteView bytes) {
    std::string line = decode(bytes, AnsiPage);
    if (printer.PrintBufferFormat == 1) line = FilterStringText(std::move(line));
    if (printer.PrintBufferFormat == 2) line = FilterStringChar(line);
    printer.StringForPrinting = std::move(line);
}

// Reports wait in the printer's own code page, behind a few bytes of its own.
std::string TrimReportString(ByteView bytes) {
    constexpr std::size_t head = 6;
    Bytes line(bytes.begin() + std::min(head, bytes.size()), bytes.end());
    for (std::uint8_t& byte : line)
        if (byte == 0xFD || byte == 0xFE) byte = '=';  // of which the printer draws double lines
    return std::string(trimRight(decode(line, CodePage::Dos866)));
}

// 0xDB: a line of the report buffer
void reportBufferLine(Printer& printer, ByteView bytes) {
    if (printer.PrintBufferFormat == 1) {
        printer.StringForPrinting = StrToHex(bytes);
    } else if (printer.PrintBufferFormat == 2) {
        printer.StringForPrinting = TrimReportString(bytes);
    } else {
        printer.StringForPrinting = decode(bytes, AnsiPage);
    }
}

constexpr AnswerField printLine[] = {{0, rest, printBufferLine}};
constexpr AnswerField reportLine[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, rest, reportBufferLine},
};

constexpr AnswerLayout layouts[] = {
    {.first = 0xC8, .least = 4, .fields = bufferLineNumber},
    {.first = 0xC9, .fields = printLine},
    {.first = 0xDB, .fields = reportLine},
};

}  // namespace

std::span<const AnswerLayout> paperAnswers() { return layouts; }

}  // namespace talvex
