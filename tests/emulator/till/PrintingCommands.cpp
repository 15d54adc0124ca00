/*
 * Answers the host's commands for plain text, titles, bar codes and paper feeds, none of which
 * moves money. A table joins a command code and its parameter lengths to a handler, which reads
 * its fields in the order they arrive and then works on the shared state, mostly on its tape. The
 * three line commands share one helper that looks at the flags and cuts the text to the paper's
 * width. Opening a text document sets a mark in the state; closing demands and clears it, and
 * receipts are refused while it stands.
 */
#include "emulator/till/Letters.h"
#include "emulator/till/State.h"

namespace emulator {

namespace {

struct Font {
    int width, height;  // dots
};
// Hosts count fonts from 1, so font 2 is the second entry: 24 dots wide, 384 / 24 = 16 letters to
// a line.
constexpr Font fonts[] = {{12, 24}, {24, 45}, {12, 12}, {24, 24}};
constexpr int lineDots = 384;

constexpr unsigned onReceiptPaper = 0x02, carriedOver = 0x40;  // where and how a line is printed

const Font& fontIn(Fields& fields) {
    const std::uint64_t number = fields.number(1);
    // Zero has to be refused too, since number - 1 would wrap round and index outside the array.
    if (number < 1 || number > std::size(fonts)) throw Refusal::Parameters;
    return fonts[number - 1];
}

void print(State& state, std::uint64_t flags, const std::string& text, const Font& font) {
    // A line without the receipt-paper bit is dropped, and the host gets no refusal for it.
    if (!(flags & onReceiptPaper)) return;
    const bool whole = flags & carriedOver;
    state.tape.line(whole ? text
                          : firstLetters(text, static_cast<std::size_t>(lineDots / font.width)));
}

void printLine(State& state, Fields& fields, Bytes&) {
    const std::uint64_t flags = fields.number(1);
    print(state, flags, fields.text(fields.left()), fonts[0]);
}

void printWideLine(State& state, Fields& fields, Bytes&) {
    const std::uint64_t flags = fields.number(1);
    print(state, flags, fields.text(fields.left()), fonts[1]);
}

void printWithFont(State& state, Fields& fields, Bytes&) {
    const std::uint64_t flags = fields.number(1);
    const Font& font = fontIn(fields);
    print(state, flags, fields.text(fields.left()), font);
}

void describeFont(State&, Fields& fields, Bytes& answer) {
    const Font& font = fontIn(fields);
    append(answer, lineDots, 2);
    append(answer, font.width, 1);
    append(answer, font.height, 1);
    append(answer, std::size(fonts), 1);
}

void printEAN13(State& state, Fields& fields, Bytes&) {
    // Leading zeros are lost in a number, so they are put back up to 12 digits: 4601234567 becomes
    // 004601234567. Five bytes can hold 13 digits, and min then keeps the unsigned subtraction
    // from wrapping.
    const std::string digits = std::to_string(fields.number(5));
    state.tape.middle("EAN-13 " + std::string(12 - std::min<std::size_t>(12, digits.size()), '0') +
                      digits);
}

void printTitle(State& state, Fields& fields, Bytes& answer) {
    const std::string name = fields.text(30);
    state.tape.ends(name, "№" + std::to_string(fields.number(2)));
    append(answer, state.counters.operations(Counters::documentNumber), 2);
}

void feed(State& state, Fields& fields, Bytes&) {
    const std::uint64_t flags = fields.number(1);
    const int lines = static_cast<int>(fields.number(1));
    if (flags & onReceiptPaper) state.tape.feed(lines);
}

void cut(State& state, Fields&, Bytes&) { state.tape.cut(); }

void printHeader(State& state, Fields&, Bytes&) { state.beginDocument(""); }

void finish(State& state, Fields&, Bytes&) { state.endDocument(); }

void openTextDocument(State& state, Fields&, Bytes&) {
    state.textDocument = true;
    state.beginDocument("");
}

void closeTextDocument(State& state, Fields&, Bytes&) {
    if (!state.textDocument) throw Refusal::ReceiptClosed;
    state.textDocument = false;
    state.endDocument();
}

void repeat(State& state, Fields&, Bytes&) {
    if (!state.tape.repeat()) throw Refusal::NothingToRepeat;
}

void goOn(State& state, Fields&, Bytes&) { state.tape.goOn(); }

void nothing(State&, Fields&, Bytes&) {}

// Lengths count the bytes that a handler reads: 42 for 0x2F is one of flags, one of font and at
// least 40 of text.
constexpr Command commands[] = {
    {0x12, 21, any, Prints, printWideLine},
    {0x13, 0, 0, Question, nothing},  // beeps
    {0x17, 41, any, Prints, printLine},
    {0x18, 32, 32, Prints, printTitle},
    {0x25, 1, 1, Prints, cut},
    {0x26, 1, 1, Question | NoOperator, describeFont},
    {0x28, 1, 1, Anybody, nothing},  // opens the drawer
    {0x29, 2, 2, Prints, feed},
    {0x2F, 42, any, Prints, printWithFont},
    {0x52, 0, 0, Prints | NoOperator, printHeader},
    {0x53, 1, 1, Prints | NoOperator, finish},
    {0x8C, 0, 0, Prints | NoReceipt, repeat},
    {0xB0, 0, 0, Question, goOn},
    {0xC2, 5, 5, Prints, printEAN13},
    {0xE2, 0, 0, Prints | NoReceipt, openTextDocument},
    {0xE3, 0, 0, Prints, closeTextDocument},
};

}  // namespace

std::span<const Command> printCommands() { return commands; }

}  // namespace emulator
