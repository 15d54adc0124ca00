// A shop that has switched everything on: copies in database and files, card payments, slips for
// the operator, the receipt export and automatic firmware updates. Together they must do what each
// does alone, and the host must notice none of them.

#include <fstream>
#include <sstream>

#include "automation/Host.h"
#include "emulator/DataOperator.h"
#include "emulator/HttpsServer.h"
#include "emulator/Receiver.h"
#include "emulator/till/Till.h"
#include "foundation/CodePage.h"
#include "foundation/StorageRoot.h"
#include "plugins/pinpad/CardTerminal.h"
#include "plugins/receipt_copy/CopyFixture.h"

using namespace talvex;
using namespace std::chrono_literals;
using emulator::Fault;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

constexpr CURRENCY price = {1'000'000};

class ShopThreads : public Host {
  protected:
    ShopThreads() { receiver.open(); }

    void switchOn() {
        changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
            const auto values = [&](const std::string& plugin) -> auto& {
                return root.make("SOFTWARE\\Veltaria\\Talvex\\" + plugin).values;
            };
            values("DBPlugin") = {{"EnabledDB", 1}, {"EnabledTxt", 1}};
            values("OFDYASLIPPlugin") = {
                {"Enabled", 1}, {"Host", "127.0.0.1"}, {"Port", ofd.port()}, {"Timeout", 2000}};
            values("PinpadOrvikPlugin") = {
                {"Enabled", 1}, {"Host", terminal.address()}, {"TransactionTimeout", 2000}};
        });
        driver = createDriver();
        driver->Set_CashControlHost(String("127.0.0.1").get());
        driver->Set_CashControlPort(String(receiver.port()).get());
        driver->Set_CashControlEnabled(VARIANT_TRUE);
        driver->Set_FWUpdateServerURL(String(updates.url()).get());
        driver->Set_FWUpdateEnabled(VARIANT_TRUE);
    }

    void arrive() {
        connectTo(port);
        driver->Set_AutoOpenSession(VARIANT_FALSE);
        run(&ITalvex::Connect);
    }

    template <class Interface>
    void run(HRESULT (Interface::*method)(LONG*)) {
        ASSERT_EQ(call(method), 0) << resultText();
        seen.push_back(properties());
    }

    template <class Interface>
    void sell(HRESULT (Interface::*method)(LONG*), const char* name) {
        driver->Set_StringForPrinting(String(name).get());
        driver->Set_Quantity(1);
        driver->Set_Price(price);
        driver->Set_Department(1);
        run(method);
    }
    LONG pay(CURRENCY cash, CURRENCY card = {}) {
        driver->Set_StringForPrinting(String("").get());
        driver->Set_Summ1(cash);
        driver->Set_Summ2(card);
        return call(&ITalvex::CloseCheck);
    }
    void print(const char* text) {
        driver->Set_StringForPrinting(String(text).get());
        run(&ITalvex::PrintString);
    }

    void day() {
        run(&ITalvex45::OpenSession);
        driver->Set_Summ1(price);
        run(&ITalvex::CashIncome);
        sell(&ITalvex::Sale, "Чай");
        EXPECT_EQ(pay({2'000'000}), 0) << resultText();
        seen.push_back(properties());
        sell(&ITalvex::ReturnSale, "Возврат");
        EXPECT_EQ(pay(price), 0) << resultText();
        seen.push_back(properties());
        print("ОБЪЯВЛЕНИЕ");
        run(&ITalvex::PrintReportWithoutCleaning);
        sell(&ITalvex::Sale, "Сыр");
        driver->Set_Summ1({});
        run(&ITalvex::CheckSubTotal);
        EXPECT_EQ(pay({}, price), 0) << resultText();
        seen.push_back(properties());
        run(&ITalvex::PrintReportWithCleaning);
    }

    std::string copies(const std::string& sql) {
        for (const auto& file :
             std::filesystem::directory_iterator(folder.path() / "user" / "Documents" / "DB"))
            if (file.path().extension() == ".db") return query(file.path(), sql);
        return "no database";
    }

    emulator::Till till{device};
    CardTerminal terminal;
    emulator::DataOperator ofd;
    emulator::Receiver receiver;
    emulator::HttpsServer updates{{}, [](const emulator::HttpRequest&) -> std::string {
                                      return "200 OK\n\n{\"update_available\": false}";
                                  }};
    const int port = device.listen();
    std::vector<std::string> seen;
};

// Each command costs a real register 10 to 50 ms, and the cashier waits for all of them.
TEST_F(ShopThreads, AskLittleOfTheRegister) {
    switchOn();
    driver->Set_FWUpdateEnabled(VARIANT_FALSE);
    arrive();
    run(&ITalvex45::OpenSession);
    sell(&ITalvex::Sale, "Чай");  // whatever is asked for once
    EXPECT_EQ(pay(price), 0);
    const auto count = [&](const char* what, std::size_t most, auto work) {
        device.takeCommands();
        work();
        const auto commands = device.takeCommands();
        std::string text;
        for (const std::string& command : commands) text += command.substr(0, 20) + "\n";
        EXPECT_LE(commands.size(), most) << what << ":\n" << text;
    };
    count("first item", 5, [&] { sell(&ITalvex::Sale, "Чай"); });
    // By the last document it finds one that is closed without an answer.
    count("cash closing", 5, [&] { EXPECT_EQ(pay(price), 0); });
    count("X report", 49, [&] { run(&ITalvex::PrintReportWithoutCleaning); });
    count("Z report", 53, [&] { run(&ITalvex::PrintReportWithCleaning); });
}

TEST_F(ShopThreads, HostNoticesNothing) {
    arrive();
    day();
    const auto alone = std::exchange(seen, {});
    emulator::Till nextTill(device);
    switchOn();
    arrive();
    day();
    ASSERT_EQ(seen.size(), alone.size());
    for (std::size_t i = 0; i < alone.size(); ++i) {
        std::istringstream before(alone[i]), now(seen[i]);
        for (std::string value, other; std::getline(before, value) && std::getline(now, other);) {
            // Settings of this test, and what the register last measured.
            const bool mayDiffer =
                value.starts_with("FWUpdate") || value.find("Voltage") != value.npos;
            EXPECT_TRUE(mayDiffer || other == value) << value << ", " << other << " after " << i;
        }
    }
}

TEST_F(ShopThreads, EachStepIsToldOnce) {
    switchOn();
    driver->Set_ccUseTextAsWareName(VARIANT_TRUE);
    driver->Set_ccWareNameLineNumber(1);
    arrive();
    run(&ITalvex45::OpenSession);
    sell(&ITalvex::Sale, "Чай");
    EXPECT_EQ(pay({}, price), 0) << resultText();
    print("Сыр");
    sell(&ITalvex::Sale, "Товар");
    std::string events;
    std::vector<std::string> frames = receiver.frames(13);
    for (const std::string& frame : frames) events += frame.substr(6, 4) + " ";
    EXPECT_EQ(events, "1001 2000 2002 2018 2024 2022 2025 2001 9001 9001 9001 2000 2002 ");
    EXPECT_THAT(frames.back(), HasSubstr("Сыр")) << "not a line of the card's slip";
}

TEST_F(ShopThreads, ARefusedCardTakesNothingFromTheSlip) {
    switchOn();
    arrive();
    run(&ITalvex45::OpenSession);
    sell(&ITalvex::Sale, "Чай");
    print("КУПОН");
    device.answer("85", "85 4A", 1);
    EXPECT_EQ(pay(price), 0x4A);
    terminal.refuse("04 00 F1 03 00 01", "02 00 00 10");
    EXPECT_EQ(pay({}, price), -8);
    EXPECT_EQ(pay(price), 0) << resultText();
    driver = {};
    ASSERT_EQ(ofd.messages().size(), 1) << "sent before the driver is gone";
    EXPECT_THAT(decode(ofd.messages()[0], CodePage::Dos866), HasSubstr("КУПОН"));
}

TEST_F(ShopThreads, ReprintsAreNoNewDocuments) {
    switchOn();
    arrive();
    run(&ITalvex45::OpenSession);
    sell(&ITalvex::Sale, "Чай");
    EXPECT_EQ(pay(price), 0) << resultText();
    driver->Set_DocumentNumber(static_cast<LONG>(till.documents().back().number));
    run(&ITalvex48::DBPrintDocument);
    print("СЛИП");
    driver = {};
    EXPECT_EQ(copies("select rectype from receipts"), "5\n1\n14\n");
    ASSERT_EQ(ofd.messages().size(), 1);
    EXPECT_THAT(decode(ofd.messages()[0], CodePage::Dos866),
                AllOf(HasSubstr("СЛИП"), Not(HasSubstr("Чай"))));
}

// Wherever the line breaks while a receipt is made, and whoever is speaking then.
TEST_F(ShopThreads, ABrokenLineNeitherLosesNorDoublesAnything) {
    switchOn();
    arrive();
    terminal.answerAtOnce();
    driver->Set_UseCommandTimeout(VARIANT_TRUE);
    driver->Set_CommandTimeout(300);
    driver->Set_Timeout(100);
    run(&ITalvex45::OpenSession);
    const auto isOpen = [&] {
        while (call(&ITalvex::GetECRStatus) < 0) {
        }
        return driver.get(&ITalvex::Get_ECRMode) == 8;
    };
    constexpr const char* commands[] = {"80", "89", "11", "85", "1F", "FF 01", "2F", "10", "53"};
    for (const char* command : commands) {
        SCOPED_TRACE(command);
        device.misbehave(command, Fault::Cut, 2);
        driver->Set_StringForPrinting(String("Чай").get());
        driver->Set_Quantity(1);
        driver->Set_Price(price);
        while (call(&ITalvex::Sale) < 0 && !isOpen()) {
        }
        while (pay({}, price) < 0 && isOpen()) {
        }
    }
    constexpr std::size_t sold = std::size(commands);
    EXPECT_EQ(till.documents().size(), sold + 2) << "registration, the shift's opening, receipts";
    EXPECT_EQ(terminal.ledger().size(), sold);
    driver = {};
    EXPECT_EQ(copies("select group_concat(fdnumber, ' ') from receipts where rectype=1"),
              "3 4 5 6 7 8 9 10 11\n");
    EXPECT_EQ(copies("select length(rectext) from receipts order by id desc limit 1"), "6\n")
        << "a slip that was printed is not printed anew";
    std::string slips;
    for (const auto& message : ofd.messages()) slips += std::to_string(message[38]) + " ";
    EXPECT_EQ(slips, "3 4 5 6 7 8 9 10 11 ");
}

TEST_F(ShopThreads, TheCardsSlipWaitsForNewPaper) {
    switchOn();
    arrive();
    run(&ITalvex45::OpenSession);
    sell(&ITalvex::Sale, "Чай");
    till.runOutOfPaper();
    EXPECT_EQ(pay({}, price), 0) << resultText();
    till.loadPaper();
    EXPECT_THAT(till.tape(), Not(HasSubstr("A\nB\n")));
    run(&ITalvex::ContinuePrint);
    run(&ITalvex::GetECRStatus);
    const std::string tape = till.tape();
    EXPECT_THAT(tape, HasSubstr("A\nB\n"));
    EXPECT_EQ(tape.find("A\nB\n"), tape.rfind("A\nB\n")) << "once";
    driver = {};
    EXPECT_EQ(ofd.messages().size(), 1);
}

TEST_F(ShopThreads, SilentServicesAndAMissingFolderHoldNobodyUp) {
    ofd.behave(emulator::Manner::Silent);
    std::filesystem::create_directories(folder.path() / "user");
    std::ofstream(folder.path() / "user" / "Documents") << "in the way";
    const Path log = folder.path() / "log.txt";
    switchOn();
    driver->Set_ComLogFile(String(log.string()).get());
    driver->Set_LogOn(VARIANT_TRUE);
    driver->Set_FWUpdateServerURL(String("http://me:geheim@127.0.0.1:9/").get());
    arrive();
    const auto start = std::chrono::steady_clock::now();
    day();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s) << "on a busy machine";
    const auto end = std::chrono::steady_clock::now();
    driver = {};
    EXPECT_LT(std::chrono::steady_clock::now() - end, 5s);
    std::istringstream lines(std::string(charactersOf(readFile(log))));
    int errors = 0;
    for (std::string line; std::getline(lines, line);) {
        errors += line.find("[ERROR]") != line.npos;
        EXPECT_THAT(line, Not(HasSubstr("geheim")));
    }
    EXPECT_LT(errors, 30) << "one for each document and place, and what is lost in the end";
}

}  // namespace
