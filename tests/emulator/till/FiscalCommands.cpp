// Receipts by the commands of the fiscal storage: items with their tags, closing, corrections.

#include <algorithm>

#include "emulator/till/Sales.h"

namespace emulator {

namespace {

// A sum takes five bytes, so it always fits the signed type and cannot arrive negative.
std::int64_t sumIn(Fields& fields) { return static_cast<std::int64_t>(fields.number(5)); }

// Five bytes FF leave the sum to the register.
std::optional<std::int64_t> optionalSumIn(Fields& fields) {
    // All bits set can therefore never be read here as a real sum. A plain zero is a given sum of
    // nothing, not a missing one.
    const std::int64_t sum = sumIn(fields);
    return sum == 0xFF'FFFF'FFFF ? std::nullopt : std::optional(sum);
}

// The lower groups have a bit each, 7 to 10 the same bits with the highest one, others their
// number.
int taxIn(Fields& fields) {
    // The position in the list is the result, so 0x04 gives 3 and 0x81 gives 7. New entries may
    // only go at the end, or the groups after them change their numbers.
    constexpr int coded[] = {0x00, 0x01, 0x02, 0x04, 0x08, 0x10, 0x20, 0x81, 0x82, 0x84, 0x88};
    const int byte = static_cast<int>(fields.number(1));
    // Zero means group 4 and is answered before the search. The leading 0x00 of the list never
    // matches; it only shifts the others so that 0x01 gives 1.
    if (byte == 0) return 4;
    // With both top bits set, the lower six hold the number itself: 0xCB gives 11. The entries for
    // groups 7 to 10 have only the highest bit, so they fall through to the search.
    if ((byte & 0xC0) == 0xC0) return byte & 0x3F;
    const auto found = std::ranges::find(coded, byte);
    // A byte that names two groups at once, such as 0x03, is in no entry and ends here.
    if (found == std::end(coded)) throw Refusal::Parameters;
    return static_cast<int>(found - std::begin(coded));
}

// Department 0 counts as department 1.
int departmentIn(Fields& fields) { return std::max(1, static_cast<int>(fields.number(1))); }

// The fields are read in the order in which they stand in the command, so the statements cannot be
// swapped. Up to the name they take 1 + 6 + 5 + 5 + 5 + 1 + 1 + 1 + 1 = 26 bytes, the least length
// in the table below.
void operation(State& state, Fields& fields, Bytes&) {
    const Kind kind = kindOf(fields.number(1));
    Item item;
    item.quantity = static_cast<std::int64_t>(fields.number(6));
    item.price = sumIn(fields);
    // The computed sum serves twice: it replaces a sum that the host left out, and it is the
    // measure for one that was given.
    const std::int64_t computed = portion(item.price, item.quantity, quantityUnit);
    // A missing sum becomes the computed one and passes the next check by itself. For a given one
    // the division drops fractions: ten pieces allow a difference of 1 + 10 / 2 = 6 kopecks, three
    // pieces allow 2.
    item.sum = optionalSumIn(fields).value_or(computed);
    // The price may have been rounded by half a kopeck for each piece; the sum has not.
    if (std::abs(item.sum - computed) > 1 + item.quantity / quantityUnit / 2)
        throw Refusal::Parameters;
    item.taxSum = optionalSumIn(fields);
    item.tax = taxIn(fields);
    item.department = departmentIn(fields);
    item.paymentSign = static_cast<int>(fields.number(1));
    item.itemSign = static_cast<int>(fields.number(1));
    item.name = fields.text(fields.left());
    sell(state, kind, item);
}

// The flag tells whether the command carries a tax sum. Reading one where there is none would
// shift every field after it.
template <bool hasTaxSum>
void discountedOperation(State& state, Fields& fields, Bytes&) {
    const Kind kind = kindOf(fields.number(1));
    Item item;
    // The quantity comes in units a thousand times coarser than in the other command and is
    // brought to the same unit, so that both can share the item and the division by quantityUnit.
    item.quantity = static_cast<std::int64_t>(fields.number(5)) * 1000;
    item.price = sumIn(fields);
    item.discount = sumIn(fields);
    item.surcharge = sumIn(fields);
    // The sum is always derived here, since the command has no field for it. A price of 500 for
    // one piece with discount 50 and surcharge 20 gives 470.
    item.sum = portion(item.price, item.quantity, quantityUnit) - item.discount + item.surcharge;
    const std::int64_t taxSum = hasTaxSum ? sumIn(fields) : 0;
    // Here zero means that no tax sum was given, while in the other command five bytes FF say so
    // and zero is kept.
    if (taxSum) item.taxSum = taxSum;
    // Department and tax stand the other way round than in the command above.
    item.department = departmentIn(fields);
    item.tax = taxIn(fields);
    fields.take(5);  // a bar code that nobody asks for
    item.name = fields.text(fields.left());
    sell(state, kind, item);
}

void adjust(State& state, Fields& fields, Bytes&) {
    const std::int64_t discount = sumIn(fields), surcharge = sumIn(fields);
    // The changes go to a copy. If either call throws, the open receipt, the counters and the tape
    // stay as they were. The command needs an open receipt, because the optional is dereferenced.
    Receipt changed = *state.receipt;
    changed.surcharge(surcharge);
    changed.discount(discount);
    state.receipt = changed;
    // Counters and tape follow only after the receipt has taken both changes. An amount of zero
    // leaves no trace in either.
    if (surcharge) state.counters.addSurcharge(changed.kind, surcharge);
    if (discount) state.counters.addDiscount(changed.kind, discount);
    if (surcharge) state.tape.ends("НАДБАВКА", "=" + amount(surcharge));
    if (discount) state.tape.ends("СКИДКА", "=" + amount(discount));
}

// The parameter is the number of tax sums in the command. The three variants differ in nothing
// else, and each has its own least length in the table.
template <int taxes>
void close(State& state, Fields& fields, Bytes& answer) {
    Payment payment;
    for (std::int64_t& sum : payment.sums) sum = sumIn(fields);
    payment.discount = static_cast<std::int64_t>(fields.number(1));  // kopecks that are let go
    // Less than a whole rouble may be let go.
    if (payment.discount > 99) throw Refusal::Parameters;
    for (int group = 0; group < taxes; ++group) payment.taxes[group] = sumIn(fields);
    payment.taxSystem = static_cast<int>(fields.number(1));
    // The text is whatever remains after the fixed fields, so it has to be read last. It may be
    // empty.
    const Closed closed = closeReceipt(state, payment, fields.text(fields.left()));
    append(answer, closed.change, 5);
    append(answer, closed.document.number, 4);
    append(answer, closed.document.sign, 4);
}

// Both correction commands end here. The length of the shift and the total are checked before
// signing, so a correction refused for them is neither signed nor printed.
void correct(State& state, const Totals& totals, int type, Bytes& answer) {
    state.storage.expect(Begun::Correction);
    if (state.shiftTooLong()) throw Refusal::ShiftTooLong;
    if (totals.total == 0) throw Refusal::ZeroTotal;
    const Signed document = signCorrection(state, totals, type);
    state.beginDocument("ЧЕК КОРРЕКЦИИ");
    state.tape.ends("ИТОГ", "=" + amount(totals.total));
    state.endDocument(document);
    append(answer, state.shift.receipts, 2);
    append(answer, document.number, 4);
    append(answer, document.sign, 4);
}

void correctInCash(State& state, Fields& fields, Bytes& answer) {
    Totals totals;
    // The whole total counts as paid in the first way, so the comparison that the detailed command
    // makes is not needed here.
    totals.total = totals.paid[0] = sumIn(fields);
    totals.kind = kindOf(fields.number(1));
    correct(state, totals, 0, answer);
}

template <int taxes>
void correctInDetail(State& state, Fields& fields, Bytes& answer) {
    Totals totals;
    const int type = static_cast<int>(fields.number(1));
    totals.kind = kindOf(fields.number(1));
    totals.total = sumIn(fields);
    std::int64_t paid = 0;
    // Only these five of the ways to pay have a field. The others keep what Totals starts with,
    // and the indexes are those that closing uses for its sums.
    for (const int way : {0, 1, 13, 14, 15}) paid += totals.paid[way] = sumIn(fields);
    // The payments must match the total exactly, and the two ways to miss it are told apart: for a
    // total of 1000, paying 900 is too little, while 1100 is a wrong parameter.
    if (paid < totals.total) throw Refusal::TooLittlePaid;
    if (paid > totals.total) throw Refusal::Parameters;
    for (int group = 0; group < taxes; ++group) totals.taxes[group] = sumIn(fields);
    totals.taxSystem = static_cast<int>(fields.number(1));
    correct(state, totals, type, answer);
}

void tagDocument(State& state, Fields& fields, Bytes&) {
    state.storage.accept(fields.take(fields.left()));
}

void tagItem(State& state, Fields& fields, Bytes&) {
    // A reference, so the tags of several commands add up for the same item.
    Bytes& known = state.tagsOfItem();
    const Bytes tags = fields.take(fields.left());
    // The check comes before the append: if it throws, the tags gathered so far stay unchanged.
    state.storage.check(tags);
    append(known, tags);
}

void load(State& state, Fields& fields, Bytes&) {
    Bytes& loaded = state.loaded[static_cast<int>(fields.number(1))];
    // Block number zero starts the data afresh and any other number adds to it. This way data
    // longer than one command is put together from several.
    if (fields.number(1) == 0) loaded.clear();
    append(loaded, fields.take(fields.left()));
}

void tagDocumentFromLoaded(State& state, Fields&, Bytes&) {
    state.storage.accept(state.loaded[tagBlocks]);
    // The blocks are dropped only after the storage has taken them. If accept throws, they remain
    // loaded.
    state.loaded.erase(tagBlocks);
}

// The fixed parts of the lengths. Closing has 16 sums and the byte of kopecks; a correction has
// type and kind, the total with five payments, and the tax system.
constexpr std::size_t payments = 16 * 5 + 1, correction = 2 + 6 * 5 + 1;

// Each row holds the code, the least and the greatest length, the conditions and the handler. The
// lengths must follow what the handler reads: the correction in cash takes 5 + 1 = 6 bytes.
constexpr Command commands[] = {
    {0xDD, 3, 66, NoOperator, load},
    {0xFF0C, 4, any, Anybody, tagDocument},
    {0xFF0D, 30, any, Prints | OpenShift, discountedOperation<false>},
    {0xFF36, 6, 6, Prints | OpenShift | NoReceipt, correctInCash},
    {0xFF44, 33 + 215, any, Prints | OpenShift, discountedOperation<true>},
    {0xFF45, payments + 6 * 5 + 1, any, Prints | OpenReceipt, close<6>},
    {0xFF46, 26, any, Prints | OpenShift, operation},
    {0xFF4A, correction + 6 * 5, correction + 6 * 5, Prints | OpenShift | NoReceipt,
     correctInDetail<6>},
    {0xFF4B, 11, any, Prints | OpenReceipt, adjust},
    {0xFF4D, 4, any, OpenReceipt, tagItem},
    {0xFF64, 0, 0, Anybody, tagDocumentFromLoaded},
    {0xFF76, payments + 10 * 5 + 1, any, Prints | OpenReceipt, close<10>},
    {0xFF77, correction + 10 * 5, correction + 10 * 5, Prints | OpenShift | NoReceipt,
     correctInDetail<10>},
    {0xFF78, payments + 12 * 5 + 1, any, Prints | OpenReceipt, close<12>},
    {0xFF79, correction + 12 * 5, correction + 12 * 5, Prints | OpenShift | NoReceipt,
     correctInDetail<12>},
};

}  // namespace

std::span<const Command> fiscalCommands() { return commands; }

}  // namespace emulator
