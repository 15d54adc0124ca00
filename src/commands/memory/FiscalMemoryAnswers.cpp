/*
 * Tables map the answers of the fiscal-memory commands to properties of Printer by offset and
 * length, and a few functions handle fields whose meaning depends on the model. Several of these
 * properties are also inputs of the requests: the answers with a range of shifts overwrite the
 * first and last session, and the registration data overwrites RNM and INN. A host that sends
 * another request afterwards has to set those again if it wants other values.
 */
#include "commands/AnswerFields.h"

namespace talvex {

namespace {

// 0x0D, 0x65: fiscalization
constexpr AnswerField fiscalization[] = {
    {0, 1, number<&Printer::RegistrationNumber>},
    {1, 1, number<&Printer::FreeRegistration>},
    {2, 2, number<&Printer::SessionNumber>},
    {4, 3, date<&Printer::FECRDate>},
};

// 0x62: sums of the records
constexpr AnswerField memorySums[] = {
    {0, 1, number<&Printer::OperatorNumber>}, {1, 8, money<&Printer::Summ1>},
    {9, 6, money<&Printer::Summ2>},           {15, 6, money<&Printer::Summ3>},
    {21, 6, money<&Printer::Summ4>},
};

// 0x63: the last record
constexpr AnswerField lastRecord[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 1, number<&Printer::FTypeOfLastEntryFM>},
    {1, 1, number<&Printer::FTypeOfLastEntryFMEx>},
    {2, 3, date<&Printer::FECRDate>},
};

// 0x64, 0x66, 0x67: which shifts there are
constexpr AnswerField sessionRange[] = {
    {0, 1, number<&Printer::FFirstSessionDay>},   {1, 1, number<&Printer::FFirstSessionMonth>},
    {2, 1, number<&Printer::FFirstSessionYear>},  {3, 1, number<&Printer::FLastSessionDay>},
    {4, 1, number<&Printer::FLastSessionMonth>},  {5, 1, number<&Printer::FLastSessionYear>},
    {6, 2, number<&Printer::FirstSessionNumber>}, {8, 2, number<&Printer::LastSessionNumber>},
};

// 0x69: with which data the register was registered
void inspectorPassword(Printer& printer, ByteView bytes) {
    // The host reads it as Password; the next commands still go out with its own.
    if (printer.KnownModel().GetCapSKNO()) {
        // On these models Password stays as the host set it, and the four bytes go to a property
        // of their own.
        printer.NewPasswordTI = static_cast<std::uint32_t>(numberOf(bytes));
    } else {
        printer.FPassword = static_cast<std::int32_t>(numberOf(bytes));
    }
}

void registrationNumber(Printer& printer, ByteView bytes) {
    // The bytes carry a number, so leading zeros are lost on the way. The model tells whether to
    // put them back and to how many digits; 0 asks for no padding.
    const TPrinterModel& model = printer.KnownModel();
    printer.RNM = numberText(bytes, model.GetCapRnmLeadingZeros() ? model.GetRnmDigitCount() : 0);
}

void taxpayerNumber(Printer& printer, ByteView bytes) { printer.INN = innText(printer, bytes); }

// The fields fill 20 bytes exactly, the last being the date at 17 to 19, which is the least length
// set for 0x69. What some models add begins right behind.
constexpr AnswerField registration[] = {
    {0, 4, inspectorPassword},
    {4, 5, registrationNumber},
    {9, 6, taxpayerNumber},
    {15, 2, number<&Printer::SessionNumber>},
    {17, 3, date<&Printer::FECRDate>},
};

// Offset 20 counts from the start of the payload, as this layout sets no start of its own. The
// text may be shorter than 20 bytes, or missing, but no more than 20 are used.
constexpr AnswerField registrationOfSKNO[] = {
    {20, rest, atMost<20, trimmedText<&Printer::KSAInfo>>},
};

// The choice is made by the model, not by the length of the answer. A null pointer means that
// nothing follows the common fields.
const AnswerLayout* moreOfSKNO(const Printer& printer, const Answer&) {
    static constexpr AnswerLayout layout = {.fields = registrationOfSKNO};
    return printer.KnownModel().GetCapSKNO() ? &layout : nullptr;
}

// 0x6A: check of the records
constexpr AnswerField memoryCheck[] = {
    {0, 1, number<&Printer::OperatorNumber>},
    {1, 2, number<&Printer::RecordCount>},
};

// 0xD2, 0xD3: reports over a range of shifts
constexpr AnswerField sessionReport[] = {
    {0, 2, number<&Printer::FirstSessionNumber>},
    {2, 2, number<&Printer::LastSessionNumber>},
    {4, 1, number<&Printer::FFirstSessionDay>},
    {5, 1, number<&Printer::FFirstSessionMonth>},
    {6, 1, number<&Printer::FFirstSessionYear>},
    {7, 1, number<&Printer::FLastSessionDay>},
    {8, 1, number<&Printer::FLastSessionMonth>},
    {9, 1, number<&Printer::FLastSessionYear>},
    {10, 8, money<&Printer::Summ1>},
    {18, 6, money<&Printer::Summ2>},
    {24, 6, money<&Printer::Summ3>},
    {30, 6, money<&Printer::Summ4>},
};

// The whole payload becomes RNM as text, unlike the answer to 0x69, where the same property is
// made from a five-byte number.
constexpr AnswerField longRegistrationNumber[] = {{0, rest, trimmedText<&Printer::RNM>}};

// Each least length reaches to the end of the last fixed field: 27 is the sum at 21 plus its 6
// bytes, and 36 is the one at 30 plus 6. A row with `last` covers a run of codes, so 0x66 and 0x67
// share one. The rows with money fields are those marked carriesSums. Shifts come in two orders:
// sessionRange has the dates before the numbers, sessionReport the numbers before the dates.
constexpr AnswerLayout layouts[] = {
    {.first = 0x0D, .least = 7, .fields = fiscalization},
    {.first = 0x0F, .fields = longRegistrationNumber},
    {.first = 0x62, .least = 27, .fields = memorySums, .carriesSums = true},
    {.first = 0x63, .least = 5, .fields = lastRecord},
    {.first = 0x64, .least = 10, .fields = sessionRange},
    {.first = 0x65, .least = 7, .fields = fiscalization},
    {.first = 0x66, .last = 0x67, .least = 10, .fields = sessionRange},
    {.first = 0x69, .least = 20, .more = moreOfSKNO, .fields = registration},
    {.first = 0x6A, .least = 3, .fields = memoryCheck},
    {.first = 0xD2, .last = 0xD3, .least = 36, .fields = sessionReport, .carriesSums = true},
};

}  // namespace

// The view stays valid for the whole run of the program, since the table is static.
std::span<const AnswerLayout> memoryAnswers() { return layouts; }

}  // namespace talvex
