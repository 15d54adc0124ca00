#include "commands/AnswerFields.h"
#include "commands/documents/Documents.h"

namespace talvex {

namespace {

// 0xFF0E: a tag of a registration. The whole report comes in blocks instead.
void registrationTag(Printer& printer, const Answer& answer) {
    const bool isWhole = printer.TagNumber == documents::wholeRegistration;
    answeredTags(printer, isWhole ? ByteView() : answer.payload);
}

// 0xFF3C: the operator's receipt for a document
constexpr AnswerField operatorTicket[] = {
    {0, rest, raw<&Printer::DocumentData>},    {0, 3, storageDate<&Printer::FECRDate>},
    {3, 2, storageTime<&Printer::FECRTime>},   {5, 18, raw<&Printer::FiscalSignOFD>},
    {23, 4, number<&Printer::DocumentNumber>},
};

// 0xFF3F
constexpr AnswerField unconfirmedCount[] = {{0, 2, number<&Printer::DocumentCount>}};

constexpr AnswerLayout layouts[] = {
    {.first = 0xFF0E, .special = registrationTag},
    {.first = 0xFF3C, .least = 27, .fields = operatorTicket},
    {.first = 0xFF3F, .least = 2, .fields = unconfirmedCount},
};

}  // namespace

std::span<const AnswerLayout> documentsAnswers() { return layouts; }

}  // namespace talvex
