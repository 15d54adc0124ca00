/*
 * Turns the till's state into fiscal documents. Each signing function builds two byte strings, the
 * tagged fields and a short fixed outline, and hands both to the storage's write with the current
 * time. Receipts and corrections share signMoney, which numbers them within the shift. Counters
 * and life phases change only after write has returned, so a document that the storage refuses is
 * not counted. The tables supply the registration data that later documents repeat.
 */
#include "emulator/till/Documents.h"

#include "emulator/till/Letters.h"

namespace emulator {

namespace {

// The rate of each tax group as tag 1199 tells it, and the tag for its sum in the whole receipt.
struct Tax {
    int rate, tag;
};
// Indexed by tax group less one. A tag of 0 marks a group without a tag of its own, whose sum
// appendTotals puts into a list under 1115.
constexpr Tax taxes[taxGroups] = {{1, 1102}, {2, 1103}, {5, 1104}, {6, 1105}, {3, 1106}, {4, 1107},
                                  {7, 0},    {8, 0},    {9, 0},    {10, 0},   {11, 0},   {12, 0}};

// The tags for the bits of the work mode.
constexpr int workModes[] = {1056, 1002, 1001, 1109, 1110, 1108};

Bytes beginTags(const State& state) {
    const auto setting = [&](int field) { return state.tables.text(Tables::storage, 1, field); };
    Bytes tags;
    appendText(tags, 1018, setting(2));
    appendText(tags, 1037, setting(3));
    // A name that the storage already holds under 1021 takes precedence, and operator 0 has none
    // to give.
    if (!state.storage.holds(1021) && state.operatorNumber)
        appendText(tags, 1021, state.tables.text(Tables::cashiers, state.operatorNumber, 2));
    return tags;
}

// The number of decimals, then the number without a point and without zeros at the end.
Bytes quantityBytes(std::int64_t quantity) {
    int decimals = 6;
    // The quantity comes in millionths: 1500000 loses five zeros and becomes one decimal and 15.
    // Stopping at 0 decimals keeps the zeros of whole numbers, so 10000000 gives 10, and lets a
    // quantity of zero end the loop.
    for (; decimals > 0 && quantity % 10 == 0; --decimals) quantity /= 10;
    Bytes bytes = {static_cast<std::uint8_t>(decimals)};
    append(bytes, shortest(static_cast<std::uint64_t>(quantity)));
    return bytes;
}

void appendItem(Bytes& tags, const Item& item) {
    Bytes parts;
    appendText(parts, 1030, item.name);
    appendSum(parts, 1079, item.price);
    appendTag(parts, 1023, quantityBytes(item.quantity));
    appendSum(parts, 1043, item.sum);
    // The item's tax group must lie between 1 and 12, as it is used as an index unchecked.
    appendWhole(parts, 1199, taxes[item.tax - 1].rate, 1);
    appendSum(parts, 1200, item.taxSum.value_or(0));
    appendWhole(parts, 1214, item.paymentSign, 1);
    appendWhole(parts, 1212, item.itemSign, 1);
    append(parts, item.tags);
    appendTag(tags, 1059, parts);
}

void appendTotals(Bytes& tags, const Totals& totals) {
    appendSum(tags, 1020, totals.total);
    appendSum(tags, 1031, totals.paid[0]);
    std::int64_t electronic = 0;
    // The same types 2 to 13 that Counters::addReceipt adds up; the two must agree.
    for (int type = 1; type < 13; ++type) electronic += totals.paid[type];
    appendSum(tags, 1081, electronic);
    appendSum(tags, 1215, totals.paid[13]);
    appendSum(tags, 1216, totals.paid[14]);
    appendSum(tags, 1217, totals.paid[15]);
    Bytes others;
    for (int group = 0; group < taxGroups; ++group) {
        if (totals.taxes[group] == 0) continue;
        if (taxes[group].tag) {
            appendSum(tags, taxes[group].tag, totals.taxes[group]);
            continue;
        }
        Bytes one;
        appendWhole(one, 1199, taxes[group].rate, 1);
        appendSum(one, 1200, totals.taxes[group]);
        // Each group gets its own 1119 with rate and sum; the shared 1115 is written once, after
        // the loop.
        appendTag(others, 1119, one);
    }
    if (!others.empty()) appendTag(tags, 1115, others);
}

int taxSystemFor(const State& state, int wanted) {
    const int registered = static_cast<int>(state.tables.number(Tables::storage, 1, 5));
    // Leaves the lowest registered bit: with 6, that is 2 and 4 together, the result is 2.
    if (wanted == 0) return registered & -registered;
    // The wanted system must be a single bit and a registered one. With 6 registered, 4 passes, 3
    // fails as two bits and 1 fails as not registered.
    if (wanted & (wanted - 1) || !(wanted & registered)) throw Refusal::NotAsRegistered;
    return wanted;
}

Signed signMoney(State& state, Form form, Bytes tags, const Totals& totals,
                 const std::vector<Item>& items) {
    append(tags, beginTags(state));
    appendWhole(tags, 1038, state.shift.number, 4);
    // One more than the receipts so far; the counter itself moves only after the write, so a
    // refused document leaves no gap. Corrections take numbers from the same row.
    appendWhole(tags, 1042, state.shift.receipts + 1, 4);
    appendWhole(tags, 1054, signOf(totals.kind), 1);
    appendWhole(tags, 1055, taxSystemFor(state, totals.taxSystem), 1);
    for (const Item& item : items) appendItem(tags, item);
    appendTotals(tags, totals);
    constexpr int strictForms = 1 << 4;  // the only ones that a register with this mode makes
    // Bit 4 of the work mode, the one that registration reports under 1110.
    if (state.tables.number(Tables::storage, 1, 6) & strictForms)
        form = form == Form::Receipt ? Form::StrictForm : Form::StrictFormCorrection;
    Bytes outline;
    // One byte for the sign and five for the total, lowest byte first.
    append(outline, signOf(totals.kind), 1);
    append(outline, totals.total, 5);
    const Signed document = state.storage.write(form, state.clock, tags, outline);
    ++state.shift.receipts;
    return document;
}

}  // namespace

Signed signRegistration(State& state, Form form, const Registration& registration) {
    Tables& tables = state.tables;
    // The tables are filled first because beginTags reads fields 2 and 3 back from them.
    tables.set(Tables::storage, 1, 2, registration.taxpayer);
    tables.set(Tables::storage, 1, 3, registration.number);
    tables.set(Tables::storage, 1, 4, state.storage.number);
    tables.set(Tables::storage, 1, 5, std::to_string(registration.taxSystems));
    tables.set(Tables::storage, 1, 6, std::to_string(registration.workMode));
    const std::string dataOperator = tables.text(Tables::storage, 1, 12);
    const std::uint64_t moreModes = tables.number(Tables::storage, 1, 21);

    Bytes tags = beginTags(state);
    appendText(tags, 1013, tables.text(Tables::storage, 1, 1));
    appendText(tags, 1048, tables.text(Tables::storage, 1, 7));
    appendText(tags, 1009, tables.text(Tables::storage, 1, 9));
    appendText(tags, 1187, tables.text(Tables::storage, 1, 14));
    appendText(tags, 1017, dataOperator);
    appendWhole(tags, 1062, registration.taxSystems, 1);
    // All six modes are written, those that are off as 0.
    for (int bit = 0; bit < 6; ++bit)
        appendWhole(tags, workModes[bit], registration.workMode >> bit & 1, 1);
    appendWhole(tags, 1209, tables.number(Tables::format, 1, 17), 1);
    if (form == Form::Reregistration) appendWhole(tags, 1205, registration.reasons, 4);

    Bytes outline = padded(registration.taxpayer, 12);
    append(outline, padded(registration.number, 20));
    append(outline, registration.taxSystems, 1);
    append(outline, registration.workMode, 1);
    append(outline, moreModes, 1);
    append(outline, padded(dataOperator, 12));
    // The outline of a first registration ends before the reasons, so the form decides its length.
    if (form == Form::Reregistration) append(outline, registration.reasons, 4);
    const Signed document = state.storage.write(form, state.clock, tags, outline);
    state.storage.registrations.push_back(document.number);
    state.storage.life = Storage::Life::Fiscal;
    return document;
}

Signed signShift(State& state, Form form) {
    Bytes tags = beginTags(state);
    // The shift's number is taken as it stands, so the caller must have set it before the opening
    // is signed.
    appendWhole(tags, 1038, state.shift.number, 4);
    if (form == Form::ShiftClosing) {
        appendWhole(tags, 1118, state.shift.receipts, 4);
        // Counted before the closing report itself is written.
        appendWhole(tags, 1097, state.storage.unsent().size(), 4);
    }
    Bytes outline;
    append(outline, state.shift.number, 2);
    return state.storage.write(form, state.clock, tags, outline);
}

Signed signReceipt(State& state, const Totals& totals, const std::vector<Item>& items) {
    const Signed document = signMoney(state, Form::Receipt, {}, totals, items);
    state.counters.addReceipt(totals);
    return document;
}

Signed signCorrection(State& state, const Totals& totals, int type,
                      const std::vector<Item>& items) {
    Bytes tags;
    // A type given beforehand as a tag wins, so that 1173 is not written twice.
    if (!state.storage.holds(1173)) appendWhole(tags, 1173, type, 1);
    const Signed document = signMoney(state, Form::Correction, tags, totals, items);
    state.counters.addCorrection(totals);
    return document;
}

Signed signSettlements(State& state) {
    const std::vector<const Signed*> waiting = state.storage.unsent();
    // With nothing waiting there is no first document, and the current time takes its place.
    const Clock first = waiting.empty() ? state.clock : waiting.front()->time;
    Bytes tags = beginTags(state), outline;
    appendWhole(tags, 1097, waiting.size(), 4);
    appendWhole(tags, 1098, static_cast<std::uint64_t>(first.time_since_epoch().count()), 4);
    append(outline, waiting.size(), 4);
    append(outline, storageDateBytes(first));
    return state.storage.write(Form::Settlements, state.clock, tags, outline);
}

Signed signClosing(State& state) {
    // Taxpayer and registration number come from the tables, in the same order and widths as in
    // the registration's outline.
    Bytes outline = padded(state.tables.text(Tables::storage, 1, 2), 12);
    append(outline, padded(state.tables.text(Tables::storage, 1, 3), 20));
    const Signed document =
        state.storage.write(Form::Closing, state.clock, beginTags(state), outline);
    state.storage.life = Storage::Life::Closed;
    return document;
}

void sendAll(State& state) {
    // Storage and counters are cleared together; otherwise the unsent registers would still tell
    // of documents that have gone.
    state.storage.sendAll();
    state.counters.clearUnsent();
}

}  // namespace emulator
