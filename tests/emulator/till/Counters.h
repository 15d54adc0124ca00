// The money and operation registers, by the numbers that commands 1A and 1B ask for. Most come in
// fours: sales, purchases, returned sales, returned purchases.
#pragma once

#include <map>

#include "emulator/till/Receipt.h"

namespace emulator {

class Counters {
  public:
    // Numbers that are not part of a block.
    static constexpr int cashAtReceipt = 120, cash = 241, cashIn = 242, cashOut = 243;  // money
    static constexpr int cancelledSum = 249;                   // and the next three
    static constexpr int receipts = 144, receiptNumber = 148;  // operations; so are these
    static constexpr int documentNumber = 152, cashIns = 153, cashOuts = 154, cashInNumber = 155,
                         cashOutNumber = 156, cancelledToday = 157, reports = 158, cancelled = 166,
                         cancelledOfKind = 179;

    std::int64_t money(int number) const { return valueIn(money_, number); }
    int operations(int number) const { return static_cast<int>(valueIn(operations_, number)); }
    void add(int number, std::int64_t sum) { money_[number] += sum; }
    void count(int number) { ++operations_[number]; }
    void setOperations(int number, int value) { operations_[number] = value; }

    void openShift(int number);
    void openReceipt();  // clears what is kept for each receipt
    void addItem(Kind kind, const Item& item, int sign);
    void addDiscount(Kind kind, std::int64_t sum, int sign = 1);
    void addSurcharge(Kind kind, std::int64_t sum, int sign = 1);
    void closeReceipt(const Settlement& settled);  // and adds it to the shift
    void closeShift();

    // What the fiscal storage has signed, since it was new, in the shift, and unsent.
    void addReceipt(const Totals& totals);
    void addCorrection(const Totals& totals);
    void clearUnsent();
    std::int64_t settledBefore(Kind kind) const;  // in closed shifts

    std::int64_t turnover(Kind kind) const;  // of the shift
    static int payment(Kind kind,
                       int type);  // what the shift was paid with: 1 is cash, 16 the last

  private:
    using Values = std::map<int, std::int64_t>;
    void addUnsent(const Totals& totals);
    static std::int64_t valueIn(const Values& values, int number);

    Values money_, operations_;
};

}  // namespace emulator
