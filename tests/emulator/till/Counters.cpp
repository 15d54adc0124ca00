#include "emulator/till/Counters.h"

namespace emulator {

namespace {

// Registers of the open receipt; those of the shift lie `toShift` further.
struct Block {
    int first, count, toShift;
    bool holds(int number) const { return number >= first && number < first + count; }
};

constexpr Block moneyBlocks[] = {
    {0, 120, 121},    // departments, discounts, surcharges, payments 1 to 4, taxes 1 to 4
    {4096, 48, 48},   // payments 5 to 16
    {4192, 16, 16},   // taxes 5 and 6
    {4427, 32, 32},   // taxes 7 to 10
    {4491, 16, 16}};  // taxes 11 and 12
constexpr Block operationBlocks[] = {{0, 72, 72}};

constexpr int discounts = 64, surcharges = 68;

// Registers that a shift has and a receipt has not.
constexpr Block shiftMoney[] = {{242, 2, 0}, {249, 4, 0}, {4363, 64, 0}};
constexpr Block shiftOperations[] = {{144, 4, 0}, {153, 2, 0}, {157, 1, 0}, {202, 2, 0}};

// Where the turnover and the sum of a tax begin in the receipt.
struct TaxRegisters {
    int turnover, sum;
};
constexpr TaxRegisters taxRegisters[taxGroups] = {
    {88, 104},    {92, 108},    {96, 112},    {100, 116},   {4192, 4200}, {4196, 4204},
    {4427, 4443}, {4431, 4447}, {4435, 4451}, {4439, 4455}, {4491, 4499}, {4495, 4503}};

int paymentInReceipt(Kind kind, int type) {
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
    return paymentInReceipt(kind, type) + (type < 5 ? 121 : 48);
}

void Counters::openReceipt() {
    clear(money_, moneyBlocks);
    clear(operations_, operationBlocks);
}

void Counters::addItem(Kind kind, const Item& item, int sign) {
    const int number = 4 * (item.department - 1) + static_cast<int>(kind);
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

void Counters::closeReceipt(Kind kind, const Settlement& settlement) {
    const int k = static_cast<int>(kind);
    for (int type = 1; type <= 16; ++type)
        money_[paymentInReceipt(kind, type)] += settlement.paid[type - 1];
    for (int group = 0; group < taxGroups; ++group) {
        money_[taxRegisters[group].turnover + k] += settlement.turnover[group];
        money_[taxRegisters[group].sum + k] += settlement.taxes[group];
    }
    addToShift(money_, moneyBlocks);
    addToShift(operations_, operationBlocks);
    const bool comesIn = kind == Kind::Sale || kind == Kind::PurchaseReturn;
    money_[cash] += comesIn ? settlement.paid[0] : -settlement.paid[0];
    money_[cashAtReceipt] = money_[cash];
    count(receipts + k);
    count(receiptNumber + k);
}

void Counters::closeShift() {
    clear(money_, moneyBlocks, &Block::toShift);
    clear(money_, shiftMoney);
    clear(operations_, operationBlocks, &Block::toShift);
    clear(operations_, shiftOperations);
}

}  // namespace emulator
