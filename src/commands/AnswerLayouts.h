// The layouts of all answers that are decoded. Each family of commands keeps its own table.
#pragma once

#include "commands/Answer.h"

namespace talvex {

std::uint16_t layoutCode(ByteView command);  // by which its answer is known

// Null for an answer that has no layout: it changes nothing but the result.
const AnswerLayout* findAnswerLayout(ByteView command);

void decodeAnswer(TFiscalPrinter& printer, const Answer& answer);

// The tables of all families. No command code may stand in two of them.
#define TALVEX_ANSWER_TABLES                                                         \
    acceptorAnswers, documentsAnswers, statusAnswers, operatorAnswers, salesAnswers, \
        memoryAnswers, paperAnswers, paymentAnswers, journalAnswers, storageAnswers, \
        markingAnswers, serviceAnswers, tableAnswers
using AnswerTable = std::span<const AnswerLayout>();
AnswerTable TALVEX_ANSWER_TABLES;

}  // namespace talvex
