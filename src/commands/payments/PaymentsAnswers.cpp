/*
 * Describes where the answers to the payment commands keep their values and which printer
 * properties receive them. Each layout ties a command code to its fields, given by offset and
 * size, and paymentAnswers hands out the whole table.
 */
#include "commands/AnswerFields.h"

namespace talvex {

namespace {

// What the register passes on from the service, filled with blanks.
template <auto member>
void serviceText(TFiscalPrinter& printer, ByteView bytes) {
    assign<member>(printer, std::string(trimRight(decode(bytes, AnsiPage))));
}

constexpr AnswerField lastStatus[] = {
    {0, 1, number<&Printer::OPSystem>},
    {1, 1, number<&Printer::OPTransactionType>},
    {2, 5, money<&Printer::Summ1>},
    {7, 1, number<&Printer::OPTransactionStatus>},
    {8, rest, atMost<255, serviceText<&Printer::OPIdPayment>>},
};

constexpr AnswerField lastRequisite[] = {{0, rest, serviceText<&Printer::OPRequisiteValue>}};

constexpr AnswerField monoToken[] = {{0, 10, serviceText<&Printer::Token>}};

// The least size of 8 covers the fixed fields of the status, 1 + 1 + 5 + 1 bytes, so the
// identifier behind them may be empty.
constexpr AnswerLayout layouts[] = {
    {.first = 0xFF51, .least = 8, .fields = lastStatus, .carriesSums = true},
    {.first = 0xFF52, .fields = lastRequisite},
    {.first = 0xFF53, .least = 10, .fields = monoToken},
};

}  // namespace

std::span<const AnswerLayout> paymentAnswers() { return layouts; }

}  // namespace talvex
