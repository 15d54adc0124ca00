// The card part of a receipt. What counts is the customer's money: one charge for each receipt that
// is closed, and none for any other.

#include <fstream>

#include "commands/PrinterFixture.h"
#include "commands/declarative/DeclarativeCheck.h"
#include "commands/sales/Sales.h"
#include "commands/shifts/Shifts.h"
#include "emulator/till/Till.h"
#include "foundation/CodePage.h"
#include "foundation/StorageRoot.h"
#include "plugins/pinpad/CardTerminal.h"
#include "plugins/pinpad/PinpadOrvikPlugin.h"

using namespace talvex;
using emulator::Fault;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

class Pinpad : public PrinterFixture {
  protected:
    Pinpad() {
        changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
            root.make("SOFTWARE\\Veltaria\\Talvex\\PinpadOrvikPlugin").values = {
                {"Enabled", 1}, {"Host", terminal.address()}, {"TransactionTimeout", 2000}};
        });
        printer.Plugins().Add(std::make_unique<TPinpadOrvikPlugin>(printer));
        shifts::OpenSession(printer);
        sell();
    }

    void sell() {
        printer.Quantity = 1;
        printer.Price = {12'345'600};
        printer.Department = 1;
        printer.Summ1 = {};
        ASSERT_EQ(sales::Sale(printer), 0) << printer.ResultCodeDescription;
        printer.Summ2 = {12'345'600};
    }
    int closed() { return device.executed("85"); }
    bool isOpen() { return printer.GetShortECRStatus() == 0 && printer.FECRMode == 8; }
    std::string logOfCancelling() {
        Logger().SetFileName(folder.path() / "log");
        Logger().SetEnabled(true);
        EXPECT_EQ(sales::CancelCheck(printer), 0) << printer.ResultCodeDescription;
        Logger().SetEnabled(false);
        return decode(readFile(folder.path() / "log"), CodePage::Windows1251);
    }

    const Path note = settingsFolder() / "Pinpad/receipt-345678.json";
    CardTerminal terminal;
    emulator::Till till{device};
};

constexpr auto charged = "01: 00 00 00 12 34 56";

TEST_F(Pinpad, ChargesBeforeTheReceiptClosesAndPrintsTheSlipAfter) {
    till.clearTape();
    ASSERT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(
        terminal.takeRequests(),
        ElementsAre("03 00 F0 07 00", "03 00 F0 09 00", "05 00 F1 05 00 06 43",
                    "09 00 F1 04 00 00 00 00 12 34 56", "04 00 F1 03 00 01", "03 00 F0 07 00",
                    "03 00 F0 07 00", "03 00 F0 08 00", "03 00 F0 09 00", "03 00 F0 0A 00"));
    EXPECT_THAT(till.tape(), HasSubstr("A\nB\n"));
    EXPECT_EQ(printer.Summ2.units, 12'345'600);

    sell();
    printer.Summ1 = std::exchange(printer.Summ2, {});
    ASSERT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.takeRequests(), IsEmpty());
}

// The register's subtotal does not know of it yet.
TEST_F(Pinpad, ChargesTheSurchargeOfTheReceipt) {
    printer.DiscountOnCheck = -5;
    printer.Summ2 = {12'962'900};
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre("01: 00 00 00 12 96 29"));
}

TEST_F(Pinpad, PrintsTheSlipWithItsEmptyLines) {
    terminal.refuse("03 00 F0 0A 00", "0A 00 00 00 41 0A 0A 42 0D 0A 0D 43");
    till.clearTape();
    ASSERT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(till.tape(), HasSubstr("A\n\nB\n\nC\n"));
}

TEST_F(Pinpad, RefusalLeavesTheReceiptOpen) {
    terminal.refuse("04 00 F1 03 00 01", "02 00 00 10");
    EXPECT_EQ(sales::CloseCheck(printer), -8);
    EXPECT_EQ(printer.ResultCodeDescription,
              "Pinpad error: 4096, Ошибка пинпада - отмена пользователем");
    EXPECT_EQ(closed(), 0);
    EXPECT_TRUE(isOpen());
    terminal.refuse("04 00 F1 03 00 01", "02 00 00 00");
    terminal.refuse("03 00 F0 08 00", "04 00 00 00 10 00");
    EXPECT_EQ(sales::CloseCheck(printer), -8);
    EXPECT_EQ(printer.ResultCodeDescription,
              "Pinpad error: 1000, Ошибка пинпада - Неизвестная ошибка, 03E8");
    EXPECT_EQ(closed(), 0);
}

TEST_F(Pinpad, ARepeatedCloseUsesThePayment) {
    device.answer("85", "85 4A", 1);
    EXPECT_GT(sales::CloseCheck(printer), 0);
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged));

    printer.Summ2 = {12'000'000};
    EXPECT_EQ(sales::CloseCheck(printer), -8);
    EXPECT_EQ(printer.ResultCodeDescription, "Pinpad: По этому чеку картой уже оплачено 1234.56");
    printer.Summ2 = {};
    printer.Summ1 = {12'345'600};
    EXPECT_EQ(sales::CloseCheck(printer), -8);

    printer.Summ1 = {};
    printer.Summ2 = {12'345'600};
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged));

    sell();
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged));
}

TEST_F(Pinpad, ALostAnswerChargesNobodyTwice) {
    device.misbehave("85", Fault::Cut);
    EXPECT_NE(sales::CloseCheck(printer), 0);
    sales::CloseCheck(printer);
    EXPECT_FALSE(isOpen());
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged));
    sell();
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged));
}

// Each takes every fourth byte, to share the time.
class PinpadCut : public Pinpad, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(Pinpad, PinpadCut, testing::Range(0, 4));

TEST_P(PinpadCut, AnywhereMakesOneChargeAndOneReceipt) {
    terminal.answerAtOnce();
    int receipts = 0;
    for (int bytes = GetParam();; bytes += 4) {
        SCOPED_TRACE(bytes);
        terminal.cutAfter(bytes);
        if (sales::CloseCheck(printer) != 0) {
            ASSERT_TRUE(isOpen());
            ASSERT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
        }
        ++receipts;
        ASSERT_EQ(terminal.ledger().size(), receipts);
        ASSERT_EQ(till.documents().size(), receipts + 2);
        if (!terminal.wasCut()) break;
        sell();
    }
    EXPECT_GT(receipts, 25);
}

TEST_F(Pinpad, ACancelledPaymentIsNotTheNextCustomers) {
    device.answer("85", "85 4A", 1);
    EXPECT_GT(sales::CloseCheck(printer), 0);
    EXPECT_THAT(logOfCancelling(), HasSubstr("нужен возврат на терминале: картой оплачено 1234.56, "
                                             "RRN 000000120001"));

    sell();
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged));
}

// Or the cashier pays the first customer back.
TEST_F(Pinpad, ACancelledReceiptInCashIsNotTheOnePaidByCard) {
    for (const bool answerIsLost : {false, true}) {
        if (answerIsLost) device.misbehave("85", Fault::Cut);
        printer.Summ2 = {12'000'000};
        printer.Summ3 = {300'000};
        printer.Summ4 = {45'600};
        EXPECT_EQ(sales::CloseCheck(printer) != 0, answerIsLost) << printer.ResultCodeDescription;
        EXPECT_FALSE(isOpen());
        EXPECT_EQ(exists(note), answerIsLost);
        printer.Summ3 = printer.Summ4 = {};
        sell();
        EXPECT_THAT(logOfCancelling(), Not(HasSubstr("картой оплачено"))) << answerIsLost;
        sell();
    }
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged));
}

// The register loses its power and the receipt, and gives the number to the next one. That may be
// the same customer's.
TEST_F(Pinpad, APaymentIsNotThatOfTheReceiptAfterALostOne) {
    device.misbehave("85", Fault::Deaf);
    EXPECT_EQ(sales::CloseCheck(printer), -1);
    till.loseReceipt();
    sell();
    EXPECT_EQ(sales::CloseCheck(printer), -8);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("картой на 1234.56, не закрыт"));
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged));
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged));
}

// The driver cancels it, and the host hands it in again.
TEST_F(Pinpad, AWholeReceiptIsPaidOnceHoweverOftenItFails) {
    const auto render = [&](const char* name) {
        printer.DeclarativeInput =
            R"({"operation_type":"in","tax_system_type":1,"total_cashless":1234.56,"items":[{)"
            R"("price":1234.56,"quantity":1,"vat_type":1,"name":")" +
            std::string(name) + "\"}]}";
        return declarative::Render(printer);
    };
    constexpr auto told = "Картой оплачено 1234.56: повторите чек или верните деньги";
    device.answer("FF 45", "FF 45 6B", 1);
    EXPECT_EQ(render("Чай"), 107);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr(told));
    device.answer("FF 46", "FF 46 6B", 1);
    EXPECT_EQ(render("Чай"), 107);
    EXPECT_THAT(printer.DeclarativeOutput, HasSubstr(told));
    device.answer("FF 45", "FF 45 6B", 1);
    EXPECT_EQ(render("Сахар"), 107) << "another customer";
    EXPECT_EQ(render("Чай"), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged));
    EXPECT_EQ(render("Сахар"), 0) << "whose payment has ended with the first one's receipt";
    EXPECT_EQ(render("Чай"), 0) << "a customer who buys the same";
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged, charged, charged));
}

// A spare terminal knows nothing of the first one's payments, and its own last one is another's.
TEST_F(Pinpad, TakesNoPaymentOfASpareTerminalForItsOwn) {
    const std::string unfinished =
        R"({"document":DOC,"kopecks":123456,"lastRRN":0,"isDone":false,"rrn":0,"slip":"",)"
        R"("terminal":"10.0.0.9"})";
    printer.GetECRStatus();
    std::string text = unfinished;
    text.replace(text.find("DOC"), 3, std::to_string(printer.DocumentNumber));
    createFolder(note.parent_path(), Access::OwnerOnly);
    replaceFile(note, bytesOf(text), Access::OwnerOnly);
    EXPECT_EQ(sales::CloseCheck(printer), -8);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("на терминале 10.0.0.9 не завершена"));
    EXPECT_THAT(terminal.ledger(), IsEmpty());
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged));

    replaceFile(note, bytesOf("{"), Access::OwnerOnly);
    sell();
    printer.Summ1 = std::exchange(printer.Summ2, {});
    EXPECT_EQ(sales::CloseCheck(printer), 0) << "cash: " << printer.ResultCodeDescription;
    sell();
    EXPECT_EQ(sales::CloseCheck(printer), -8);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("не читается"));
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged));
    EXPECT_TRUE(exists(Path(note.string() + ".damaged")));
}

TEST_F(Pinpad, ChargesNothingThatCannotBeNoted) {
    std::ofstream(folder.path() / "user" / "Pinpad") << "no folder";
    EXPECT_EQ(sales::CloseCheck(printer), -8);
    EXPECT_THAT(terminal.ledger(), IsEmpty());
    EXPECT_TRUE(isOpen());
}

}  // namespace
