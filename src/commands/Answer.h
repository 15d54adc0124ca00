// How the register's answers reach the driver's state. An answer's layout is data: at which offset
// which field stands, and what it fills. A short answer fails as a whole and changes nothing.
//
// A layout belongs to a command code. Where a series FF, FE or F7 has a command for each second
// byte, that byte is the low one of the code: 0xFEF2.
#pragma once

#include <cstdint>
#include <span>

#include "platform/Bytes.h"

namespace talvex {

class TFiscalPrinter;

// One good answer: what was asked, and what came behind the error byte.
struct Answer {
    ByteView command;
    ByteView payload;
};

struct AnswerField {
    std::uint8_t offset;  // a field that begins or ends behind the payload keeps its value
    std::uint8_t width;
    void (*store)(TFiscalPrinter& printer, ByteView bytes);
};

struct AnswerLayout {
    std::uint16_t first;     // of the command codes that are answered so
    std::uint16_t last = 0;  // 0: only that one
    // Where in the payload it begins. Its lengths and offsets count from there, so the same fields
    // can stand at another place in another answer.
    std::uint8_t start = 0;
    std::uint8_t least = 0;  // bytes of payload
    // Where the model or the answer itself decides; asked when `least` is there.
    std::size_t (*lengthOf)(const TFiscalPrinter& printer, ByteView payload) = nullptr;
    // What else the answer holds, where model, request or answer decide. Offsets count as here.
    const AnswerLayout* (*more)(const TFiscalPrinter& printer, const Answer& answer) = nullptr;
    std::span<const AnswerField> fields = {};
    void (*special)(TFiscalPrinter& printer, const Answer& answer) = nullptr;  // after the fields
    bool carriesSums = false;  // the register's money units must be known before it is asked
};

// Raises -7 when the payload is shorter.
void CheckMinLength(ByteView payload, std::size_t least);

// Unsigned, lowest byte first.
std::uint64_t numberOf(ByteView bytes);

}  // namespace talvex
