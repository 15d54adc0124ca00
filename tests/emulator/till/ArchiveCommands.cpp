// What the fiscal storage tells of itself and of the documents that it keeps.

#include "emulator/till/Documents.h"
#include "emulator/till/Letters.h"

namespace emulator {

namespace {

void status(State& state, Fields&, Bytes& answer) {
    const Storage& storage = state.storage;
    append(answer, static_cast<int>(storage.life), 1);
    append(answer, static_cast<int>(storage.begun()), 1);
    append(answer, storage.begun() != Begun::Nothing, 1);
    append(answer, state.shift.open, 1);
    append(answer, 0, 1);  // no warnings
    // An empty archive has no last document, so the current time takes its place.
    append(answer, storageTimeBytes(storage.archive().empty() ? state.clock
                                                              : storage.archive().back().time));
    append(answer, padded(storage.number, 16));
    append(answer, storage.archive().size(), 4);
}

void serial(State& state, Fields&, Bytes& answer) {
    append(answer, padded(state.storage.number, 16));
}

void expiry(State& state, Fields&, Bytes& answer) {
    // Counted from the current clock, so the date moves along and is 450 days away whenever a host
    // asks.
    append(answer, storageDateBytes(state.clock + std::chrono::days(450)));
    // What is left of 30 registrations, then those used: after two, 28 and 2.
    append(answer, 30 - state.storage.registrations.size(), 1);
    append(answer, state.storage.registrations.size(), 1);
}

void version(State&, Fields&, Bytes& answer) {
    append(answer, padded("emulated 1.2", 16));
    append(answer, 0, 1);  // for tests only
}

void shiftState(State& state, Fields&, Bytes& answer) {
    append(answer, state.shift.open, 1);
    append(answer, state.shift.number, 2);
    append(answer, state.shift.receipts, 2);
}

// Hosts count registrations from 1, and the list holds document numbers: 3 looks up
// `registrations[2]`. The check comes before the subtraction, as 0 would wrap round to a huge
// index.
const Signed& registration(const State& state, std::uint64_t number) {
    const auto& registrations = state.storage.registrations;
    if (number < 1 || number > registrations.size()) throw Refusal::NoDocument;
    return state.storage.find(registrations[number - 1]);
}

void appendRegistration(Bytes& answer, const Signed& document) {
    append(answer, storageTimeBytes(document.time));
    Bytes outline = document.outline;
    // Fills a shorter outline with zeros, so that the fields behind it keep their places in the
    // answer.
    outline.resize(51);  // a first registration has no reasons
    append(answer, outline);
    append(answer, document.number, 4);
    append(answer, document.sign, 4);
}

void lastRegistration(State& state, Fields&, Bytes& answer) {
    // The count is also the number of the last one. With no registration it is 0, which
    // `registration` refuses.
    appendRegistration(answer, registration(state, state.storage.registrations.size()));
}

void registrationByNumber(State& state, Fields& fields, Bytes& answer) {
    appendRegistration(answer, registration(state, fields.number(1)));
}

void readRegistration(State& state, Fields& fields, Bytes& answer) {
    constexpr std::uint64_t whole = 0xFFFF;
    const Signed& document = registration(state, fields.number(1));
    const std::uint64_t wanted = fields.number(2);
    // FFFF stands for the whole document: the answer gets no data here, and FF 3B then fetches the
    // tags. Other values ask for a single tag, which is answered at once.
    if (wanted == whole) {
        state.storage.startReading(document.tags);
        return;
    }
    // The tags are wrapped in an outer one so that `part` can search them; a result with number 0
    // counts as not found.
    const Tag tag = Tag{.parts = tagsIn(document.tags)}.part(static_cast<int>(wanted));
    if (tag.number == 0) throw Refusal::NoDocument;
    appendTag(answer, tag.number, tag.value);
}

void findDocument(State& state, Fields& fields, Bytes& answer) {
    const Signed& document = state.storage.find(fields.number(4));
    append(answer, static_cast<int>(document.form), 1);
    append(answer, document.sent, 1);
    append(answer, storageTimeBytes(document.time));
    append(answer, document.number, 4);
    append(answer, document.sign, 4);
    append(answer, document.outline);
}

// First of two steps: it tells the size and sets the storage to the document's tags, which
// repeated FF 3B commands then fetch. The form takes two bytes here, but one in `findDocument`.
void requestDocument(State& state, Fields& fields, Bytes& answer) {
    const Signed& document = state.storage.find(fields.number(4));
    append(answer, static_cast<int>(document.form), 2);
    append(answer, document.tags.size(), 2);
    state.storage.startReading(document.tags);
}

// The command carries no offset; the storage keeps the place, so the order of calls decides what
// comes.
void readDocument(State& state, Fields&, Bytes& answer) { append(answer, state.storage.readOn()); }

void operatorReceipt(State& state, Fields& fields, Bytes& answer) {
    // Refused while a document is being read out.
    if (state.storage.reading()) throw Refusal::WrongMode;
    const Signed& document = state.storage.find(fields.number(4));
    // A document that has not been sent has no receipt yet, and is refused like one without a
    // registration.
    if (!document.sent) throw Refusal::NoDocument;
    append(answer, storageTimeBytes(document.time));
    // Made up from the document's own sign, low byte first and repeated over 18 bytes: 11223344
    // gives 44 33 22 11 again and again, ending in 44 33. The same document thus gets the same
    // receipt sign each time.
    Bytes sign(18);
    for (std::size_t i = 0; i < sign.size(); ++i)
        sign[i] = static_cast<std::uint8_t>(document.sign >> 8 * (i % 4));
    append(answer, sign);
    append(answer, document.number, 4);
}

void exchangeStatus(State& state, Fields&, Bytes& answer) {
    const std::vector<const Signed*> waiting = state.storage.unsent();
    append(answer, 0, 2);  // no connection, no message that is being read
    append(answer, waiting.size(), 2);
    append(answer, waiting.empty() ? 0 : waiting.front()->number, 4);
    // Five zero bytes keep the answer's length when nothing is waiting.
    append(answer, waiting.empty() ? Bytes(5) : storageTimeBytes(waiting.front()->time));
    // Comes last, so the host is told of the queue as it was before this sending. `waiting` points
    // into the storage and is not used after it.
    if (state.keepsSending) sendAll(state);
}

void unsentCount(State& state, Fields&, Bytes& answer) {
    append(answer, state.storage.unsent().size(), 2);
}

// Gives the host what it needs to split its reading: the message's length and the largest piece
// that `readMessage` allows.
void announceMessage(State& state, Fields&, Bytes& answer) {
    append(answer, state.storage.message().size(), 2);
    append(answer, state.storage.pieceSize, 1);
}

void readMessage(State& state, Fields& fields, Bytes& answer) {
    const Bytes message = state.storage.message();
    // The order of these two is the order of the bytes in the command. With two bytes and one,
    // their sum below cannot overflow.
    const std::size_t offset = fields.number(2), length = fields.number(1);
    // A piece may end exactly at the message's end but not beyond: of 300 bytes, 44 from offset
    // 256 pass this bound, 45 do not.
    if (length > state.storage.pieceSize || offset + length > message.size())
        throw Refusal::Parameters;
    const auto start = message.begin() + static_cast<std::ptrdiff_t>(offset);
    append(answer, Bytes(start, start + static_cast<std::ptrdiff_t>(length)));
}

// Comes before the pieces that `writeAnswer` takes, and tells the host how large each may be.
void beginAnswer(State& state, Fields& fields, Bytes& answer) {
    state.storage.beginAnswer(fields.number(2));
    append(answer, state.storage.pieceSize, 1);
}

void writeAnswer(State& state, Fields& fields, Bytes&) {
    const std::size_t offset = fields.number(2), length = fields.number(1);
    // The stated length has to match the bytes that really follow, so neither a short nor an
    // overlong piece is stored.
    if (length > state.storage.pieceSize || length != fields.left()) throw Refusal::Parameters;
    state.storage.addAnswer(offset, fields.take(length));
}

void resources(State& state, Fields&, Bytes& answer) {
    // Both figures shrink with use: ten archived documents leave 249990.
    append(answer, 250'000 - state.storage.archive().size(), 4);  // documents in five years
    append(answer, 4'000 - state.storage.unsent().size(), 4);     // and unsent ones in thirty days
}

void settledBefore(State& state, Fields& fields, Bytes& answer) {
    // Zero is the one value this command accepts.
    if (fields.number(4) != 0) throw Refusal::ParametersHere;
    // Four sums of 8 bytes, in the order of the signs, make 32 bytes.
    for (const int sign : {1, 2, 3, 4})
        append(answer, state.counters.settledBefore(kindOf(sign)), 8);
}

// Code, smallest and largest size of the parameters, flags and handler. The sizes match what a
// handler takes from `Fields`, as 1 + 2 = 3 for `readRegistration`, so the two have to change
// together. For `writeAnswer` the 4 means offset, length and at least one byte of data.
constexpr Command commands[] = {
    {0xFEF4, 4, 4, Question | NoPassword, settledBefore},
    {0xFF01, 0, 0, Question, status},
    {0xFF02, 0, 0, Question, serial},
    {0xFF03, 0, 0, Question, expiry},
    {0xFF04, 0, 0, Question, version},
    {0xFF09, 0, 0, Question, lastRegistration},
    {0xFF0A, 4, 4, Question, findDocument},
    {0xFF0E, 3, 3, Question, readRegistration},
    {0xFF30, 0, 0, Question, announceMessage},
    {0xFF31, 3, 3, Question, readMessage},
    {0xFF32, 2, 2, Question, beginAnswer},
    {0xFF33, 4, any, Question, writeAnswer},
    {0xFF39, 0, 0, Question, exchangeStatus},
    {0xFF3A, 4, 4, Question, requestDocument},
    {0xFF3B, 0, 0, Question, readDocument},
    {0xFF3C, 4, 4, Question, operatorReceipt},
    {0xFF3F, 0, 0, Question, unsentCount},
    {0xFF40, 0, 0, Question, shiftState},
    {0xFF63, 0, 0, Question, resources},
    {0xFF4C, 1, 1, Question, registrationByNumber},
};

}  // namespace

// The table is static, so the span stays valid for the whole run.
std::span<const Command> archiveCommands() { return commands; }

}  // namespace emulator
