/*
 * Keeps the items of a receipt and works out what is owed, paid and taxed when it closes. The
 * methods that change it test their refusals first and write afterwards, so a refused request
 * leaves it as it was. Discounts and surcharges on the whole receipt stay apart from the items
 * until settling spreads them over copies, whose sums then add up to the total.
 */
#include "emulator/till/Receipt.h"

#include <algorithm>
#include <numeric>
#include <tuple>

namespace emulator {

namespace {

// Indexed by Kind, so a sale return, third in the enum, has sign 2; kindOf searches the same array
// to go back.
constexpr int signs[] = {1, 3, 2, 4};            // of each kind
constexpr std::int64_t largest = 9'999'999'999;  // of a price and of a total

std::int64_t sumOf(const std::vector<Item>& items) {
    return std::accumulate(items.begin(), items.end(), std::int64_t{0},
                           [](std::int64_t sum, const Item& item) { return sum + item.sum; });
}

// Name and quantity play no part, so goods sold under another name can be taken back if the rest
// agrees.
bool alike(const Item& one, const Item& other) {
    const auto traits = [](const Item& item) {
        return std::tuple(item.price, item.discount, item.surcharge, item.department, item.tax);
    };
    return traits(one) == traits(other);
}

}  // namespace

int signOf(Kind kind) { return signs[static_cast<int>(kind)]; }

Kind kindOf(std::uint64_t sign) {
    const auto found = std::ranges::find(signs, static_cast<int>(sign));
    if (found == std::end(signs)) throw Refusal::Parameters;
    return static_cast<Kind>(found - std::begin(signs));
}

std::int64_t portion(std::int64_t sum, std::int64_t part, std::int64_t whole) {
    // A sum times a quantity in millionths can outgrow 64 bits, hence the wider type. Adding half
    // the divisor with the product's sign rounds before the division drops the fraction: 5 × 1 / 2
    // gives (10 + 2) / 4 = 3, and -5 gives -3. The divisor must be positive.
    const __int128 doubled = static_cast<__int128>(sum) * part * 2;
    const __int128 half = doubled < 0 ? -whole : whole;
    return static_cast<std::int64_t>((doubled + half) / (static_cast<__int128>(whole) * 2));
}

std::int64_t Receipt::total() const { return sumOf(items) - discounts_ + surcharges_; }

void Receipt::add(const Item& item) {
    if (item.price > largest) throw Refusal::PriceTooLarge;
    if (item.quantity == 0) throw Refusal::BadQuantity;
    if (item.department > 16) throw Refusal::BadDepartment;
    if (item.tax > taxGroups) throw Refusal::Parameters;
    if (item.sum < 0) throw Refusal::DiscountTooLarge;
    if (total() + item.sum > largest) throw Refusal::TotalTooLarge;
    items.push_back(item);
}

std::int64_t Receipt::takeBack(const Item& item) {
    std::vector<Item> rest = items;
    std::int64_t quantity = item.quantity;
    for (auto sold = rest.rbegin(); sold != rest.rend() && quantity > 0; ++sold) {
        if (!alike(*sold, item)) continue;
        const std::int64_t taken = std::min(quantity, sold->quantity);
        // Taking a share of what is left keeps the parts exact: 1.5 pieces at 333 were sold for
        // 500, half a piece takes 167 and leaves 333. Taking the full quantity leaves zero.
        sold->sum -= portion(sold->sum, taken, sold->quantity);
        sold->quantity -= taken;
        quantity -= taken;
    }
    if (quantity > 0) throw Refusal::TooLittleInDepartment;
    std::erase_if(rest, [](const Item& sold) { return sold.quantity == 0; });
    if (sumOf(rest) - discounts_ + surcharges_ < 0) throw Refusal::NegativeTotal;
    const std::int64_t before = sumOf(items);
    items = std::move(rest);
    return before - sumOf(items);
}

void Receipt::discount(std::int64_t sum) {
    if (sum > total()) throw Refusal::DiscountTooLarge;
    discounts_ += sum;
}

void Receipt::surcharge(std::int64_t sum) {
    if (items.empty()) throw Refusal::ZeroTotal;
    if (total() + sum > largest) throw Refusal::TotalTooLarge;
    surcharges_ += sum;
}

void Receipt::takeBackDiscount(std::int64_t sum) {
    if (sum > discounts_) throw Refusal::NegativeDiscounts;
    discounts_ -= sum;
}

void Receipt::takeBackSurcharge(std::int64_t sum) {
    if (sum > surcharges_) throw Refusal::NegativeSurcharges;
    // A discount may have used up the surcharge already: with items of 100, 20 added and 110 off,
    // the total is 10, and taking back 20 would make it -10.
    if (sum > total()) throw Refusal::NegativeTotal;
    surcharges_ -= sum;
}

// A fiscal document knows only items, and they have to add up to its total.
std::vector<Item> Receipt::shareOut(std::int64_t discount) const {
    std::vector<Item> shared = items;
    const std::int64_t sum = sumOf(items);
    if (discount == 0) return shared;
    std::int64_t before = 0, given = 0;
    for (Item& item : shared) {
        before += item.sum;
        // Rounding what has been given up to here, not each share, leaves nothing over at the end.
        const bool last = &item == &shared.back();
        // A discount of 10 on three items of 100 is due as 3, 7 and 10, which gives shares of 3, 4
        // and 3. If the items sum to zero, the divisor becomes 1, earlier shares are zero and the
        // last item bears the whole.
        const std::int64_t due =
            last ? discount : portion(discount, before, std::max(sum, std::int64_t{1}));
        item.sum -= due - given;
        item.price = portion(item.sum, quantityUnit, item.quantity);
        given = due;
    }
    return shared;
}

Settlement Receipt::settle(const Payment& payment, const Tables& tables) const {
    if (items.empty()) throw Refusal::ZeroTotal;
    Settlement settled;
    Totals& totals = settled.totals;
    totals.kind = kind;
    totals.taxSystem = payment.taxSystem;
    totals.total = total() - payment.discount;
    if (totals.total < 0) throw Refusal::DiscountTooLarge;
    if (totals.total > largest) throw Refusal::TotalTooLarge;
    const std::int64_t paid =
        std::accumulate(payment.sums.begin(), payment.sums.end(), std::int64_t{0});
    // Change comes out of cash alone, so other payments may not exceed the total. With 1000 to
    // pay, 500 in cash and 700 by other means give 200 change, and 300 of the cash is kept.
    if (paid - payment.sums[0] > totals.total) throw Refusal::TooMuchWithoutCash;
    if (paid < totals.total) throw Refusal::TooLittlePaid;
    settled.change = paid - totals.total;
    totals.paid = payment.sums;
    totals.paid[0] -= settled.change;

    settled.items = shareOut(discounts_ - surcharges_ + payment.discount);
    for (Item& item : settled.items) {
        const auto rate = static_cast<std::int64_t>(tables.number(Tables::taxes, item.tax, 1));
        // The tax is contained in the sum, and the rate is in hundredths of a percent: 12000 at a
        // rate of 2000 holds 12000 × 2000 / 12000 = 2000.
        if (!item.taxSum) item.taxSum = portion(item.sum, rate, 10'000 + rate);
        settled.turnover.at(item.tax - 1) += item.sum;
        settled.taxes.at(item.tax - 1) += *item.taxSum;
        totals.taxes.at(item.tax - 1) += rate ? *item.taxSum : item.sum;
    }
    // One nonzero tax from the host replaces the whole set here, while settled.taxes keeps what
    // the items add up to.
    if (payment.taxes != decltype(payment.taxes){}) totals.taxes = payment.taxes;
    return settled;
}

}  // namespace emulator
