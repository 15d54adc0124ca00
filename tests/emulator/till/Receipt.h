// An open receipt and its arithmetic, in whole kopecks. What the host asks for is checked before
// anything changes, and closing computes everything in one step without touching the receipt.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "emulator/till/Tables.h"

namespace emulator {

// In the order of money registers and of the mode byte.
enum class Kind { Sale, Purchase, SaleReturn, PurchaseReturn };

int signOf(Kind kind);  // 1 to 4, as fiscal documents count them
Kind kindOf(std::uint64_t sign);

inline constexpr std::int64_t quantityUnit = 1'000'000;  // one piece
inline constexpr int taxGroups = 12;

// `sum` × `part` / `whole`, halves away from zero.
std::int64_t portion(std::int64_t sum, std::int64_t part, std::int64_t whole);

struct Item {
    std::string name;
    std::int64_t quantity = quantityUnit;
    std::int64_t price = 0;
    std::int64_t discount = 0, surcharge = 0;  // its own
    std::int64_t sum = 0;                      // with them
    int department = 1;                        // 1 to 16
    int tax = 4;                               // 1 to 12
    std::optional<std::int64_t> taxSum{};      // where the host has computed it
    int paymentSign = 4, itemSign = 1;         // paid in full; goods
    Bytes tags{};                              // that the host has sent for it
};

struct Payment {
    std::array<std::int64_t, 16> sums{};          // the first is cash
    std::int64_t discount = 0;                    // a surcharge when negative
    std::array<std::int64_t, taxGroups> taxes{};  // all zero: the register computes them
    int taxSystem = 0;
};

// What fiscal documents say of the money.
struct Totals {
    Kind kind = Kind::Sale;
    std::int64_t total = 0;
    std::array<std::int64_t, 16> paid{};          // less change
    std::array<std::int64_t, taxGroups> taxes{};  // the turnover where nothing is due
    int taxSystem = 0;  // one bit; 0 is the first that the till is registered for
};

struct Settlement {
    Totals totals;
    std::int64_t change = 0;
    std::array<std::int64_t, taxGroups> turnover{}, taxes{};
    std::vector<Item> items;  // with the receipt's discounts and surcharges shared out among them
};

class Receipt {
  public:
    Receipt(Kind kind, bool correction, int operatorNumber)
        : kind(kind), correction(correction), operatorNumber(operatorNumber) {}

    void add(const Item& item);
    std::int64_t takeBack(const Item& item);  // from the last items that are alike; gives their sum
    void discount(std::int64_t sum);
    void surcharge(std::int64_t sum);
    void takeBackDiscount(std::int64_t sum);
    void takeBackSurcharge(std::int64_t sum);

    std::int64_t total() const;
    Settlement settle(const Payment& payment, const Tables& tables) const;

    Kind kind;
    bool correction;
    int operatorNumber;
    std::vector<Item> items;
    Bytes nextTags;  // of the item that follows, where tags come first

  private:
    std::vector<Item> shareOut(std::int64_t discount) const;

    std::int64_t discounts_ = 0, surcharges_ = 0;
};

}  // namespace emulator
