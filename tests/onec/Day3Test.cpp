// A day at a till of standard 3.x where everything that can go wrong does, and a cashier who does
// the same sale again whenever 1C says that it failed, at once or after the next customers. What 1C
// has booked is what the fiscal storage has signed.

#include <atomic>
#include <random>

#include "onec/DeviceFixture.h"
#include "onec/receipts/Receipts3.h"
#include "onec/shifts/Shifts3.h"
#include "onec/standards/Driver1Cst30.h"

using namespace talvex::standard3;
using emulator::Fault;
using emulator::Form;

namespace {

// The driver sells over TCP to an emulated register, for which somethingHappens() prepares faults
// drawn by luck(). The shift is opened before the first of them, and host sets the waits to 300 ms
// and less, so that many failures take little time.
class Day3 : public testing::Test {
  protected:
    Day3() {
        const std::pair<const char*, std::string> settings[] = {
            {"ConnectionType", "6"},
            {"ProtocolType", "0"},
            {"Timeout", "60"},
            {"IPAddress", "127.0.0.1"},
            {"AdminPassword", "30"},
            {"Baudrate", "115200"},
            {"TCPPort", std::to_string(device.listen())}};
        for (const auto& [name, value] : settings)
            driver.SetParameter(name, Variant(value.c_str()));
        EXPECT_TRUE(driver.Open(id)) << lastError();
        std::string state;
        EXPECT_TRUE(driver.Operate(id, [&](TDevice1C& register1) {
            OpenShift(register1,
                      "<InputParameters><Parameters CashierName=\"Иванова\"/></InputParameters>",
                      state);
        })) << lastError();
        // It comes back with the receipt or without.
        device.restartInto([this](emulator::Line& line) {
            // The first restart keeps the open receipt, the second loses it, and so on in turn, so
            // the driver can take neither for granted.
            if (++restarts % 2 == 0) till.loseReceipt();
            line.cut();
        });
    }

    // Gives 0 to sides - 1, so luck(8) == 0 is one chance in eight. All draws come from one
    // generator with a fixed seed, and one more call anywhere shifts everything that follows.
    int luck(int sides) { return std::uniform_int_distribution(0, sides - 1)(dice); }

    std::string lastError() {
        std::string text;
        driver.GetLastError(text);
        return text;
    }

    void somethingHappens() {
        // FF 78 stands here twice, so it is drawn in 2 cases of 13 and each other command in one.
        constexpr const char* commands[] = {"1E",    "1F",    "2E",    "8D",    "11",
                                            "10",    "50",    "FF 0C", "FF 46", "FF 4D",
                                            "FF 78", "FF 78", "FF 01"};
        const std::string command = commands[luck(std::size(commands))];
        switch (luck(8)) {
            case 0:
                return device.misbehave(command, Fault::Cut, luck(4));
            case 1:
                return device.misbehave(command, Fault::Damage);
            case 2:
                return device.misbehave(command, Fault::Deaf);
            case 3:
                return device.answer(command, command + " 33", 1);
            case 4:
                return device.answer(command, command + " 2F", 1);
            case 5:
                return device.answerAfterwards("FF 78", "FF 78 2F");
            case 6:  // and nobody can ask what became of it
                device.misbehave("FF 78", Fault::Cut);
                // The limit is drawn anew in each round. Question 2 is always cut, question 3 in
                // two cases of three, question 4 in one of three after that, and 5 never.
                for (int question = 2; question < 3 + luck(3); ++question)
                    device.misbehave("FF 01", Fault::Cut, 0, question);
                return;
            default:
                return;
        }
    }

    TestFolder folder;
    ImpatientHost host;
    emulator::Register device;
    emulator::Till till{device};
    TDriver1Cst30 driver;
    std::string id;
    std::atomic<int> restarts = 0;
    std::mt19937 dice{20240305};
};

TEST_F(Day3, EndsWithTheLedgerThatThe1CHas) {
    constexpr int lastCustomer = 60;
    // Enough for any luck: if all 61 customers returned three lines of 500 roubles, they would
    // take 91 500 of these 100 000.
    till.setMoney(241, 100'000'00);  // for returns
    // inLedger is the sale as the fiscal storage should hold it: the form, the type of operation
    // and the sum in kopecks. A return of 500 roubles ends in "2 50000".
    struct Sale {
        std::string package;
        bool isCorrection, isElectronic;
        std::string inLedger;
    };
    std::vector<Sale> waiting;
    std::vector<std::string> booked;
    int refusals = 0, deposits = 0;
    const auto putMoneyIn = [](TDevice1C& register1) {
        CashInOutcome(register1,
                      "<InputParameters><Parameters CashierName=\"Иванова\"/></InputParameters>",
                      1);
    };
    for (int customer = 0; customer <= lastCustomer; ++customer) {
        const bool isCorrection = luck(8) == 0, isReturn = luck(8) == 0;
        int total = 0;
        std::string lines;
        for (int line = luck(3); line >= 0; --line) {
            const int roubles = 1 + luck(500);
            total += roubles;
            lines += fmt::format(
                "<FiscalString Name=\"Товар {}\" Quantity=\"1\" PriceWithDiscount=\"{}\" "
                "AmountWithDiscount=\"{}\" VATRate=\"none\" CountryOfOrigin=\"643\"/>",
                customer, roubles, roubles);
        }
        const std::string package = fmt::format(
            "<CheckPackage><Parameters OperationType=\"{}\" TaxationSystem=\"0\" "
            "AdditionalAttribute=\"A\"><CorrectionData Number=\"17\" Date=\"2021-03-05T00:00:00\"/>"
            "</Parameters><Positions>{}</Positions><Payments Cash=\"{}\" ElectronicPayment=\"0\" "
            "PrePayment=\"0\" PostPayment=\"0\" Barter=\"0\"/></CheckPackage>",
            isReturn ? 2 : 1, lines, total);
        waiting.push_back(
            {package, isCorrection, luck(2) == 0,
             fmt::format("{} {} {}",
                         static_cast<int>(isCorrection ? Form::Correction : Form::Receipt),
                         isReturn ? 2 : 1, total * 100)});
        somethingHappens();
        // Up to two sales may wait while the next customers are served. The last customer leaves
        // none, so everything is sold in the end.
        const std::size_t mayWait = customer == lastCustomer ? 0 : luck(3);
        for (int attempt = 0; waiting.size() > mayWait; ++attempt) {
            ASSERT_LT(attempt, 50) << lastError();
            // Any waiting sale may be next, so a failed one is repeated at once or behind others.
            // It is booked only when the driver reports success, and before erase() makes this
            // iterator invalid.
            const auto sale = waiting.begin() + luck(static_cast<int>(waiting.size()));
            const auto sell = [&](TDevice1C& register1) {
                std::string answer;
                (sale->isCorrection ? ProcessCorrectionCheck : ProcessCheck)(
                    register1, sale->isElectronic, sale->package, answer);
            };
            if (driver.Operate(id, sell)) {
                booked.push_back(sale->inLedger);
                waiting.erase(sale);
                continue;
            }
            ++refusals;
            if (luck(3) == 0) deposits += driver.Operate(id, putMoneyIn);
            if (luck(2) == 0) somethingHappens();
        }
    }
    // The last deposit is repeated until it succeeds, which gives the + 1 below. Each one is a
    // rouble, or 100 kopecks, so a deposit that went in but was reported as failed, or the other
    // way round, spoils the sum.
    for (int attempt = 0; !driver.Operate(id, putMoneyIn); ++attempt)
        ASSERT_LT(attempt, 50) << lastError();
    EXPECT_EQ(till.money(242), (deposits + 1) * 100);
    std::vector<std::string> ledger;
    for (const emulator::Document& document : till.documents())
        if (document.form == Form::Receipt || document.form == Form::Correction)
            ledger.push_back(fmt::format("{} {} {}", static_cast<int>(document.form),
                                         document.content.part(1054).whole(),
                                         document.content.part(1020).whole()));
    // The order is free, but the number of equal entries is not: a sale that was signed twice, or
    // booked without being signed, fails here.
    EXPECT_THAT(ledger, testing::UnorderedElementsAreArray(booked));
    EXPECT_GT(refusals, 10) << "not much has gone wrong";
}

}  // namespace
