/*
 * Loads dots, barcode data and font symbols into the state and puts pictures or bracketed texts on
 * the tape. Lines are first stored by number, and later commands print a range of them, if need be
 * enlarged. One command prints a line it carries itself and stores nothing. The font is only kept,
 * hashed and cleared; no command here prints with it. All handlers share state.graphics, except
 * that the barcode text comes from the blocks in state.loaded.
 */
#include <openssl/evp.h>

#include "emulator/till/Letters.h"
#include "emulator/till/State.h"

namespace emulator {

namespace {

// 40 bytes make 320 dots.
constexpr std::size_t storedLength = 40;
constexpr int barcodeBlocks = 0;  // the type of loaded blocks that hold what a barcode says

// Each dot is repeated scale times along the line. The byte 0x01 gives its black dot first if the
// lowest bit leads and last otherwise; with scale 2 there are two of them and sixteen dots in all.
std::vector<bool> dotsOf(const Bytes& line, bool lowestBitFirst, std::size_t scale = 1) {
    std::vector<bool> dots;
    for (const std::uint8_t byte : line)
        for (int bit = 0; bit < 8; ++bit)
            dots.insert(dots.end(), scale, byte >> (lowestBitFirst ? bit : 7 - bit) & 1);
    return dots;
}

// One dot stays one dot by default. A zero in either direction is refused by print.
struct Scale {
    std::uint64_t vertical = 1, horizontal = 1;
};

void print(State& state, const std::map<int, Bytes>& lines, std::uint64_t first, std::uint64_t last,
           Scale scale = {}) {
    if (first > last || scale.vertical == 0 || scale.horizontal == 0) throw Refusal::Parameters;
    std::vector<std::vector<bool>> picture;
    for (std::uint64_t number = first; number <= last; ++number) {
        // Searched with find, so that printing adds no entry for a line that was never loaded.
        // Such a line becomes an empty row, which still takes its full height.
        const auto line = lines.find(static_cast<int>(number));
        const Bytes bytes = line == lines.end() ? Bytes() : line->second;
        // The height comes from repeating the row, the width from repeating its dots. Stored lines
        // always print with the lowest bit first; the setting in Graphics is not asked.
        picture.insert(picture.end(), scale.vertical, dotsOf(bytes, true, scale.horizontal));
    }
    state.tape.picture(picture);
}

void loadLine(State& state, Fields& fields, Bytes&) {
    const int number = static_cast<int>(fields.number(1));
    state.graphics.lines[number] = fields.take(storedLength);
}

void loadLines(State& state, Fields& fields, Bytes&) {
    int number = static_cast<int>(fields.number(2));
    // Checked before the first line is stored, so a broken length changes nothing. 80 bytes fill
    // two lines, 81 are refused.
    if (fields.left() % storedLength != 0) throw Refusal::Parameters;
    while (fields.left()) state.graphics.lines[number++] = fields.take(storedLength);
}

void draw(State& state, Fields& fields, Bytes&) {
    // Read in a statement of its own, because C++ leaves the order of evaluating arguments open
    // and the two numbers could change places. The commands below do the same.
    const std::uint64_t first = fields.number(1);
    print(state, state.graphics.lines, first, fields.number(1));
}

void drawLines(State& state, Fields& fields, Bytes&) {
    const std::uint64_t first = fields.number(2);
    print(state, state.graphics.lines, first, fields.number(2));
}

void drawScaled(State& state, Fields& fields, Bytes&) {
    const std::uint64_t first = fields.number(1), last = fields.number(1);
    const std::uint64_t vertical = fields.number(1);
    print(state, state.graphics.lines, first, last, {vertical, fields.number(1)});
}

std::map<int, Bytes>& largeBuffer(State& state, std::uint64_t number) {
    // There are two buffers, 0 and 1, and the number is used as an index into their array.
    if (number > 1) throw Refusal::Parameters;
    return state.graphics.largeBuffers[number];
}

void loadLarge(State& state, Fields& fields, Bytes&) {
    const std::size_t length = fields.number(1);
    int number = static_cast<int>(fields.number(2));
    const std::size_t count = fields.number(2);
    auto& lines = largeBuffer(state, fields.number(1));
    // At most 64 bytes make 512 dots. The data must fill the announced lines exactly, 10 lines of
    // 48 bytes being 480, and nothing is stored otherwise.
    if (length < 1 || length > 64 || fields.left() != count * length) throw Refusal::Parameters;
    while (fields.left()) lines[number++] = fields.take(length);
}

// The buffer for pictures; the other one holds what stands on every receipt.
void printLarge(State& state, Fields& fields, Bytes&) {
    const std::uint64_t first = fields.number(2), last = fields.number(2);
    const std::uint64_t vertical = fields.number(1);
    print(state, largeBuffer(state, 1), first, last, {vertical, fields.number(1)});
}

// The number says how often.
void printLine(State& state, Fields& fields, Bytes&) {
    const std::size_t times = fields.number(2);
    const auto dots = dotsOf(fields.take(fields.left()), state.graphics.lowestBitFirst);
    // The braces build a picture of as many equal rows as the number says, not a list of two rows.
    state.tape.picture({times, dots});
}

// What the till draws itself stands on the tape as what it says.
void printText(State& state, Fields& fields, Bytes&) {
    fields.take(5);  // its looks
    state.tape.line("[" + fields.text(fields.left()) + "]");
}

void printLoaded(State& state, Fields& fields, Bytes&) {
    fields.take(1);
    const std::size_t length = fields.number(2);
    // The blocks may hold more than the barcode needs, but never less. If nothing was loaded, the
    // entry is empty and every length is refused.
    if (length == 0 || length > state.loaded[barcodeBlocks].size()) throw Refusal::Parameters;
    // A copy is cut to the length, so the loaded data stays whole and can be printed again.
    Bytes data = state.loaded[barcodeBlocks];
    data.resize(length);
    state.tape.line("[" + textOf(data, Letters::Till) + "]");
}

void loadSymbol(State& state, Fields& fields, Bytes&) {
    const int code = static_cast<int>(fields.number(1));
    state.graphics.font[code] = fields.take(fields.left());
}

// The map is sorted by code, so the hash does not depend on the order in which symbols were
// loaded. The code goes in before each symbol, so the same picture under another code changes the
// result.
void hashFont(State& state, Fields&, Bytes& answer) {
    Bytes all;
    for (const auto& [code, symbol] : state.graphics.font) {
        append(all, code, 1);
        append(all, symbol);
    }
    // SHA-256 gives 32 bytes, and the buffer must have room for them before the call.
    Bytes hash(32);
    EVP_Digest(all.data(), all.size(), hash.data(), nullptr, EVP_sha256(), nullptr);
    append(answer, hash);
}

void resetFont(State& state, Fields&, Bytes&) { state.graphics.font.clear(); }

constexpr Command commands[] = {
    {0x4D, 7, 7, Prints, printLarge},
    {0x4E, 6, any, Anybody, loadLarge},
    {0x4F, 4, 4, Prints, drawScaled},
    {0xC0, 41, 41, Anybody, loadLine},
    {0xC1, 2, 2, Prints, draw},
    {0xC3, 4, 5, Prints, drawLines},
    {0xC4, 42, any, Anybody, loadLines},
    {0xC5, 3, any, Prints, printLine},
    {0xCB, 6, any, Prints, printText},
    {0xDE, 10, 10, Prints, printLoaded},
    {0xFE03, 5, any, NoPassword, loadSymbol},
    {0xFE09, 4, 4, NoPassword, hashFont},
    {0xFE0A, 4, 4, NoPassword, resetFont},
};

}  // namespace

std::span<const Command> graphicsCommands() { return commands; }

}  // namespace emulator
