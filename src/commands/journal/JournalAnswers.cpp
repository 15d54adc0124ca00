// The answers about the electronic journal, the device that stands in its place on some models, and
// their activation.

#include "commands/AnswerFields.h"

namespace talvex {

namespace {

// 0xAB: the journal's number
constexpr AnswerField journalNumber[] = {{0, 5, decimalText<&Printer::FEKLZNumber>}};

// 0xAD: state 1. When only the connection is checked, the host keeps what it knows of the journal.
constexpr AnswerField journalState1[] = {
    {0, 5, money<&Printer::FLastKPKDocumentResult>}, {5, 1, number<&Printer::FLastKPKYear>},
    {6, 1, number<&Printer::FLastKPKMonth>},         {7, 1, number<&Printer::FLastKPKDay>},
    {8, 1, number<&Printer::FLastKPKHour>},          {9, 1, number<&Printer::FLastKPKMin>},
    {10, 4, number<&Printer::FLastKPKNumber>},       {14, 5, decimalText<&Printer::FEKLZNumber>},
    {19, 1, number<&Printer::FEKLZFlags>},
};

// Each row of these tables is an offset, a size and the setter that gets those bytes. Here they
// fill the 3 bytes that state1 demands.
constexpr AnswerField state1OfSKNO[] = {
    {0, 2, number<&Printer::SKNOStatus>},
    {2, 1, number<&Printer::SKNOError>},
};

// The same code is answered in different forms, so the layout is chosen by the model. The layouts
// are static because the caller gets a pointer to them.
const AnswerLayout* state1(const Printer& printer, const Answer&) {
    static constexpr AnswerLayout journal = {.least = 20, .fields = journalState1};
    // No fields: the length is still given as 20, but nothing is written to the printer.
    static constexpr AnswerLayout check = {.least = 20};
    static constexpr AnswerLayout skno = {.least = 3, .fields = state1OfSKNO};
    // The model is asked before FCheckEJConnStatus, so SKNOStatus and SKNOError are stored even
    // during a connection check.
    if (printer.KnownModel().GetCapSKNO()) return &skno;
    return printer.FCheckEJConnStatus ? &check : &journal;
}

// 0xAE: state 2
constexpr AnswerField journalState2[] = {
    {0, 2, number<&Printer::SessionNumber>}, {2, 6, money<&Printer::Summ1>},
    {8, 6, money<&Printer::Summ2>},          {14, 6, money<&Printer::Summ3>},
    {20, 6, money<&Printer::Summ4>},
};

// Unlike the journal's form, this one carries the date and time of the device and no session
// number or sums.
constexpr AnswerField state2OfSKNO[] = {
    {0, 2, number<&Printer::SKNOStatus>},
    {2, 3, storageDate<&Printer::FECRDate>},
    {5, 3, time<&Printer::FECRTime>},
};

// FCheckEJConnStatus plays no part here, so this answer is stored during a connection check too.
const AnswerLayout* state2(const Printer& printer, const Answer&) {
    static constexpr AnswerLayout journal = {.least = 26, .fields = journalState2};
    static constexpr AnswerLayout skno = {.least = 8, .fields = state2OfSKNO};
    return printer.KnownModel().GetCapSKNO() ? &skno : &journal;
}

// Takes the payload to its end; the entry for 0xB1 asks for at least 18 bytes.
constexpr AnswerField journalVersion[] = {{0, rest, deviceText<&Printer::FEKLZVersion>}};

// 0xB3: report data. A host sees them as text, so the whole payload is converted, zeros included.
void journalData(Printer& printer, ByteView bytes) {
    // The printer's CodePage is read when the answer arrives, so changing it later does not alter
    // the EKLZData already stored.
    const std::string text = decode(bytes, devicePage(static_cast<int>(printer.CodePage)));
    printer.EKLZData = encode(text, AnsiPage);
}

constexpr AnswerField reportData[] = {{0, rest, journalData}};
// Shared by the codes 0xB4 to 0xBB, which begin or prepare different reports but are all answered
// with a text.
constexpr AnswerField reportTitle[] = {{0, rest, deviceText<&Printer::UDescription>}};

// 0xBD: what waits to be transmitted
constexpr AnswerField transmission[] = {
    {0, 1, number<&Printer::TransmitStatus>},
    {1, 4, number<&Printer::TransmitQueueSize>},
    {5, 2, number<&Printer::TransmitSessionNumber>},
    {7, 4, number<&Printer::TransmitDocumentNumber>},
};

// Always read in the ANSI page, whatever CodePage the printer has, unlike the report data above.
void identifier(Printer& printer, ByteView bytes) {
    printer.SKNOIdentifier = decode(bytes, AnsiPage);
}

// The identifier is what follows the two status bytes, so the least length of 14 leaves it at
// least 12.
constexpr AnswerField identityOfSKNO[] = {
    {0, 2, number<&Printer::SKNOStatus>},
    {2, rest, identifier},
};

// SKNO models answer 0xBD with a status and an identifier, so the Transmit properties keep their
// old values there.
const AnswerLayout* transmissionState(const Printer& printer, const Answer&) {
    static constexpr AnswerLayout journal = {.least = 11, .fields = transmission};
    static constexpr AnswerLayout skno = {.least = 14, .fields = identityOfSKNO};
    return printer.KnownModel().GetCapSKNO() ? &skno : &journal;
}

// 0xCD: a journal put into service
constexpr AnswerField journalRegistration[] = {
    {0, 3, date<&Printer::FECRDate>},
    {3, 5, decimalText<&Printer::FEKLZNumber>},
    {8, 2, number<&Printer::SessionNumber>},
};

constexpr AnswerField activationStatus[] = {
    {0, 1, number<&Printer::MFPStatus>},
    {1, 1, number<&Printer::ActivizationStatus>},
};

// Three BCD bytes hold six digits, the same size in which the permit is sent.
constexpr AnswerField activationPermit[] = {{0, 3, bcd<&Printer::PermitActivizationCode>}};

void taxpayerNumber(Printer& printer, ByteView bytes) {
    // The number must be stored first, because the text is made from it. Six BCD bytes hold twelve
    // digits, and the largest such number still fits the six binary bytes that innText is given.
    printer.ECRINN = BCDStrToInt2(bytes);
    printer.INN = innText(printer, IntToBin(printer.ECRINN, 6));
}

// Five BCD bytes hold ten digits. Going through an integer drops the zeros in front, so 0012345678
// is stored as "12345678".
void storageNumber(Printer& printer, ByteView bytes) {
    printer.MFPNumber = std::to_string(BCDStrToInt2(bytes));
}

// 0xEB, 0xEE: activation
constexpr AnswerField activation[] = {
    {0, 3, dateBCD<&Printer::FECRDate>},
    {3, 3, timeBCD<&Printer::FECRTime>},
    {6, 12, trimmedText<&Printer::SerialNumber>},
    {18, 6, taxpayerNumber},
    {30, 2, number<&Printer::SessionNumber>},
    {32, 5, storageNumber},
    {37, 4, bcd<&Printer::KPKNumber>},
    {41, 3, bcd<&Printer::KPKValue>},
    {44, 1, number<&Printer::ActivizationControlByte>},
    {45, 1, number<&Printer::PrepareActivizationRemainCount>},
};

constexpr AnswerField answerCode[] = {{0, 1, number<&Printer::AnswerCode>}};
// The text has a fixed size of 40 bytes, which is also the least length in the entry for 0xED.
constexpr AnswerField controlCodeText[] = {{0, 40, deviceText<&Printer::KPKStr>}};
constexpr AnswerField customerCode[] = {{0, 1, number<&Printer::CustomerCode>}};

// An entry gives its layout directly or names a function in `more` that picks one for the model.
// `least` must reach the end of the last field of fixed size: in the activation answers that field
// is byte 45, hence 46. Moving or adding a field therefore means checking `least` too. 0xEB and
// 0xEE share one table of fields, in which nothing reads the bytes 24 to 29. `carriesSums` belongs
// to the code, so it also holds when an SKNO layout is chosen.
constexpr AnswerLayout layouts[] = {
    {.first = 0xAB, .least = 5, .fields = journalNumber},
    {.first = 0xAD, .more = state1, .carriesSums = true},
    {.first = 0xAE, .more = state2, .carriesSums = true},
    {.first = 0xB1, .least = 18, .fields = journalVersion},
    {.first = 0xB3, .least = 1, .fields = reportData},
    {.first = 0xB4, .last = 0xBB, .least = 16, .fields = reportTitle},
    {.first = 0xBD, .more = transmissionState},
    {.first = 0xCD, .least = 10, .fields = journalRegistration},
    {.first = 0xD4, .least = 2, .fields = activationStatus},
    {.first = 0xEA, .least = 3, .fields = activationPermit},
    {.first = 0xEB, .least = 46, .fields = activation},
    {.first = 0xEC, .least = 1, .fields = answerCode},
    {.first = 0xED, .least = 40, .fields = controlCodeText},
    {.first = 0xEE, .least = 46, .fields = activation},
    {.first = 0xEF, .least = 1, .fields = customerCode},
};

}  // namespace

// The span points into a constant table that lives as long as the program, so callers need not
// copy it.
std::span<const AnswerLayout> journalAnswers() { return layouts; }

}  // namespace talvex
