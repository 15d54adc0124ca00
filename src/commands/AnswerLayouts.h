// The layouts of all answers that are decoded. Each family of commands keeps its own table.
#pragma once

#include "commands/Answer.h"

namespace talvex {

// Null for an answer that has no layout: it changes nothing but the result.
const AnswerLayout* findAnswerLayout(ByteView command);

void decodeAnswer(TFiscalPrinter& printer, const Answer& answer);

std::span<const AnswerLayout> acceptorAnswers();
std::span<const AnswerLayout> documentsAnswers();
std::span<const AnswerLayout> statusAnswers();
std::span<const AnswerLayout> operatorAnswers();
std::span<const AnswerLayout> salesAnswers();
std::span<const AnswerLayout> memoryAnswers();
std::span<const AnswerLayout> paperAnswers();
std::span<const AnswerLayout> paymentAnswers();
std::span<const AnswerLayout> journalAnswers();
std::span<const AnswerLayout> storageAnswers();
std::span<const AnswerLayout> markingAnswers();
std::span<const AnswerLayout> serviceAnswers();
std::span<const AnswerLayout> tableAnswers();

}  // namespace talvex
