/*
 * Carries a sale from the opening of a receipt to its signed document, keeping storage, counters,
 * receipt and tape in step. The first item opens a receipt by itself, after a trial on a temporary
 * one; later items must come from the same operator and be of the same kind. Closing settles the
 * receipt, signs the result, counts it, prints it and only then drops the receipt. Refusals
 * decided here come before the counters change.
 */
#include "emulator/till/Sales.h"

#include <cstdio>
#include <utility>

namespace emulator {

namespace {

constexpr const char* kindNames[] = {"ПРИХОД", "РАСХОД", "ВОЗВРАТ ПРИХОДА", "ВОЗВРАТ РАСХОДА"};

std::string quantityText(std::int64_t quantity) {
    char text[32];
    // 1'500'000 is written as 1.500 and 1'234'567 as 1.234567, so the finer digits show only where
    // they are needed.
    const bool fine = quantity % 1000 != 0;  // more than three decimals
    std::snprintf(text, sizeof text, fine ? "%lld.%06lld" : "%lld.%03lld",
                  static_cast<long long>(quantity / quantityUnit),
                  static_cast<long long>(quantity % quantityUnit / (fine ? 1 : 1000)));
    return text;
}

void print(Tape& tape, const Item& item) {
    if (item.name.starts_with("//")) return;  // the host has printed it its own way
    tape.line(item.name);
    tape.ends("", quantityText(item.quantity) + " X " + amount(item.price));
    if (item.surcharge) tape.ends("НАДБАВКА", amount(item.surcharge));
    if (item.discount) tape.ends("СКИДКА", amount(item.discount));
    const std::string department = std::to_string(item.department);
    // Departments are printed with two digits, 5 as 05.
    tape.ends((item.department < 10 ? "0" : "") + department, "=" + amount(item.sum));
}

void print(Tape& tape, const Tables& tables, const Payment& payment, const Settlement& settled) {
    if (payment.discount > 0) tape.ends("СКИДКА", "=" + amount(payment.discount));
    if (payment.discount < 0) tape.ends("НАДБАВКА", "=" + amount(-payment.discount));
    tape.ends("ИТОГ", "=" + amount(settled.totals.total));
    // What the customer handed over is printed, before change is taken off; totals.paid holds the
    // cash without it. Table rows count from 1, hence type + 1.
    for (int type = 0; type < 16; ++type)
        if (payment.sums[type])
            tape.ends(tables.text(Tables::payments, type + 1, 1), "=" + amount(payment.sums[type]));
    if (settled.change) tape.ends("СДАЧА", "=" + amount(settled.change));
    for (int group = 0; group < taxGroups; ++group)
        if (settled.turnover[group])
            tape.ends(tables.text(Tables::taxes, group + 1, 2),
                      amount(settled.totals.taxes[group]));
}

}  // namespace

void openReceipt(State& state, Kind kind, bool correction) {
    if (state.receipt || state.textDocument) throw Refusal::ReceiptOpen;
    if (state.shiftTooLong()) throw Refusal::ShiftTooLong;
    // The storage goes first: if it refuses, no receipt has been counted, created or printed.
    state.storage.begin(correction ? Begun::Correction : Begun::Receipt);
    state.counters.openReceipt();
    state.receipt.emplace(kind, correction, state.operatorNumber);
    state.beginDocument(std::string(correction ? "ЧЕК КОРРЕКЦИИ/" : "КАССОВЫЙ ЧЕК/") +
                        kindNames[static_cast<int>(kind)]);
}

void sell(State& state, Kind kind, const Item& item) {
    if (state.receipt) {
        if (state.receipt->operatorNumber != state.operatorNumber) throw Refusal::OtherOperator;
        if (state.receipt->kind != kind) throw Refusal::OtherReceipt;
        state.receipt->add(item);
    } else {
        Receipt(kind, false, state.operatorNumber).add(item);  // refused before anything opens
        openReceipt(state, kind, false);
        state.receipt->add(item);
    }
    // The tags belong to this one item. Exchanging them for an empty set keeps them from being
    // attached to the next item as well.
    append(state.receipt->items.back().tags, std::exchange(state.receipt->nextTags, {}));
    state.counters.addItem(kind, item, 1);
    if (item.discount) state.counters.addDiscount(kind, item.discount);
    if (item.surcharge) state.counters.addSurcharge(kind, item.surcharge);
    print(state.tape, item);
}

Closed closeReceipt(State& state, const Payment& payment, const std::string& text) {
    const Receipt& receipt = *state.receipt;
    const Settlement settled = receipt.settle(payment, state.tables);
    // In these two kinds the till pays the customer, so the drawer must hold the cash part.
    // Payments by other means are not compared with it.
    const bool goesOut = receipt.kind == Kind::Purchase || receipt.kind == Kind::SaleReturn;
    if (goesOut && !receipt.correction &&
        settled.totals.paid[0] > state.counters.money(Counters::cash))
        throw Refusal::TooLittleCash;
    const Signed document = receipt.correction
                                ? signCorrection(state, settled.totals, 0, settled.items)
                                : signReceipt(state, settled.totals, settled.items);

    notifyOfCodes(state, document, settled.items);

    // A correction tells of money that has long been in the drawer, or has left it.
    if (!receipt.correction) {
        // Discounts given while the receipt was open were counted by their own commands, so only
        // the one given at closing is added here.
        if (payment.discount > 0) state.counters.addDiscount(receipt.kind, payment.discount);
        if (payment.discount < 0) state.counters.addSurcharge(receipt.kind, -payment.discount);
        state.counters.closeReceipt(settled);
    }
    if (!text.empty()) state.tape.line(text);
    print(state.tape, state.tables, payment, settled);
    state.endDocument(document);
    // The reference named receipt points into the state and is dead after this, so the answer is
    // built from settled and document, which are separate values.
    state.receipt.reset();
    return {settled.change, document};
}

}  // namespace emulator
