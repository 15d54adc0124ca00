/*
 * Turns the host's receipt and cash commands into changes of the open receipt, the counters and
 * the tape. Handlers decode their fields in the order of arrival, let the receipt accept or refuse
 * the request, and only then count and print, so a refusal leaves no trace in the counters.
 * Selling, opening and closing are handed on to the functions shared through Sales.h. Cash put in
 * or paid out needs no receipt and makes a small document of its own.
 */
#include <cstdlib>

#include "emulator/till/Sales.h"

namespace emulator {

namespace {

constexpr std::size_t shortestText = 40;  // texts are filled up with zero bytes

// The first of four tax fields; this register knows one tax for each item.
int taxIn(Fields& fields) {
    // Zero picks group 4, the same default as in Item. The other three fields are refused when
    // filled, not ignored.
    const int tax = static_cast<int>(fields.number(1));
    if (fields.number(3) != 0) throw Refusal::ParametersHere;
    return tax == 0 ? 4 : tax;
}

Item itemIn(const State& state, Fields& fields) {
    Item item;
    // The host sends thousandths and items hold millionths: 1500 becomes 1'500'000, one and a half
    // pieces, and at a price of 10000 the sum is 15000.
    item.quantity = static_cast<std::int64_t>(fields.number(5)) * 1000;
    item.price = state.sumIn(fields);
    item.sum = portion(item.price, item.quantity, quantityUnit);
    // Department 0 is the first one, and this one that of the ware whose code stands in the text.
    constexpr int departmentOfWare = 0xFF;
    item.department = std::max(1, static_cast<int>(fields.number(1)));
    item.tax = taxIn(fields);
    item.name = fields.text(fields.left());
    // Price and tax stay the host's even for a listed ware; only department and name are replaced.
    // On other models 0xFF is kept, and a sale with it is refused by Receipt::add, which allows no
    // department above 16.
    if (state.older.model != Model::Varnok || item.department != departmentOfWare) return item;
    const auto ware = state.older.wares.find(std::atoi(item.name.c_str()));
    if (ware == state.older.wares.end()) throw Refusal::UnknownWare;
    item.department = ware->second.department;
    item.name = ware->second.name;
    return item;
}

template <Kind kind>
void registerItem(State& state, Fields& fields, Bytes&) {
    sell(state, kind, itemIn(state, fields));
}

void takeItemBack(State& state, Fields& fields, Bytes&) {
    Item item = itemIn(state, fields);
    // The receipt tells what the goods were really sold for, which rounding can make differ from
    // price times quantity. The counters have to fall by that sum, not by the one computed from
    // the fields.
    item.sum = state.receipt->takeBack(item);
    state.counters.addItem(state.receipt->kind, item, -1);
    state.tape.line(item.name);
    state.tape.ends("СТОРНО", "=" + amount(-item.sum));
}

// Also reads the tax fields, although their group is not used: they have to be consumed before any
// text that follows, and taxIn still refuses wrong ones.
std::int64_t adjustmentIn(const State& state, Fields& fields) {
    const std::int64_t sum = state.sumIn(fields);
    taxIn(fields);  // shared out among the items, and taxed with them
    return sum;
}

void discount(State& state, Fields& fields, Bytes&) {
    const std::int64_t sum = adjustmentIn(state, fields);
    state.receipt->discount(sum);
    state.counters.addDiscount(state.receipt->kind, sum);
    state.tape.ends("СКИДКА", "=" + amount(sum));
}

void surcharge(State& state, Fields& fields, Bytes&) {
    const std::int64_t sum = adjustmentIn(state, fields);
    state.receipt->surcharge(sum);
    state.counters.addSurcharge(state.receipt->kind, sum);
    state.tape.ends("НАДБАВКА", "=" + amount(sum));
}

void takeDiscountBack(State& state, Fields& fields, Bytes&) {
    const std::int64_t sum = adjustmentIn(state, fields);
    state.receipt->takeBackDiscount(sum);
    state.counters.addDiscount(state.receipt->kind, sum, -1);
    state.tape.ends("СТОРНО СКИДКИ", "=" + amount(sum));
}

void takeSurchargeBack(State& state, Fields& fields, Bytes&) {
    const std::int64_t sum = adjustmentIn(state, fields);
    state.receipt->takeBackSurcharge(sum);
    state.counters.addSurcharge(state.receipt->kind, sum, -1);
    state.tape.ends("СТОРНО НАДБАВКИ", "=" + amount(sum));
}

void subtotal(State& state, Fields&, Bytes& answer) {
    state.appendSum(answer, state.receipt->total(), 5);
}

template <int sums>
void close(State& state, Fields& fields, Bytes& answer) {
    Payment payment;
    for (int type = 0; type < sums; ++type) payment.sums[type] = state.sumIn(fields);
    // The sign matters, as a negative percentage is a surcharge. On a total of 20000, 500 means 5
    // % and gives a discount of 1000; -500 adds 1000 instead. The total already includes earlier
    // discounts and surcharges.
    const auto percent = static_cast<std::int16_t>(fields.number(2));  // in hundredths
    payment.discount = portion(state.receipt->total(), percent, 10'000);
    taxIn(fields);
    state.appendSum(answer, closeReceipt(state, payment, fields.text(fields.left())).change, 5);
}

void open(State& state, Fields& fields, Bytes&) {
    const int type = static_cast<int>(fields.number(1));
    // The low seven bits are the kind and the top bit marks a correction, so 0x81 opens a
    // correction of a purchase.
    if ((type & 0x7F) > 3) throw Refusal::Parameters;
    openReceipt(state, static_cast<Kind>(type & 0x7F), type & 0x80);
}

void cancel(State& state, Fields&, Bytes&) {
    const int kind = static_cast<int>(state.receipt->kind);
    // The sum and kind have to be taken while the receipt still exists; it is reset further down.
    state.counters.add(Counters::cancelledSum + kind, state.receipt->total());
    state.counters.count(Counters::cancelledToday);
    state.counters.count(Counters::cancelled);
    state.counters.count(Counters::cancelledOfKind + kind);
    state.tape.middle("ЧЕК АННУЛИРОВАН");
    state.endDocument();
    state.receipt.reset();
    state.storage.cancel();
}

// The sign of the sum gives the direction: paying out 500 passes -500, which lowers the cash
// register by 500 and raises the register of payouts by 500.
void moveCash(State& state, Bytes& answer, const char* title, std::int64_t sum, int moneyRegister,
              int times, int number) {
    state.counters.add(Counters::cash, sum);
    state.counters.add(moneyRegister, std::abs(sum));
    state.counters.count(times);
    state.counters.count(number);
    state.beginDocument("");
    state.tape.ends(title, "=" + amount(std::abs(sum)));
    append(answer, state.endDocument(), 2);
}

void cashIn(State& state, Fields& fields, Bytes& answer) {
    moveCash(state, answer, "ВНЕСЕНИЕ", state.sumIn(fields), Counters::cashIn, Counters::cashIns,
             Counters::cashInNumber);
}

void cashOut(State& state, Fields& fields, Bytes& answer) {
    const std::int64_t sum = state.sumIn(fields);
    if (sum > state.counters.money(Counters::cash)) throw Refusal::TooLittleCash;
    moveCash(state, answer, "ВЫПЛАТА", -sum, Counters::cashOut, Counters::cashOuts,
             Counters::cashOutNumber);
}

// An item has 5 bytes of quantity, 5 of price, 1 of department and 4 of taxes, 15 in all; an
// adjustment has 5 of sum and 4 of taxes. Closing takes 5 for each payment, 2 of percentage and 4
// of taxes: 26 with four payments, 86 with sixteen.
constexpr std::size_t item = 15 + shortestText, adjustment = 9 + shortestText;

// Handlers marked OpenReceipt use state.receipt without testing it, so they depend on that flag.
// The four sales go without it because sell opens a receipt when there is none.
constexpr Command commands[] = {
    {0x50, 5, 5, Prints | OpenShift | NoReceipt, cashIn},
    {0x51, 5, 5, Prints | OpenShift | NoReceipt, cashOut},
    {0x80, item, any, Prints | OpenShift, registerItem<Kind::Sale>},
    {0x81, item, any, Prints | OpenShift, registerItem<Kind::Purchase>},
    {0x82, item, any, Prints | OpenShift, registerItem<Kind::SaleReturn>},
    {0x83, item, any, Prints | OpenShift, registerItem<Kind::PurchaseReturn>},
    {0x84, item, any, Prints | OpenReceipt, takeItemBack},
    {0x85, 26 + shortestText, any, Prints | OpenReceipt, close<4>},
    {0x86, adjustment, any, Prints | OpenReceipt, discount},
    {0x87, adjustment, any, Prints | OpenReceipt, surcharge},
    {0x88, 0, 0, Prints | OpenReceipt, cancel},
    {0x89, 0, 0, OpenReceipt, subtotal},
    {0x8A, adjustment, any, Prints | OpenReceipt, takeDiscountBack},
    {0x8B, adjustment, any, Prints | OpenReceipt, takeSurchargeBack},
    {0x8D, 1, 1, Prints | OpenShift | NoReceipt, open},
    {0x8E, 86 + shortestText, any, Prints | OpenReceipt, close<16>},
};

}  // namespace

std::span<const Command> receiptCommands() { return commands; }

}  // namespace emulator
