#include "emulator/till/Till.h"

#include <algorithm>

#include "emulator/till/Documents.h"

namespace emulator {

namespace {

const Command* find(int code, Model model) {
    std::vector<std::span<const Command>> families = {
        tableCommands(),  statusCommands(),   shiftCommands(),        receiptCommands(),
        printCommands(),  graphicsCommands(), registrationCommands(), archiveCommands(),
        fiscalCommands(), markingCommands(),  keyCommands()};
    if (model != Model::Storage)
        families.insert(families.end(), {memoryCommands(), journalCommands(), sheetCommands()});
    for (const auto& family : families) {
        const auto found = std::ranges::find(family, code, &Command::code);
        if (found != family.end()) return &*found;
    }
    return nullptr;
}

// A printer for single sheets, no fiscal storage, and what else tells older registers apart.
const char* abilitiesOf(Model model) {
    constexpr const char* bits[] = {nullptr, "21 0C 10 00", "A1 0C 10 00", "21 0C 50 00"};
    return bits[static_cast<int>(model)];
}

// What keeps the register from doing a command at all, whatever it carries.
void check(const State& state, unsigned rules) {
    const auto refuse = [](bool when, Refusal reason) {
        if (when) throw reason;
    };
    refuse(rules & Administrator && state.operatorNumber < Tables::administrator,
           Refusal::WrongPassword);
    if (!(rules & Question)) {
        refuse(state.unconfirmedDate.has_value(), Refusal::AwaitingDate);
        refuse(state.storage.reading(), Refusal::WrongMode);
        refuse(state.tape.paper() == Tape::Paper::Replaced, Refusal::AwaitingPaperCommand);
        refuse(state.tape.busy(), Refusal::StillPrinting);
    }
    refuse(rules & Prints && state.tape.paper() == Tape::Paper::Ended, Refusal::NoPaper);
    refuse(rules & OpenReceipt && !state.receipt, Refusal::ReceiptClosed);
    refuse(rules & OpenReceipt && state.receipt->operatorNumber != state.operatorNumber,
           Refusal::OtherOperator);
    refuse(rules & NoReceipt && (state.receipt || state.textDocument), Refusal::ReceiptOpen);
    refuse(rules & OpenShift && !state.shift.open, Refusal::ShiftClosed);
    refuse(rules & ClosedShift && state.shift.open, Refusal::WrongMode);
}

}  // namespace

Till::Till(Register& device, Model model) : device_(device) {
    state_.older.model = model;
    if (const char* abilities = abilitiesOf(model))
        device_.answer("F7 01",
                       "F7 00 FF 11 " + std::string(abilities) +
                           " 00 00 0C 18 01 0C 10 10 00 1E 00 00 00 1E 00 00 00 00 11 FF 00 28");
    signRegistration(state_, Form::Registration,
                     {.taxpayer = "7701234567", .number = "0000000001012345", .taxSystems = 0x3F});
    sendAll(state_);
    device_.use([this](const Bytes& command) { return answer(command); });
    device_.onRestart([this] { loseReceipt(); });
}

Till::~Till() {
    device_.onRestart(nullptr);
    device_.use(nullptr);
}

std::string Till::setting(int table, int row, int field) const {
    const std::lock_guard guard(mutex_);
    return state_.tables.text(table, row, field);
}

void Till::set(int table, int row, int field, const std::string& value) {
    const std::lock_guard guard(mutex_);
    state_.tables.set(table, row, field, value);
}

std::int64_t Till::money(int number) const {
    const std::lock_guard guard(mutex_);
    return state_.counters.money(number);
}

void Till::setMoney(int number, std::int64_t sum) {
    const std::lock_guard guard(mutex_);
    state_.counters.add(number, sum - state_.counters.money(number));
}

void Till::loseMemory(int code) {
    const std::lock_guard guard(mutex_);
    state_.lostMemory = code;
}

void Till::loseReceipt() {
    const std::lock_guard guard(mutex_);
    state_.receipt.reset();
    state_.storage.cancel();
}

int Till::operations(int number) const {
    const std::lock_guard guard(mutex_);
    return state_.counters.operations(number);
}

void Till::setOperations(int number, int value) {
    const std::lock_guard guard(mutex_);
    state_.counters.setOperations(number, value);
}

std::vector<Document> Till::documents() const {
    const std::lock_guard guard(mutex_);
    std::vector<Document> documents;
    for (const auto& [form, number, sign, time, tags, outline, sent] : state_.storage.archive())
        documents.push_back({form, number, sign, sent, Tag{.parts = tagsIn(tags)}});
    return documents;
}

std::string Till::ledger() const {
    std::string text;
    for (const Document& document : documents())
        text += "ФД " + std::to_string(document.number) + " вида " +
                std::to_string(static_cast<int>(document.form)) + ", ФП " +
                std::to_string(document.sign) + "\n" + textOf(document.content.parts, 2);
    return text;
}

void Till::sendDocuments() {
    const std::lock_guard guard(mutex_);
    sendAll(state_);
}

void Till::keepSending() {
    const std::lock_guard guard(mutex_);
    state_.keepsSending = true;
}

void Till::useKey(const std::string& key) {
    const std::lock_guard guard(mutex_);
    state_.authorization.key = fromHex(key);
}

std::string Till::key() const {
    const std::lock_guard guard(mutex_);
    return toHex(state_.authorization.key);
}

Bytes Till::messageForOperator() const {
    const std::lock_guard guard(mutex_);
    return state_.storage.message();
}

void Till::putOutPieces(std::size_t size, bool endsByEmptyPiece) {
    const std::lock_guard guard(mutex_);
    state_.storage.pieceSize = size;
    state_.storage.endsByEmptyPiece = endsByEmptyPiece;
}

void Till::stayBusyToTheEnd() {
    const std::lock_guard guard(mutex_);
    state_.storage.isBusyToTheEnd = true;
}

void Till::takeTagsFirst() {
    device_.setModel(27, 1, 14);
    device_.answer("F7 01",
                   "F7 00 FF 01 81 0C 10 28 00 00 0C 18 01 0C 10 10 "
                   "00 1E 00 00 00 1E 00 00 00 00 11 FF 00 28");
    const std::lock_guard guard(mutex_);
    state_.tagsComeFirst = true;
}

void Till::refuseTag(int number) {
    const std::lock_guard guard(mutex_);
    state_.storage.refuse(number);
}

void Till::replaceStorage() {
    const std::lock_guard guard(mutex_);
    const std::string former = state_.storage.number;
    state_.storage = Storage();
    if (state_.storage.number == former) ++state_.storage.number.back();
    state_.shift = {};
    state_.receipt.reset();
}

std::string Till::tape() const {
    const std::lock_guard guard(mutex_);
    return state_.tape.text();
}

std::string Till::picture() const {
    const std::lock_guard guard(mutex_);
    return state_.tape.picture();
}

void Till::printLowestBitFirst() {
    const std::lock_guard guard(mutex_);
    state_.graphics.lowestBitFirst = true;
}

void Till::clearTape() {
    const std::lock_guard guard(mutex_);
    state_.tape.clear();
}

void Till::printingTakes(int polls) {
    const std::lock_guard guard(mutex_);
    state_.tape.takes(polls);
}

void Till::runOutOfPaper() {
    const std::lock_guard guard(mutex_);
    state_.tape.runOut();
}

void Till::loadPaper() {
    const std::lock_guard guard(mutex_);
    state_.tape.load();
}

std::string Till::sheet() const {
    const std::lock_guard guard(mutex_);
    return state_.older.sheet.tape.text();
}

void Till::insertSheet() {
    const std::lock_guard guard(mutex_);
    state_.older.sheet.present = true;
}

int Till::fiscalizations() const {
    const std::lock_guard guard(mutex_);
    return static_cast<int>(state_.older.fiscalizations.size());
}

void Till::setVersion(const std::string& version, int build) {
    const std::lock_guard guard(mutex_);
    state_.version = version;
    state_.build = build;
}

void Till::setFirmwareDate(const std::string& date) {
    const std::lock_guard guard(mutex_);
    state_.built = date;
}

void Till::setClock(Clock time) {
    const std::lock_guard guard(mutex_);
    state_.clock = time;
}

void Till::passTime(std::chrono::seconds time) {
    const std::lock_guard guard(mutex_);
    state_.clock += time;
}

std::optional<Bytes> Till::answer(const Bytes& command) {
    const std::lock_guard guard(mutex_);
    const bool isLong = command[0] >= 0xFE && command.size() > 1;
    const Command* known =
        find(isLong ? command[0] << 8 | command[1] : command[0], state_.older.model);
    if (!known) return std::nullopt;
    const std::size_t codeSize = command[0] == 0xFF ? 2 : 1;  // in the answer
    Bytes answer(command.begin(), command.begin() + static_cast<std::ptrdiff_t>(codeSize));
    answer.push_back(0);
    try {
        if (state_.lostMemory && command[0] != 0x16) throw Refusal(state_.lostMemory);
        if (!state_.authorization.admits(command)) throw Refusal::NotAuthorized;
        Fields fields({command.begin() + (isLong ? 2 : 1), command.end()});
        carryOut(*known, fields, answer);
    } catch (const Refusal refusal) {
        if (refusal == Refusal::StillPrinting) state_.tape.poll();
        answer.resize(codeSize);
        answer.push_back(static_cast<std::uint8_t>(refusal));
    }
    return answer;
}

void Till::carryOut(const Command& command, Fields& fields, Bytes& answer) {
    if (!(command.rules & NoPassword))
        state_.operatorNumber = state_.tables.operatorWith(fields.number(4));
    if (fields.left() < command.least || fields.left() > command.most) throw Refusal::Parameters;
    check(state_, command.rules);
    if (!(command.rules & NoOperator) && command.code < 0x100)
        answer.push_back(static_cast<std::uint8_t>(state_.operatorNumber));
    command.run(state_, fields, answer);
    if (command.rules & Prints) state_.tape.start();
}

}  // namespace emulator
