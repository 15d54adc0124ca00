/*
 * Keeps the registers in two sparse maps, where a number that is absent reads as zero. Items,
 * discounts and surcharges go into the receipt's registers; closeReceipt adds payments, taxes and
 * cash, then copies the receipt's blocks into those of the shift. The receipt's registers stay
 * readable until openReceipt clears them, so closeReceipt must run once for each openReceipt, or
 * the shift counts a receipt twice. The totals of signed documents are kept apart from this, by
 * addReceipt and addCorrection.
 */
#include "emulator/till/Counters.h"

#include <numeric>

namespace emulator {

namespace {

// Registers of the open receipt; those of the shift lie `toShift` further.
struct Block {
    int first, count, toShift;
    bool holds(int number) const { return number >= first && number < first + count; }
};

// No shift block overlaps a receipt block. The first distance is 121 and not 120 because register
// 120, cashAtReceipt, lies between them.
constexpr Block moneyBlocks[] = {
    {0, 120, 121},    // departments, discounts, surcharges, payments 1 to 4, taxes 1 to 4
    {4096, 48, 48},   // payments 5 to 16
    {4192, 16, 16},   // taxes 5 and 6
    {4427, 32, 32},   // taxes 7 to 10
    {4491, 16, 16}};  // taxes 11 and 12
constexpr Block operationBlocks[] = {{0, 72, 72}};

constexpr int discounts = 64, surcharges = 68;

// Registers that a shift has and a receipt has not.
constexpr Block shiftMoney[] = {{242, 2, 0}, {249, 4, 0}, {4291, 63, 0}, {4363, 64, 0}};
constexpr Block shiftOperations[] = {{144, 4, 0}, {153, 2, 0}, {157, 1, 0}, {202, 2, 0}};

// What the fiscal storage adds up: shifts, operations, thirteen numbers for each sign of
// settlement, corrections, and two numbers for each sign of those.
constexpr int always = 4228, inShift = 4291;
constexpr int settlements = 2, corrections = 54;
constexpr Block unsent = {4354, 9, 0};  // receipts and corrections, and two numbers for each sign
constexpr int correctionSum = 4224, correctionPayments = 4363, correctionCount = 200;

// Where the turnover and the sum of a tax begin in the receipt.
struct TaxRegisters {
    int turnover, sum;
};
constexpr TaxRegisters taxRegisters[taxGroups] = {
    {88, 104},    {92, 108},    {96, 112},    {100, 116},   {4192, 4200}, {4196, 4204},
    {4427, 4443}, {4431, 4447}, {4435, 4451}, {4439, 4455}, {4491, 4499}, {4495, 4503}};

int paymentInReceipt(Kind kind, int type) {
    // Kind picks one of four neighbours. Type 4 starts at 72 + 12 = 84, type 5 at 4096 and type 16
    // at 4140.
    return static_cast<int>(kind) + (type < 5 ? 72 + 4 * (type - 1) : 4096 + 4 * (type - 5));
}

template <typename Values>
void clear(Values& values, std::span<const Block> blocks, int Block::*offset = nullptr) {
    std::erase_if(values, [&](const auto& entry) {
        for (const Block& block : blocks)
            if (block.holds(entry.first - (offset ? block.*offset : 0))) return true;
        return false;
    });
}

template <typename Values>
void addToShift(Values& values, std::span<const Block> blocks) {
    for (const auto& [number, value] : Values(values))
        for (const Block& block : blocks)
            if (block.holds(number)) values[number + block.toShift] += value;
}

}  // namespace

std::int64_t Counters::valueIn(const Values& values, int number) {
    const auto value = values.find(number);
    return value == values.end() ? 0 : value->second;
}

int Counters::payment(Kind kind, int type) {
    // The distances must match toShift in moneyBlocks, as addToShift writes where this reads: type
    // 1 moves from 72 to 193.
    return paymentInReceipt(kind, type) + (type < 5 ? 121 : 48);
}

std::int64_t Counters::turnover(Kind kind) const {
    std::int64_t total = 0;
    for (int type = 1; type <= 16; ++type) total += money(payment(kind, type));
    return total;
}

void Counters::openShift(int number) {
    // The first number counts shifts in the lasting block, but holds the shift's own number in the
    // other.
    ++money_[always];
    money_[inShift] = number;
}

void Counters::openReceipt() {
    clear(money_, moneyBlocks);
    clear(operations_, operationBlocks);
}

void Counters::addItem(Kind kind, const Item& item, int sign) {
    // Departments count from 1. Department 16 ends at 63, just below the discounts.
    const int number = 4 * (item.department - 1) + static_cast<int>(kind);
    // Discounts and surcharges have registers of their own, so the item goes in without them: a
    // sum of 900 after a discount of 100 counts as 1000. A sign of -1 takes an item out again.
    money_[number] += sign * (item.sum + item.discount - item.surcharge);
    operations_[number] += sign;
}

void Counters::addDiscount(Kind kind, std::int64_t sum, int sign) {
    money_[discounts + static_cast<int>(kind)] += sign * sum;
    operations_[discounts + static_cast<int>(kind)] += sign;
}

void Counters::addSurcharge(Kind kind, std::int64_t sum, int sign) {
    money_[surcharges + static_cast<int>(kind)] += sign * sum;
    operations_[surcharges + static_cast<int>(kind)] += sign;
}

void Counters::closeReceipt(const Settlement& settled) {
    const Kind kind = settled.totals.kind;
    const int k = static_cast<int>(kind);
    for (int type = 1; type <= 16; ++type)
        money_[paymentInReceipt(kind, type)] += settled.totals.paid[type - 1];
    for (int group = 0; group < taxGroups; ++group) {
        money_[taxRegisters[group].turnover + k] += settled.turnover[group];
        money_[taxRegisters[group].sum + k] += settled.taxes[group];
    }
    // Has to follow the payments and taxes above, or the shift would miss them.
    addToShift(money_, moneyBlocks);
    addToShift(operations_, operationBlocks);
    const bool comesIn = kind == Kind::Sale || kind == Kind::PurchaseReturn;
    money_[cash] += comesIn ? settled.totals.paid[0] : -settled.totals.paid[0];
    money_[cashAtReceipt] = money_[cash];
    // The first count starts again with each shift; the second lies outside the blocks that
    // closeShift clears and runs on.
    count(receipts + k);
    count(receiptNumber + k);
}

void Counters::closeShift() {
    clear(money_, moneyBlocks, &Block::toShift);
    clear(money_, shiftMoney);
    clear(operations_, operationBlocks, &Block::toShift);
    clear(operations_, shiftOperations);
}

void Counters::addReceipt(const Totals& totals) {
    const auto& [kind, total, paid, taxes, taxSystem] = totals;
    // Payment types 2 to 13, at indices 1 to 12, count as one electronic sum.
    const std::int64_t electronic = std::accumulate(paid.begin() + 1, paid.begin() + 13, 0LL);
    for (const int base : {always, inShift}) {
        ++money_[base + 1];
        // Sign 2 begins at 4228 + 2 + 13 = 4243 in the lasting block. The list below must keep its
        // order, since each value goes to the next register.
        int number = base + settlements + 13 * (signOf(kind) - 1);
        for (const std::int64_t value :
             {std::int64_t{1}, total, paid[0], electronic, paid[13], paid[14], paid[15], taxes[0],
              taxes[1], taxes[2], taxes[3], taxes[4], taxes[5]})
            money_[number++] += value;
    }
    addUnsent(totals);
}

void Counters::addCorrection(const Totals& totals) {
    const int kind = static_cast<int>(totals.kind);
    money_[correctionSum + kind] += totals.total;
    for (int type = 0; type < 16; ++type)
        money_[correctionPayments + 16 * kind + type] += totals.paid[type];
    // There is room for two kinds only: with a third, 200 + kind would run into the shift's counts
    // at 202.
    if (totals.kind == Kind::Sale || totals.kind == Kind::Purchase) {
        ++operations_[correctionCount + kind];
        ++operations_[correctionCount + 2 + kind];  // in the shift
    }
    for (const int base : {always, inShift}) {
        ++money_[base + corrections];
        // For sign 1 the count goes to base + 55 and the sum to base + 56; sign 4 ends at base +
        // 62, the last of the 63.
        const int number = base + corrections + 2 * signOf(totals.kind);
        ++money_[number - 1];
        money_[number] += totals.total;
    }
    addUnsent(totals);
}

void Counters::addUnsent(const Totals& totals) {
    ++money_[unsent.first];
    ++money_[unsent.first + 2 * signOf(totals.kind) - 1];
    money_[unsent.first + 2 * signOf(totals.kind)] += totals.total;
}

void Counters::clearUnsent() { clear(money_, std::span(&unsent, 1)); }

std::int64_t Counters::settledBefore(Kind kind) const {
    // The final 1 steps over the count to the total. For sign 1 this is register 4231 less 4294,
    // so only receipts of earlier shifts remain.
    const int number = settlements + 13 * (signOf(kind) - 1) + 1;
    return money(always + number) - money(inShift + number);
}

}  // namespace emulator
