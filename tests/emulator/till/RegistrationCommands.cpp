// The life of the fiscal storage: documents that are begun, registration, settlements, its end.

#include "emulator/till/Documents.h"

namespace emulator {

namespace {

// Only tells the storage which document is coming. For settlements and closing, a later command
// checks with expect that this step was made, and then signs and prints.
template <Begun document>
void begin(State& state, Fields&, Bytes&) {
    state.storage.begin(document);
}

void beginRegistration(State& state, Fields& fields, Bytes&) {
    const bool first = fields.number(1) == 0;
    state.storage.begin(first ? Begun::Registration : Begun::Reregistration);
}

std::string trimmed(std::string text) {
    // With nothing but spaces the search gives npos, and npos + 1 is 0, so the whole text is
    // erased. Leading spaces stay.
    text.erase(text.find_last_not_of(' ') + 1);
    return text;
}

void appendSigned(Bytes& answer, const Signed& document) {
    append(answer, document.number, 4);
    append(answer, document.sign, 4);
}

// Takes 34 bytes: 12 of taxpayer, 20 of number, one of tax systems and one of work mode. Shorter
// values come padded with spaces, so a taxpayer of 10 digits has two after it. The work mode is
// passed on unchecked.
Registration registrationIn(Fields& fields) {
    Registration registration;
    registration.taxpayer = trimmed(fields.text(12));
    registration.number = trimmed(fields.text(20));
    registration.taxSystems = static_cast<int>(fields.number(1));
    registration.workMode = static_cast<int>(fields.number(1));
    const std::size_t digits = registration.taxpayer.size();
    const bool isNumber =
        registration.taxpayer.find_first_not_of("0123456789") == std::string::npos;
    if ((digits != 10 && digits != 12) || !isNumber || registration.number.empty() ||
        registration.taxSystems == 0)
        throw Refusal::Parameters;
    return registration;
}

void registerFirst(State& state, Fields& fields, Bytes& answer) {
    // The storage's state and the fields are both checked before the document begins, so a refusal
    // from either leaves nothing on the tape.
    state.storage.expect(Begun::Registration, Storage::Life::Empty);
    const Registration registration = registrationIn(fields);
    state.beginDocument("ОТЧЕТ О РЕГИСТРАЦИИ");
    const Signed document = signRegistration(state, Form::Registration, registration);
    state.endDocument(document);
    appendSigned(answer, document);
}

void registerAgain(State& state, Fields& fields, Bytes& answer) {
    state.storage.expect(Begun::Reregistration);
    Registration registration = registrationIn(fields);
    // The byte follows the common fields, so it is read after them. Reason 3 gives 8 >> 1 = 4, the
    // third bit, and 0 gives 1 >> 1 = 0, no reason at all. The mask keeps the shift below the
    // width of the type.
    registration.reasons = 1u << (fields.number(1) & 31) >> 1;  // reason 1 is the lowest bit
    state.beginDocument("ИЗМЕНЕНИЕ ПАРАМЕТРОВ РЕГИСТРАЦИИ");
    const Signed document = signRegistration(state, Form::Reregistration, registration);
    state.endDocument(document);
    appendSigned(answer, document);
}

void settlements(State& state, Fields&, Bytes& answer) {
    state.storage.expect(Begun::Settlements);
    state.beginDocument("ОТЧЕТ О СОСТОЯНИИ РАСЧЕТОВ");
    const Signed document = signSettlements(state);
    state.endDocument(document);
    appendSigned(answer, document);
    // The outline goes after the number and the sign, which keep the places they have in the other
    // answers.
    append(answer, document.outline);
}

void closeStorage(State& state, Fields&, Bytes& answer) {
    state.storage.expect(Begun::Closing);
    state.beginDocument("ЗАКРЫТИЕ ФИСКАЛЬНОГО НАКОПИТЕЛЯ");
    const Signed document = signClosing(state);
    state.endDocument(document);
    appendSigned(answer, document);
}

void cancel(State& state, Fields&, Bytes&) {
    // A receipt has begun a storage document of its own, and dropping that alone would leave the
    // receipt open without it. Command 0x88 ends both together.
    if (state.receipt) throw Refusal::ReceiptOpen;
    if (state.storage.begun() == Begun::Nothing) throw Refusal::OtherStorageState;
    state.storage.cancel();
}

// Registering again takes 35 bytes, one more than the first time, for the reason. The commands
// that only begin a document print nothing and so go without Prints.
constexpr Command commands[] = {
    {0xFF05, 1, 1, ClosedShift, beginRegistration},
    {0xFF06, 34, 34, Prints | ClosedShift, registerFirst},
    {0xFF08, 0, 0, Anybody, cancel},
    {0xFF34, 35, 35, Prints | ClosedShift, registerAgain},
    {0xFF35, 0, 0, OpenShift | NoReceipt, begin<Begun::Correction>},
    {0xFF37, 0, 0, NoReceipt, begin<Begun::Settlements>},
    {0xFF38, 0, 0, Prints | NoReceipt, settlements},
    {0xFF3D, 0, 0, ClosedShift, begin<Begun::Closing>},
    {0xFF3E, 0, 0, Prints | ClosedShift, closeStorage},
    {0xFF41, 0, 0, ClosedShift, begin<Begun::ShiftOpening>},
    {0xFF42, 0, 0, OpenShift | NoReceipt, begin<Begun::ShiftClosing>},
};

}  // namespace

std::span<const Command> registrationCommands() { return commands; }

}  // namespace emulator
