// Every kind of host at a payment terminal: how often the customer is asked for his card, and what
// the cashier is told.

#include <fmt/format.h>

#include <nlohmann/json.hpp>

#include "onec/DeviceFixture.h"
#include "onec/Shop.h"
#include "platform/SettingsStore.h"
#include "plugins/pinpad/CardTerminal.h"

namespace {

// How a host sells: by single calls of the driver, by the steps of a 1C receipt, or by handing
// over the whole receipt at once. The order matters, since the value is the index into the stories
// of AreAskedForOnce.
enum class Way { Calls, Steps, Whole };

struct Kind {
    std::string name, progID;
    Way way;

    friend void PrintTo(const Kind& kind, std::ostream* stream) { *stream << kind.name; }
};
// An empty progID means the driver itself, without a 1C object. The order counts: the names below
// take the first three by index, and CardsOf1C runs with everything from the third on.
const Kind kinds[] = {
    {"Calls", "", Way::Calls},
    {"Declarative", "", Way::Whole},
    {"Standard10", "Addin.VXTalvex1C", Way::Steps},
    {"Standard11", "Addin.VXTalvex1C11", Way::Steps},
    {"Standard17", "Addin.VXTalvex1C17", Way::Whole},
    {"Standard22", "Addin.VXTalvex1C22", Way::Whole},
    {"Standard3", "Addin.VXTalvex1C30", Way::Whole},
};
const Kind &calls = kinds[0], &declarative = kinds[1], &standard10 = kinds[2];

// A shop with a card terminal, at which one program after another sells the same ten roubles.
// start() replaces the program, sell() makes one attempt, and sellUntilSold() repeats it as a
// cashier would. The driver's notes about payments lie in a folder, so the tests play a killed
// program by copying them to kept in the middle of a sale and putting them back before the next
// start.
class Cards : public Shop, public testing::WithParamInterface<Kind> {
  protected:
    Cards() {
        changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
            root.make("SOFTWARE\\Veltaria\\Talvex\\PinpadOrvikPlugin").values = {
                {"Enabled", 1}, {"Host", terminal.address()}, {"TransactionTimeout", 2000}};
        });
        terminal.answerAtOnce();
        array.elements[12] = array.elements[13] = Variant("");
        // The plain driver opens the shift for all kinds. The tests then put their own program in
        // its place.
        start(calls);
        EXPECT_EQ(driver.run(&ITalvex49::OpenSession), 0);
    }

    // A new program in the place of the last one.
    void start(const Kind& next) {
        using I = ITalvex49;
        kind = next, driver = {}, object.reset();
        if (kind.progID.empty()) {
            driver = createDriver();
            driver.set(&I::Set_ConnectionType, 6);
            driver.set(&I::Set_UseIPAddress, true);
            driver.set(&I::Set_IPAddress, "127.0.0.1");
            driver.set(&I::Set_TCPPort, port);
            driver.set(&I::Set_Timeout, 2000);
            return;
        }
        object.emplace(kind.progID.c_str());
        if (kind.name == "Standard10") return void(id = open(*object));
        const std::pair<const char*, std::string> settings[] = {
            {"ConnectionType", "6"}, {"Baudrate", "115200"},     {"Timeout", "2000"},
            {"AdminPassword", "30"}, {"IPAddress", "127.0.0.1"}, {"TCPPort", std::to_string(port)},
            {"UserPassword", "30"}};
        for (const auto& [name, value] : settings)
            object->call("УстановитьПараметр", {Variant(name), Variant(value)});
        // The parameters have to be set before this. The call gives back the id in its argument,
        // and run() puts it in front of its own arguments. A failed ASSERT leaves only start(),
        // not the test.
        ASSERT_EQ(object->call("Подключить", {Variant()}), "True") << object->lastError();
        id = object->out[0];
    }

    // Rings up ten roubles from the start. Gives what the cashier reads when that fails.
    std::string sell(int card = 10) {
        if (object) return kind.way == Way::Steps ? sellInSteps(card) : sellWhole(card);
        using I = ITalvex49;
        LONG code = 0;
        if (kind.way == Way::Whole) {
            driver.set(&I::Set_DeclarativeInput,
                       fmt::format(R"({{"operation_type":"in","tax_system_type":1,"total_cash":{},)"
                                   R"("total_cashless":{},"items":[{{"name":"Чай","price":10,)"
                                   R"("quantity":1,"vat_type":1}}]}})",
                                   10 - card, card));
            code = driver.run(&I::RenderDeclarativeDocument);
        } else {
            // After a fault the register may not answer yet, and a negative code means asking
            // again. A receipt that the last attempt left open is cancelled, so that each attempt
            // rings up the sale from the beginning.
            while (driver.run(&I::GetECRStatus) < 0) {
            }
            if (driver.get(&I::Get_ECRMode) == 8) {
                EXPECT_EQ(driver.run(&I::CancelCheck), 0);
            }
            driver.set(&I::Set_Quantity, 1);
            // CURRENCY counts ten-thousandths, so 100'000 is 10 roubles. With a card of 7, Summ1
            // becomes 30'000 and Summ2 70'000.
            driver.set(&I::Set_Price, CURRENCY{100'000});
            EXPECT_EQ(driver.run(&I::Sale), 0);
            driver.set(&I::Set_Summ1, CURRENCY{(10 - card) * 10'000});
            driver.set(&I::Set_Summ2, CURRENCY{card * 10'000});
            code = driver.run(&I::CloseCheck);
        }
        return code == 0 ? "" : driver.get(&I::Get_ResultCodeDescription);
    }

    // Until it is sold: what the cashier is told, and how often the card has been asked for by
    // then.
    std::string sellUntilSold() {
        const int before = terminal.asked();
        const auto documents = till.documents().size();
        std::string story;
        // Gives up after four attempts. The number behind each word counts the requests for a card
        // since the start: in "failed 1, warned 1, sold 2" the second attempt stops with a warning
        // before it asks, and the third asks again.
        for (int time = 0; time < 4; ++time) {
            const std::string told = sell();
            const auto says = [&](const char* text) { return told.find(text) != told.npos; };
            story += fmt::format("{} {}",
                                 told.empty()                           ? "sold"
                                 : says("Pinpad error: 1000")           ? "declined"
                                 : says("Проверьте, списаны ли деньги") ? "warned"
                                                                        : "failed",
                                 terminal.asked() - before);
            if (told.empty()) break;
            story += ", ";
            // A decline holds for one attempt, and the next card is good.
            terminal.declineCard(false);
        }
        // However many attempts it took, exactly one document may have been added.
        EXPECT_EQ(till.documents().size(), documents + 1) << story;
        return story;
    }

    static void copy(const std::filesystem::path& from, const std::filesystem::path& to) {
        // Clears the target first, so that no note of another moment stays among the copied ones.
        std::filesystem::remove_all(to);
        std::filesystem::copy(from, to, std::filesystem::copy_options::recursive);
    }

    const std::filesystem::path notes = folder.path() / "user/Pinpad",
                                kept = folder.path() / "kept";
    CardTerminal terminal;

  private:
    std::string run(const char* name, std::vector<Variant> arguments) {
        arguments.insert(arguments.begin(), Variant(id));
        return object->call(name, arguments) == "True" ? "" : object->lastError();
    }

    std::string sellInSteps(double card) {
        const Variant yes(true), none, ten(10.0), zero(0.0);
        EXPECT_EQ(run("ОткрытьЧек", {yes, Variant(false), yes, none, none}), "");
        EXPECT_EQ(run("НапечататьФискСтроку",
                      {Variant("Чай"), Variant(1.0), ten, ten, Variant(LONG{1}), zero}),
                  "");
        std::vector sums = {Variant(10 - card), Variant(card), zero};
        if (kind.name == "Standard11") sums.push_back(zero);
        return run("ЗакрытьЧек", sums);
    }

    std::string sellWhole(int card) {
        const Variant package(fmt::format(
            "<CheckPackage><Parameters PaymentType=\"1\" OperationType=\"1\" TaxVariant=\"0\" "
            "TaxationSystem=\"0\" CashierName=\"Иванова\"/><Positions><FiscalString Name=\"Чай\" "
            "Quantity=\"1\" Price=\"10\" Amount=\"10\" PriceWithDiscount=\"10\" "
            "SumWithDiscount=\"10\" AmountWithDiscount=\"10\" Tax=\"20\" VATRate=\"20\" "
            "Department=\"1\"/></Positions><Payments Cash=\"{0}\" CashLessType1=\"{1}\" "
            "ElectronicPayment=\"{1}\" AdvancePayment=\"0\" PrePayment=\"0\" PostPayment=\"0\" "
            "Barter=\"0\" Credit=\"0\" CashProvision=\"0\"/></CheckPackage>",
            10 - card, card));
        std::vector arguments = {Variant(false), package, Variant()};
        // With the id that run() adds, Standard3 passes four arguments, Standard22 seven and
        // Standard17 eight, with the cashier's name right behind the id. The places that resize()
        // adds stay empty.
        if (kind.name != "Standard3") arguments.resize(6);
        if (kind.name == "Standard17") arguments.insert(arguments.begin(), Variant("Иванова"));
        return run("СформироватьЧек", arguments);
    }

    Kind kind;
    Ptr<ITalvex49> driver;
    std::optional<Object1C> object;
    std::string id;
};

TEST_P(Cards, AreAskedForOnce) {
    const auto restartTerminal = [&] {
        terminal.cutBehindCharge();
        terminal.whileCardPays([&] { terminal.reset(); });
    };
    // In "failed 1, sold 1" the second attempt uses the payment of the first and leaves the card
    // alone. The restart of the terminal stands here twice, as the very first payment and again
    // after others.
    const struct {
        const char* name;
        std::function<void()> happens;
        std::array<const char*, 3> stories;  // by the host's way
    } rows[] = {
        {"the terminal restarts in its first payment",
         restartTerminal,
         {"failed 1, warned 1, sold 2", "warned 1, sold 2", "warned 1, sold 2"}},
        {"a sale", [] {}, {"sold 1", "sold 1", "sold 1"}},
        {"a declined card",
         [&] { terminal.declineCard(true); },
         {"declined 1, sold 2", "declined 1, sold 2", "declined 1, sold 2"}},
        {"the terminal restarts",
         restartTerminal,
         {"failed 1, warned 1, sold 2", "warned 1, sold 2", "warned 1, sold 2"}},
        {"the terminal's line is cut",
         [&] { terminal.cutBehindCharge(); },
         {"failed 1, warned 1, sold 2", "sold 1", "sold 1"}},
        {"the closing never arrives",
         [&] { terminal.whileCardPays([&] { device.misbehave("", emulator::Fault::Deaf); }); },
         {"failed 1, sold 2", "sold 1", "sold 1"}},
        {"the register restarts",
         [&] { terminal.whileCardPays([&] { till.loseReceipt(), device.disconnectAll(); }); },
         {"failed 1, warned 1, sold 2", "failed 1, warned 1, sold 2", "failed 1, sold 1"}},
        {"the register restarts, and the line stands",
         [&] { terminal.whileCardPays([&] { till.loseReceipt(); }); },
         {"failed 1, warned 1, sold 2", "failed 1, warned 1, sold 2", "failed 1, sold 1"}},
    };
    start(GetParam());
    for (const auto& [name, happens, stories] : rows) {
        // This only prepares the fault, which strikes in the sale that follows. One program goes
        // through all rows, so each story also depends on the row before having left nothing owed.
        happens();
        EXPECT_EQ(sellUntilSold(), stories[static_cast<int>(GetParam().way)]) << name;
    }
}

// What the program has noted by then is what the next one finds.
TEST_P(Cards, ThatHavePaidAKilledProgramAreToldOnce) {
    enum Moment { WhilePaying, WhenPaid, WithTheRegister, WhileDeclining };
    for (const Moment moment : {WhilePaying, WhenPaid, WithTheRegister, WhileDeclining}) {
        SCOPED_TRACE(moment);
        // The program to be killed is a standard10 whatever the parameter, so each kind also has
        // to understand the notes that another has left.
        start(standard10);
        terminal.declineCard(moment == WhileDeclining);
        terminal.whileCardPays([&] { copy(notes, kept); });
        // Where the card pays, an error in answer to 85 makes the sale fail after the payment.
        if (moment != WhileDeclining) device.answer("85", "85 6B", 1);
        EXPECT_NE(sell(), "");
        terminal.declineCard(false);
        // Without this, the notes are those of a program that has seen its sale fail. Putting back
        // the copy gives those of one that was killed while the card was paying.
        if (moment != WhenPaid) copy(kept, notes);
        if (moment == WithTheRegister) {
            till.loseReceipt();
            device.execute(emulator::fromHex("40 1E 00 00 00"));  // the next number is another
        }
        start(GetParam());
        EXPECT_EQ(sell(0), "") << "in cash";
        // The 0 means that the warning comes before the card is asked for. The cash sale above has
        // passed without it, and the sale below shows that it is not given twice.
        EXPECT_EQ(sellUntilSold(), moment == WhileDeclining ? "sold 1" : "warned 0, sold 1");
        EXPECT_EQ(sellUntilSold(), "sold 1");
    }
}

TEST_P(Cards, ThatHavePaidForAWholeReceiptOfAKilledProgramAreToldOnce) {
    const bool isWhole = GetParam().way == Way::Whole;
    const char* const warned = "warned 0, sold 1";
    enum Payment { Taken, Declined, TakenAndClosed };
    // The limit is ten minutes: a payment of ten roubles that is 9 minutes old is used up by the
    // next whole receipt, hence "sold 0", while one of 10 minutes only brings the warning. A
    // payment of 7 does not fit a sale of ten, even when it is fresh.
    const struct {
        const char* name;
        int card;  // the next customer pays ten
        int minutes;
        Payment payment;
        const char* story;
    } rows[] = {
        {"the sale is repeated in time", 10, 9, Taken, isWhole ? "sold 0" : warned},
        {"ten minutes have passed", 10, 10, Taken, warned},
        {"another customer comes first", 7, 0, Taken, warned},
        {"the card was declined", 7, 0, Declined, "sold 1"},
        {"the receipt was closed, and then the shift", 7, 0, TakenAndClosed, "sold 1"},
    };
    const auto file = notes / "receipt-345678.json";
    // Copies the notes at the first piece on the line after the payment, when they already say
    // that it is done. The flag keeps later pieces from copying over them.
    const auto keepAtNextCommand = [&] {
        device.onPiece([&, isKept = false](const std::string&) mutable {
            if (!std::exchange(isKept, true)) copy(notes, kept);
        });
    };
    for (const auto& [name, card, minutes, payment, story] : rows) {
        SCOPED_TRACE(name);
        const bool isClosed = payment == TakenAndClosed;
        std::filesystem::remove(file);  // with what the last row's program is owed
        // The killed program sells a whole receipt in each case, so the hosts of the other ways
        // meet a payment that they cannot take over.
        start(isWhole ? GetParam() : declarative);
        terminal.declineCard(payment == Declined);
        terminal.whileCardPays([&] {
            if (isClosed) return keepAtNextCommand();
            copy(notes, kept);
            till.loseReceipt();
        });
        EXPECT_EQ(sell(card).empty(), isClosed);
        terminal.declineCard(false);
        copy(kept, notes);
        // The age is set by rewriting when the payment started: 9 minutes become 540 seconds ago.
        // Both streams are temporaries, so the file is closed before it is written again, and
        // complete before the next program starts.
        auto noted = nlohmann::json::parse(std::ifstream(file));
        auto& paid = noted["payments"].at(0);
        EXPECT_EQ(paid["isDone"], isClosed);
        paid["startedAt"] = std::time(nullptr) - minutes * 60;
        std::ofstream(file) << noted;
        if (isClosed)
            for (const char* command : {"41 1E 00 00 00", "E0 1E 00 00 00"})
                device.execute(emulator::fromHex(command));

        start(GetParam());
        // A cash sale in between does not use up the payment: the row of 9 minutes still ends in
        // "sold 0" for a whole receipt.
        if (!isClosed) {
            EXPECT_EQ(sell(0), "") << "in cash";
        }
        EXPECT_EQ(sellUntilSold(), story);
        EXPECT_EQ(sellUntilSold(), "sold 1");
    }
}

INSTANTIATE_TEST_SUITE_P(Of, Cards, testing::ValuesIn(kinds),
                         [](const auto& kind) { return kind.param.name; });

// Whose programs cancel what the register refuses to close.
using CardsOf1C = Cards;

TEST_P(CardsOf1C, HavePaidForAReceiptThatAwaitsPaper) {
    const auto file = notes / "receipt-345678.json";
    start(GetParam());
    for (const bool arrives : {true, false}) {
        SCOPED_TRACE(arrives ? "the closing is refused" : "the closing never arrives");
        // Lives outside the callback, which would otherwise join the cashier while the card is
        // still paying. Being inside the loop, it is joined before the next round begins.
        std::jthread cashier;
        terminal.whileCardPays([&] {
            till.runOutOfPaper();
            device.execute(emulator::fromHex("29 1E 00 00 00 02 01"));
            if (!arrives) device.misbehave("", emulator::Fault::Deaf);
            // Brings new paper when the driver has seen that it is missing, and waits. Meanwhile
            // the payment becomes ten minutes old.
            cashier = std::jthread([&, before = device.executed("10")] {
                while (device.executed("10") < before + 3) std::this_thread::yield();
                auto noted = nlohmann::json::parse(std::ifstream(file));
                noted["payments"].at(0)["startedAt"] = std::time(nullptr) - (9 * 60 + 55);
                std::ofstream(file) << noted;
                // 595 seconds and 6 more make 601, past the limit of 600. The driver is still in
                // the same sale, so the payment has to count and no warning may come.
                std::this_thread::sleep_for(std::chrono::seconds(6));
                till.loadPaper();
            });
        });
        EXPECT_EQ(sellUntilSold(), "sold 1");
    }
}

INSTANTIATE_TEST_SUITE_P(Of, CardsOf1C, testing::ValuesIn(kinds + 2, std::end(kinds)),
                         [](const auto& kind) { return kind.param.name; });

}  // namespace
