/*
 * Tables that say where the answers to 0xE5 and 0xE6 keep their values and which function stores
 * each one in the printer.
 */
#include "commands/AnswerFields.h"

namespace talvex {

namespace {

constexpr AnswerField status[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 1, number<&Printer::CashAcceptorPollingMode>},
    {2, 1, number<&Printer::Poll1>},
    {3, 1, number<&Printer::Poll2>},
};

// The field's 96 bytes give 24 counts of 4 bytes, so Banknotes must not grow beyond 24 entries.
void banknotes(Printer& printer, ByteView bytes) {
    for (std::int32_t& count : printer.Banknotes) {
        count = static_cast<std::int32_t>(numberOf(bytes.first(4)));
        bytes = bytes.subspan(4);
    }
}

constexpr AnswerField registers[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 1, number<&Printer::RegisterNumber>},
    {2, 96, banknotes},
};

constexpr AnswerLayout layouts[] = {
    {.first = 0xE5, .least = 4, .fields = status},
    {.first = 0xE6, .least = 98, .fields = registers},
};

}  // namespace

std::span<const AnswerLayout> acceptorAnswers() { return layouts; }

}  // namespace talvex
