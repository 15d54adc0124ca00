// A whole day at a till, driven as a shop's program would: through the public members, with a line
// that fails now and then. What the register counted in the evening must be what was sold.

#include <functional>

#include "Host.h"
#include "emulator/till/Till.h"

using namespace talvex;
using emulator::Fault;

namespace {

// CURRENCY counts ten-thousandths. Half a kopeck is added before the cast cuts the fraction off,
// so a double that lies just under its amount still comes out whole: 20.10 gives 2010 kopecks and
// then 201000. This holds for amounts not below zero.
constexpr CURRENCY roubles(double amount) {
    return {static_cast<std::int64_t>(amount * 100 + 0.5) * 100};
}

// Each step that moves money goes through carryOut() with a question that tells whether the
// register has already done it: the subtotal for items and discounts, the mode for a closing, the
// drawer's counter for cash. live() is the day itself, and the tests differ in how the line
// behaves and who watches.
class Day : public Host {
  protected:
    Day() { arrive(); }

    void arrive() {
        driver = createDriver();
        connectTo(port);
        driver->Set_AutoOpenSession(VARIANT_FALSE);
    }

    // After a failure of the line the program asks the register whether the thing was done, and
    // does it again only when it was not. The question changes properties, so they are set each
    // time.
    template <class Interface>
    void carryOut(HRESULT (Interface::*method)(LONG*), const std::function<void()>& prepare,
                  const std::function<bool()>& isDone) {
        // Zero is success. A negative result leaves it open whether the register acted, so
        // isDone() decides, and a thing that was done returns here without being counted in
        // failures. A positive result ends the attempts as a test failure, because repeating would
        // not help.
        for (int attempt = 0; attempt < 5; ++attempt) {
            prepare();
            const LONG result = call(method);
            if (result == 0 || (result < 0 && isDone())) return;
            ASSERT_LT(result, 0) << resultText();
            ++failures;
        }
        FAIL() << "the line never recovered";
    }

    // Money register `number`, in kopecks, as the host reads it.
    std::int64_t counter(int number) {
        // Reading moves no money, so it is simply repeated until an answer comes.
        driver->Set_RegisterNumber(number);
        while (call(&ITalvex::GetCashReg) < 0) ++failures;
        CURRENCY value = {};
        driver->Get_ContentsOfCashRegister(&value);
        // From ten-thousandths to kopecks: 1284 roubles come as 12840000 and leave as 128400.
        return value.int64 / 100;
    }

    bool receiptIsOpen() {
        while (call(&ITalvex::GetECRStatus) < 0) ++failures;
        return driver.get(&ITalvex::Get_ECRMode) == 8;
    }

    // Without an open receipt the answer is 0. When the first item of a receipt never arrived, 0
    // differs from its expected total and the item is sent again.
    std::int64_t subtotal() {
        if (!receiptIsOpen()) return 0;
        while (call(&ITalvex::CheckSubTotal) < 0) ++failures;
        CURRENCY sum = {};
        driver->Get_Summ1(&sum);
        return sum.int64 / 100;
    }

    // `totalAfter` is the whole receipt in kopecks with this item in it, so it must differ from
    // the total before, or a lost item would pass for a sold one.
    template <class Interface>
    void item(HRESULT (Interface::*method)(LONG*), const char* name, double quantity, double price,
              std::int64_t totalAfter) {
        const auto prepare = [&] {
            driver->Set_StringForPrinting(String(name).get());
            driver->Set_Quantity(quantity);
            driver->Set_Price(roubles(price));
            driver->Set_Department(1);
        };
        carryOut(method, prepare, [&] { return subtotal() == totalAfter; });
    }

    void discount(double sum, std::int64_t totalAfter) {
        carryOut(
            &ITalvex::Discount, [&] { driver->Set_Summ1(roubles(sum)); },
            [&] { return subtotal() == totalAfter; });
    }

    // The receipt must be open beforehand, since a closed one is taken as proof of payment.
    void pay(double cash) {
        carryOut(
            &ITalvex::CloseCheck, [&] { driver->Set_Summ1(roubles(cash)); },
            [&] { return !receiptIsOpen(); });
        if (watches) seen.push_back(properties());
    }

    // `inDrawerAfter` is the drawer's content in kopecks after the movement, not the sum moved.
    template <class Interface>
    void cash(HRESULT (Interface::*method)(LONG*), double sum, std::int64_t inDrawerAfter) {
        carryOut(
            method, [&] { driver->Set_Summ1(roubles(sum)); },
            [&] { return counter(241) == inDrawerAfter; });
    }

    // Forty receipts of 24.11 and four returns of 20.10.
    void sell() {
        for (int i = 1; i <= 40; ++i) {
            item(&ITalvex::Sale, "Хлеб", 2, 10.05, 2010);
            // 1.5 x 3.34 is 5.01, so 2010 becomes 2511, and the discount of one rouble leaves
            // 2411.
            item(&ITalvex::Sale, "Сыр", 1.5, 3.34, 2511);
            discount(1, 2411);
            pay(30);
            // Only receipts 10, 20, 30 and 40 are followed by a return.
            if (i % 10) continue;
            item(&ITalvex::ReturnSale, "Хлеб", 2, 10.05, 2010);
            pay(20.10);
        }
    }

    void live() {
        // The till lasts for one call, and the sums below are those of a single day however often
        // live() runs.
        emulator::Till till(device);
        EXPECT_EQ(call(&ITalvex::Connect), 0) << resultText();
        EXPECT_EQ(call(&ITalvex45::OpenSession), 0) << resultText();
        cash(&ITalvex::CashIncome, 500, 50'000);
        sell();
        cash(&ITalvex::CashOutcome, 100, 128'400);

        EXPECT_EQ(till.money(241), 128'400) << "in the drawer: 500 + 40 x 24.11 - 4 x 20.10 - 100";
        EXPECT_EQ(till.money(193), 96'440) << "paid for sales";
        EXPECT_EQ(till.money(195), 8'040) << "paid back";
        EXPECT_EQ(till.money(185), 4'000) << "discounts";
        EXPECT_EQ(counter(241), 128'400) << "what the host reads";

        EXPECT_EQ(call(&ITalvex::PrintReportWithCleaning), 0) << resultText();
        EXPECT_EQ(call(&ITalvex::GetECRStatus), 0);
        EXPECT_EQ(driver.get(&ITalvex::Get_ECRMode), 4) << "the shift is closed";
        EXPECT_THAT(till.tape(), testing::HasSubstr("Сыр"));
    }

    // Set before the constructor's body runs, where arrive() already needs it.
    const int port = device.listen();
    int failures = 0;
    bool watches = false;
    std::vector<std::string> seen;
};

TEST_F(Day, AddsUp) {
    live();
    EXPECT_EQ(failures, 0);
}

TEST_F(Day, AddsUpOnALineThatFails) {
    driver->Set_UseCommandTimeout(VARIANT_TRUE);
    // Short waits, in place of the 2000 of connectTo(), keep the many lost answers from making the
    // day long.
    driver->Set_CommandTimeout(100);
    driver->Set_Timeout(40);
    // Executed but never told, never received, and answered late, for all that moves money.
    for (const char* command : {"80", "82", "85", "86", "50", "51"}) {
        // 82, 50 and 51 get one fault of each kind, the others four. For those the last arguments
        // are 5, 12, 19, 26 for Cut, 8, 15, 22, 29 for Deaf and 6, 13, 20, 27 for LoseAnswer, so
        // no two coincide.
        const bool rare = command[0] == '5' || command[1] == '2';
        for (int i = 0; i < (rare ? 1 : 4); ++i) {
            device.misbehave(command, Fault::Cut, i, rare ? 1 : 5 + 7 * i);
            device.misbehave(command, Fault::Deaf, 0, rare ? 2 : 8 + 7 * i);
            device.misbehave(command, Fault::LoseAnswer, 0, rare ? 3 : 6 + 7 * i);
        }
    }
    live();
    EXPECT_GT(failures, 5) << "the line did not fail";
}

TEST_F(Day, IsTheSameForTheHostWhileAVideoSystemWatches) {
    watches = true;
    live();
    // The exchange also empties `seen` for the first watched day.
    const std::vector<std::string> alone = std::exchange(seen, {});
    for (const LONG protocol : {0, 1, 2}) {
        // A new object, so that no property is left over from the day before.
        arrive();
        driver->Set_CashControlEnabled(VARIANT_TRUE);
        driver->Set_ccProtocol(static_cast<TCashControlProtocol>(protocol));
        live();
        ASSERT_EQ(seen.size(), alone.size());
        // Each entry is the full list of properties after one closing. properties() leaves out the
        // export's own settings, which do differ here.
        for (std::size_t i = 0; i < alone.size(); ++i) ASSERT_EQ(seen[i], alone[i]) << i;
        seen.clear();
    }
}

}  // namespace
