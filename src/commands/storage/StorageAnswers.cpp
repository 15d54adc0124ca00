// The answers of the fiscal storage about itself and the documents that it keeps.

#include "commands/AnswerFields.h"

namespace talvex {

namespace {

// 0xFF01: state
constexpr AnswerField state[] = {
    {0, 1, number<&Printer::FNLifeState>},     {1, 1, number<&Printer::FNCurrentDocument>},
    {2, 1, number<&Printer::FNDocumentData>},  {3, 1, number<&Printer::FNSessionState>},
    {4, 1, number<&Printer::FNWarningFlags>},  {5, 3, storageDate<&Printer::FECRDate>},
    {8, 2, storageTime<&Printer::FECRTime>},   {10, 16, deviceText<&Printer::SerialNumber>},
    {26, 4, number<&Printer::DocumentNumber>},
};

// 0xFF02
constexpr AnswerField storageNumber[] = {{0, 16, deviceText<&Printer::SerialNumber>}};

// 0xFF03: until when it works, and how often the register may be registered again and was
constexpr AnswerField expirationTime[] = {
    {0, 3, storageDate<&Printer::FECRDate>},
    {3, 1, number<&Printer::FreeRegistration>},
    {4, 1, number<&Printer::RegistrationNumber>},
};

// 0xFF04: version
constexpr AnswerField storageVersion[] = {
    {0, 16, trimmedText<&Printer::FNSoftVersion>},
    {16, 1, number<&Printer::FNSoftType>},
};

// 0xFF06, 0xFF34, 0xFF3E: a document of the storage's life
constexpr AnswerField signedReport[] = {
    {0, 4, number<&Printer::DocumentNumber>},
    {4, 4, number<&Printer::FiscalSign>},
};

// 0xFF38: what the operator has not confirmed, and since when
constexpr AnswerField settlementsReport[] = {
    {0, 4, number<&Printer::DocumentNumber>},
    {4, 4, number<&Printer::FiscalSign>},
    {8, 4, number<&Printer::DocumentCount>},
    {12, 3, storageDate<&Printer::FECRDate>},
};

// 0xFF39: how the exchange with the operator goes, and its next document
constexpr AnswerField exchangeStatus[] = {
    {0, 1, number<&Printer::InfoExchangeStatus>}, {1, 1, number<&Printer::MessageState>},
    {2, 2, number<&Printer::MessageCount>},       {4, 4, number<&Printer::DocumentNumber>},
    {8, 3, storageDate<&Printer::FECRDate>},      {11, 2, storageTime<&Printer::FECRTime>},
};

// 0xFF3A: a document that 0xFF3B then gives out in blocks
constexpr AnswerField documentInBlocks[] = {
    {0, 2, number<&Printer::DocumentType>},
    {2, 2, number<&Printer::DataLength>},
};
// A block has no fixed length, so its one field runs from the first byte to the end and
// answeredTags gets all of it.
constexpr AnswerField documentBlock[] = {{0, rest, answeredTags}};

// 0xFF40: the current shift
constexpr AnswerField sessionState[] = {
    {0, 1, number<&Printer::FNSessionState>},
    {1, 2, number<&Printer::SessionNumber>},
    {3, 2, number<&Printer::ReceiptNumber>},
};

// 0xFF0B, 0xFF43: an opened or closed shift
constexpr AnswerField sessionReport[] = {
    {0, 2, number<&Printer::SessionNumber>},
    {2, 4, number<&Printer::DocumentNumber>},
    {6, 4, number<&Printer::FiscalSign>},
};

// What documents of formats before 1.1 do not tell.
constexpr AnswerField absentBefore11[] = {
    {0, rest, empty<&Printer::WorkModeEx>},
    {0, rest, empty<&Printer::INNOFD>},
};

// Reads nothing from the answer; it only empties the two properties, so that what an answer of a
// newer format left there is not taken for part of this one. It serves as a continuation of other
// layouts and is also called directly by registrationDocumentRest.
const AnswerLayout* before11(const Printer&, const Answer&) {
    static constexpr AnswerLayout layout = {.fields = absentBefore11};
    return &layout;
}

// With which data the storage was registered: behind the moment in 0xFF09 and 0xFF4C, behind the
// head in documents. From format 1.1 on there is more of it, which only the length shows.
constexpr AnswerField registration[] = {
    {0, 12, deviceText<&Printer::INN>},
    {12, 20, deviceText<&Printer::KKTRegistrationNumber>},
    {32, 1, number<&Printer::TaxType>},
    {33, 1, number<&Printer::WorkMode>},
};

// The offsets go on from registration, which ends at byte 34; these fields take bytes 34 to 50, so
// whatever follows starts at 51. The reason comes here as four bytes, and the one-byte property is
// emptied so that the two never contradict each other.
constexpr AnswerField registration11[] = {
    {34, 1, number<&Printer::WorkModeEx>},
    {35, 12, trimmedText<&Printer::INNOFD>},
    {47, 4, number<&Printer::RegistrationReasonCodeEx>},
    {0, rest, empty<&Printer::RegistrationReasonCode>},
};

// Five bytes in all, which is why registrationBehindMoment starts at 5.
constexpr AnswerField moment[] = {
    {0, 3, storageDate<&Printer::FECRDate>},
    {3, 2, storageTime<&Printer::FECRTime>},
};

// Counted from behind the moment. There is no reason code, so the number follows the 34 bytes of
// registration at once and the whole is 42 bytes long.
constexpr AnswerField firstRegistration[] = {
    {34, 4, number<&Printer::DocumentNumber>},
    {38, 4, number<&Printer::FiscalSign>},
    {0, rest, empty<&Printer::RegistrationReasonCodeEx>},
};

// One byte longer than firstRegistration: the reason code at 34 pushes the number and the sign one
// byte on.
constexpr AnswerField laterRegistration[] = {
    {34, 1, number<&Printer::RegistrationReasonCode>},
    {35, 4, number<&Printer::DocumentNumber>},
    {39, 4, number<&Printer::FiscalSign>},
    {0, rest, empty<&Printer::RegistrationReasonCodeEx>},
};

// 34 bytes of registration, 1 of reason, 4 of number and 4 of sign. registrationRest tells the
// forms apart by this length alone, so it must change together with laterRegistration.
constexpr std::size_t laterLength = 43;

// The number and the sign stand last in the newest form, behind the 51 bytes that registration and
// registration11 describe. With start at 51, the offsets of signedReport count from there, and the
// form is 59 bytes long.
const AnswerLayout* signedBehind11(const Printer&, const Answer&) {
    static constexpr AnswerLayout layout = {.start = 51, .least = 8, .fields = signedReport};
    return &layout;
}

// The payload is counted here without the five bytes of the moment. An answer of 47 bytes leaves
// 42 and is a first registration, one of 48 leaves 43 and is a later one, and one of 64 leaves 59
// and has the fields of format 1.1.
const AnswerLayout* registrationRest(const Printer&, const Answer& answer) {
    static constexpr AnswerLayout first = {.more = before11, .fields = firstRegistration};
    static constexpr AnswerLayout later = {.more = before11, .fields = laterRegistration};
    static constexpr AnswerLayout full = {.more = signedBehind11, .fields = registration11};
    // The longest form has to be told first: what is left is either exactly 43 bytes or shorter.
    if (answer.payload.size() > laterLength) return &full;
    return answer.payload.size() == laterLength ? &later : &first;
}

// Moves the start past the moment, so that the same registration table fits here and in documents,
// where it stands behind a head of 15 bytes instead.
const AnswerLayout* registrationBehindMoment(const Printer&, const Answer&) {
    static constexpr AnswerLayout layout = {
        .start = 5, .more = registrationRest, .fields = registration};
    return &layout;
}

// Blanks stand behind a short number. The newer command leaves them there in short answers.
void taxpayerNumber(Printer& printer, const Answer& answer) {
    // The second byte of command 0xFF4C; the older command 0xFF09 has 0x09 there.
    constexpr std::uint8_t newer = 0x4C;
    // Unlike in registrationRest, the length here includes the moment: 5 + 43 = 48.
    constexpr std::size_t shortAnswer = 5 + laterLength;
    // For 0xFF09 the number is trimmed whatever the length. For 0xFF4C an answer of 48 bytes keeps
    // its blanks, and one of 64 loses them.
    if (answer.command[1] != newer || answer.payload.size() > shortAnswer)
        printer.INN = std::string(trim(printer.INN));
}

// 0xFF0A: a document by its number. All documents begin alike; the rest depends on the type.
constexpr AnswerField document[] = {
    {0, 1, number<&Printer::DocumentType>},
    {1, 1, number<&Printer::OFDTicketReceived>},
    {2, rest, raw<&Printer::DocumentData>},
};

// Offsets count from the start of the answer, so the type and the ticket flag take bytes 0 and 1.
// The head ends at byte 15, where the part that depends on the type begins.
constexpr AnswerField documentHead[] = {
    {2, 3, storageDate<&Printer::FECRDate>},
    {5, 2, storageTime<&Printer::FECRTime>},
    {7, 4, number<&Printer::DocumentNumber>},
    {11, 4, number<&Printer::FiscalSign>},
};

constexpr AnswerField registrationDocument11[] = {
    {34, 1, number<&Printer::WorkModeEx>},
    {35, 12, deviceText<&Printer::INNOFD>},
};

// The payload is counted from behind the head. Exactly 34 bytes are the older form, which ends
// with WorkMode; one byte more means format 1.1, and then all 47 are needed.
const AnswerLayout* registrationDocumentRest(const Printer& printer, const Answer& answer) {
    static constexpr AnswerLayout full = {.least = 47, .fields = registrationDocument11};
    return answer.payload.size() < 35 ? before11(printer, answer) : &full;
}

constexpr AnswerField reregistrationDocument[] = {
    {34, 1, number<&Printer::RegistrationReasonCode>},
    {0, rest, empty<&Printer::RegistrationReasonCodeEx>},
};

// The older form is 34 bytes of registration and one of reason, 35 in all. From 36 on it must be
// the newer one, which needs 51 because registration11 ends there.
const AnswerLayout* reregistrationDocumentRest(const Printer&, const Answer& answer) {
    static constexpr AnswerLayout older = {.more = before11, .fields = reregistrationDocument};
    static constexpr AnswerLayout full = {.least = 51, .fields = registration11};
    return answer.payload.size() < 36 ? &older : &full;
}

// No start is set for this layout, so 15 is counted from the beginning of the answer, right behind
// the head.
constexpr AnswerField sessionDocument[] = {{15, 2, number<&Printer::SessionNumber>}};

constexpr AnswerField receiptDocument[] = {
    {15, 1, number<&Printer::OperationType>},
    {16, 5, money<&Printer::Summ1>},
};

// The date goes to Date2, since the head has already put the document's own moment into FECRDate
// and FECRTime. No time comes with it, so Time2 is emptied.
constexpr AnswerField settlementsDocument[] = {
    {15, 4, number<&Printer::DocumentCount>},
    {19, 3, storageDate<&Printer::Date2>},
    {0, rest, empty<&Printer::Time2>},
};

// Pairs the type in a document's first byte with the layout of what stands behind the common head.
struct DocumentLayout {
    std::uint8_t type;
    AnswerLayout layout;
};

// Where start is 15, the least length and the offsets count from behind the head; elsewhere they
// count from the start of the answer. So type 2 needs 17 bytes, up to the end of the shift number
// at 15. Type 6 takes only the first two fields of registration, 12 + 20 = 32 bytes.
constexpr DocumentLayout documents[] = {
    {1, {.start = 15, .least = 34, .more = registrationDocumentRest, .fields = registration}},
    {2, {.least = 17, .fields = sessionDocument}},
    {3, {.least = 21, .fields = receiptDocument}},
    {4, {.least = 21, .fields = receiptDocument}},
    {5, {.least = 17, .fields = sessionDocument}},
    {6, {.start = 15, .least = 32, .fields = std::span(registration).first(2)}},
    {11, {.start = 15, .least = 35, .more = reregistrationDocumentRest, .fields = registration}},
    {21, {.least = 22, .fields = settlementsDocument}},
    {31, {.least = 21, .fields = receiptDocument}},
    {41, {.least = 21, .fields = receiptDocument}},
};

// The first byte must be there: the layout of 0xFF0A asks for at least two. It must also still be
// the type, so this may only follow layouts that leave the start at 0.
const AnswerLayout* documentByType(const Printer&, const Answer& answer) {
    for (const DocumentLayout& document : documents)
        if (document.type == answer.payload[0]) return &document.layout;
    // A type that the table does not have gets no further layout.
    return nullptr;
}

// Looks the type up before the head is read. For an unknown type nothing is read beyond the fields
// of document, so its head properties stay as they were and the host has the raw DocumentData.
const AnswerLayout* knownDocument(const Printer& printer, const Answer& answer) {
    static constexpr AnswerLayout head = {
        .least = 15, .more = documentByType, .fields = documentHead};
    return documentByType(printer, answer) ? &head : nullptr;
}

// 0xFF63: what is left of its memory. Older storages do not tell how full that of marks is.
constexpr AnswerField memoryResource[] = {
    {0, 4, number<&Printer::FN5YearResource>},
    {4, 4, number<&Printer::FN30DayResource>},
};

void markingMemory(Printer& printer, const Answer& answer) {
    // The byte at offset 8 exists only in answers of nine bytes or more. -1 cannot be mistaken for
    // a value, since a byte gives 0 to 255.
    printer.FNMarkingFillPercentage = answer.payload.size() > 8 ? answer.payload[8] : -1;
}

// 0xFF74: which model of the storage it is
void implementation(Printer& printer, ByteView bytes) {
    printer.FNImplementation = Trim2(decode(bytes, CodePage::Dos866));
}

constexpr AnswerField storageModel[] = {{0, 48, implementation}};

// 0xFF75: of the document that is open
constexpr AnswerField documentSize[] = {
    {0, 4, number<&Printer::DocumentSize>},
    {4, 4, number<&Printer::NotificationSize>},
};

constexpr AnswerField updateServiceSupport[] = {{0, 1, number<&Printer::FNOSUSupportStatus>}};

// 0xFEF4: totals since the register was made
constexpr AnswerField totals[] = {
    {0, 8, money<&Printer::Summ1>},
    {8, 8, money<&Printer::Summ2>},
    {16, 8, money<&Printer::Summ3>},
    {24, 8, money<&Printer::Summ4>},
};

// Goes on where totals ends, at byte 32; twelve sums of 8 bytes bring the answer to 128.
constexpr AnswerField totalsByPayment[] = {
    {32, 8, money<&Printer::Summ5>},   {40, 8, money<&Printer::Summ6>},
    {48, 8, money<&Printer::Summ7>},   {56, 8, money<&Printer::Summ8>},
    {64, 8, money<&Printer::Summ9>},   {72, 8, money<&Printer::Summ10>},
    {80, 8, money<&Printer::Summ11>},  {88, 8, money<&Printer::Summ12>},
    {96, 8, money<&Printer::Summ13>},  {104, 8, money<&Printer::Summ14>},
    {112, 8, money<&Printer::Summ15>}, {120, 8, money<&Printer::Summ16>},
};

// Both requests for totals use 0xFEF4, so the answer's command does not tell which was sent.
// FNGetNonClearableSummEx sets AsksForAllTotals around its own call, for types other than 5;
// otherwise Summ5 to Summ16 stay untouched.
const AnswerLayout* moreTotals(const Printer& printer, const Answer&) {
    static constexpr AnswerLayout layout = {.least = 128, .fields = totalsByPayment};
    return printer.AsksForAllTotals ? &layout : nullptr;
}

// One entry for each command, with the length that its fixed fields need. 0xFF09 asks for 48
// bytes, the later form with a reason; 0xFF4C asks for 47, so that a first registration passes
// too.
constexpr AnswerLayout layouts[] = {
    {.first = 0xFE0F, .least = 1, .fields = updateServiceSupport},
    {.first = 0xFEF4, .least = 32, .more = moreTotals, .fields = totals, .carriesSums = true},
    {.first = 0xFF01, .least = 30, .fields = state},
    {.first = 0xFF02, .least = 16, .fields = storageNumber},
    {.first = 0xFF03, .least = 5, .fields = expirationTime},
    {.first = 0xFF04, .least = 17, .fields = storageVersion},
    {.first = 0xFF06, .least = 8, .fields = signedReport},
    {.first = 0xFF09,
     .least = 48,
     .more = registrationBehindMoment,
     .fields = moment,
     .special = taxpayerNumber},
    {.first = 0xFF0A, .least = 2, .more = knownDocument, .fields = document, .carriesSums = true},
    {.first = 0xFF0B, .least = 10, .fields = sessionReport},
    {.first = 0xFF34, .least = 8, .fields = signedReport},
    {.first = 0xFF38, .least = 15, .fields = settlementsReport},
    {.first = 0xFF39, .least = 13, .fields = exchangeStatus},
    {.first = 0xFF3A, .least = 4, .fields = documentInBlocks},
    {.first = 0xFF3B, .fields = documentBlock},
    {.first = 0xFF3E, .least = 8, .fields = signedReport},
    {.first = 0xFF40, .least = 5, .fields = sessionState},
    {.first = 0xFF43, .least = 10, .fields = sessionReport},
    {.first = 0xFF4C,
     .least = 47,
     .more = registrationBehindMoment,
     .fields = moment,
     .special = taxpayerNumber},
    {.first = 0xFF63, .least = 8, .fields = memoryResource, .special = markingMemory},
    {.first = 0xFF74, .least = 48, .fields = storageModel},
    {.first = 0xFF75, .least = 8, .fields = documentSize},
};

}  // namespace

// The span points into a constant table that lives as long as the program, so it can be kept
// without a copy.
std::span<const AnswerLayout> storageAnswers() { return layouts; }

}  // namespace talvex
