// The layouts of all answers that are decoded, by command code. Each family of commands keeps its
// own table.
#pragma once

#include "commands/Answer.h"

namespace talvex {

// Null for an answer that has no layout: it changes nothing but the result.
const AnswerLayout* findAnswerLayout(std::uint16_t code);

void decodeAnswer(TFiscalPrinter& printer, std::uint16_t code, const Answer& answer);

std::span<const AnswerLayout> statusAnswers();
std::span<const AnswerLayout> operatorAnswers();
std::span<const AnswerLayout> tableAnswers();

}  // namespace talvex
