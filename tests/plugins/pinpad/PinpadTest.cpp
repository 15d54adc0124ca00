// The card part of a receipt. What counts is the customer's money: one charge for each receipt that
// is closed, and none for any other.

#include <fstream>
#include <future>

#include "commands/PrinterFixture.h"
#include "commands/declarative/DeclarativeCheck.h"
#include "commands/documents/Documents.h"
#include "commands/documents/RegisterMemory.h"
#include "commands/paper/Paper.h"
#include "commands/sales/Sales.h"
#include "commands/shifts/Shifts.h"
#include "commands/storage/Storage.h"
#include "emulator/till/Till.h"
#include "foundation/CodePage.h"
#include "foundation/PrinterError.h"
#include "foundation/StorageRoot.h"
#include "platform/MachineLock.h"
#include "plugins/pinpad/CardTerminal.h"
#include "plugins/pinpad/PinpadOrvikPlugin.h"

using namespace talvex;
using emulator::Fault;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Every test starts with an open shift and an open receipt over 1234.56 that is to be paid by
// card. The till keeps the documents and the terminal its ledger, so a test can compare what was
// sold with what was charged.
class Pinpad : public PrinterFixture {
  protected:
    Pinpad() {
        // The address of the terminal differs from process to process, so it has to be in the
        // settings before the plugin is made.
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
        // In ten-thousandths of a rouble: 1234.56. The same amount goes to Summ2, the card part,
        // once the sale has succeeded.
        printer.Price = {12'345'600};
        printer.Department = 1;
        printer.Summ1 = {};
        ASSERT_EQ(sales::Sale(printer), 0) << printer.ResultCodeDescription;
        printer.Summ2 = {12'345'600};
    }
    // Counts the closings that have reached the register, whatever it answered.
    int closed() { return device.executed("85"); }
    // Asks the register itself, so it adds a command to those sent.
    bool isOpen() { return printer.GetShortECRStatus() == 0 && printer.FECRMode == 8; }
    // The log is on only during the cancelling, so messages of the closing before it do not get
    // in.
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

// Operation 01 over 123456 kopecks, written as twelve digits in pairs.
constexpr auto charged = "01: 00 00 00 12 34 56";

TEST_F(Pinpad, ChargesBeforeTheReceiptClosesAndPrintsTheSlipAfter) {
    till.clearTape();
    ASSERT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    // The number of the last operation is asked before the charge and again after it, which is how
    // a later call can tell whether a charge took place. The two equal questions after F1 03 are
    // the polls, busy and then done.
    EXPECT_THAT(
        terminal.takeRequests(),
        ElementsAre("03 00 F0 07 00", "03 00 F0 09 00", "05 00 F1 05 00 06 43",
                    "09 00 F1 04 00 00 00 00 12 34 56", "04 00 F1 03 00 01", "03 00 F0 07 00",
                    "03 00 F0 07 00", "03 00 F0 08 00", "03 00 F0 09 00", "03 00 F0 0A 00"));
    EXPECT_THAT(till.tape(), HasSubstr("A\nB\n"));
    EXPECT_EQ(printer.Summ2.units, 12'345'600);

    // The same receipt in cash: the terminal must not even be asked.
    sell();
    printer.Summ1 = std::exchange(printer.Summ2, {});
    ASSERT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.takeRequests(), IsEmpty());
}

// What the terminal has charged, what the register has written down, and what the cashier was told.
TEST_F(Pinpad, TerminalRegisterAndCashierAgree) {
    struct Closing {
        const char* name;
        CommandCall close;
        std::int64_t total;  // in kopecks, of a receipt over 1234.56
    };
    // 3.34 %, as the register gets it, or 56 kopecks let go.
    printer.DiscountOnCheck = 3.336;
    printer.RoundingSumm = 56;
    // A discount of 3.34 % on 123456 kopecks is 4123, which leaves 119333. The commands with a
    // rounding take off 56 kopecks and leave 123400. The card has to be charged by the total that
    // the register reckons.
    const Closing closings[] = {{"85", &sales::CloseCheck, 119'333},
                                {"8E", &sales::CloseCheckEx, 119'333},
                                {"FF45", &sales::FNCloseCheckEx, 123'400},
                                {"FF76", &sales::FNCloseCheckEx3, 123'400},
                                {"FF78", &sales::FNCloseCheckEx4, 123'400}};
    constexpr auto nothing = "";
    const struct {
        CommandCall sell;
        std::string operation;  // at the terminal
    } kinds[] = {{&sales::Sale, "01"}, {&sales::Buy, "03"}, {&sales::ReturnSale, nothing}};
    // In kopecks: what the card pays beyond the total, and the cash next to it. In the second row
    // the card pays 1000.00 less and 1500.00 come in cash, so 500.00 is change. Change is given
    // from cash only, so a card sum even 2 kopecks above the total does not fit, with or without
    // cash.
    const struct {
        const char* name;
        std::int64_t more, cash;
        bool fits;
    } sums[] = {{"whole", 0, 0, true},
                {"with cash and change", -100'000, 150'000, true},
                {"above", 2, 0, false},
                {"above with cash", 2, 500, false},
                {"below", -100, 0, false}};
    terminal.answerAtOnce();
    till.setMoney(241, 10'000'000);
    // The receipt of the fixture has to go, as each round sells for itself.
    ASSERT_EQ(sales::CancelCheck(printer), 0);
    for (const auto& [name, close, total] : closings)
        for (const auto& [sell, operation] : kinds)
            for (const auto& sum : sums) {
                SCOPED_TRACE(fmt::format("{} {} {}", name, operation, sum.name));
                const auto charges = terminal.ledger();
                const auto documents = till.documents().size();
                ASSERT_EQ(sell(printer), 0) << printer.ResultCodeDescription;
                // From kopecks to ten-thousandths.
                printer.Summ1 = {sum.cash * 100};
                printer.Summ2 = {(total + sum.more) * 100};
                ASSERT_EQ(close(printer) == 0, sum.fits) << printer.ResultCodeDescription;
                auto expected = charges;
                if (sum.fits) {
                    const emulator::Tag receipt = till.documents().back().content;
                    // The register's own record of the card part is compared with the same figure
                    // as the ledger: 119333 becomes "00 00 00 11 93 33".
                    ASSERT_EQ(receipt.part(1081).whole(), total + sum.more);
                    const std::string digits = fmt::format("{:012}", total + sum.more);
                    if (operation != nothing) {
                        expected.push_back(operation + ":");
                        for (int pair = 0; pair < 12; pair += 2)
                            expected.back() += " " + digits.substr(pair, 2);
                    }
                } else {
                    // A refused closing leaves the receipt open, and the next round could not
                    // start with it. The ledger must not have grown.
                    ASSERT_EQ(sales::CancelCheck(printer), 0) << printer.ResultCodeDescription;
                }
                ASSERT_EQ(till.documents().size(), documents + sum.fits);
                ASSERT_EQ(terminal.ledger(), expected);
            }
}

TEST_F(Pinpad, PrintsTheSlipWithItsEmptyLines) {
    // A CR LF is one line end, and a CR or LF alone is one too. So A LF LF B CR LF CR C has an
    // empty line after A and another after B.
    terminal.refuse("03 00 F0 0A 00", "0A 00 00 00 41 0A 0A 42 0D 0A 0D 43");
    till.clearTape();
    ASSERT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(till.tape(), HasSubstr("A\n\nB\n\nC\n"));
}

TEST_F(Pinpad, PrintsTheSlipAsSoonAsThePrinterIsFree) {
    constexpr int busyFor = 3;  // questions
    printer.WaitForPrintingDelay = 0;
    printer.longestWait = std::chrono::seconds(5);
    for (const int StatusCommand : {0, 1, 2}) {
        SCOPED_TRACE(StatusCommand);
        printer.StatusCommand = StatusCommand;
        till.clearTape();
        // Runs while the terminal holds back its answer to the charge, so the printer becomes busy
        // after the check that precedes the payment. Calling sent() here drops the commands so
        // far, and only those after the charge are counted.
        terminal.whileCardPays([&] { till.printingTakes(busyFor), sent(); });
        ASSERT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
        const auto isStatus = [](const std::string& command) {
            return command.starts_with("10") || command.starts_with("11");
        };
        // Three answers say busy and the fourth says free. More would mean needless questions,
        // fewer that the slip did not wait.
        EXPECT_EQ(std::ranges::count_if(sent(), isStatus), busyFor + 1);
        EXPECT_THAT(till.tape(), HasSubstr("A\nB\n"));
        till.printingTakes(0);
        sell();
    }
}

TEST_F(Pinpad, RefusalLeavesTheReceiptOpen) {
    // The refusal comes at once, in the answer to the charge: its last two bytes, 00 10, are
    // 0x1000 with the low byte first, which is 4096.
    terminal.refuse("04 00 F1 03 00 01", "02 00 00 10");
    EXPECT_EQ(sales::CloseCheck(printer), -8);
    EXPECT_EQ(printer.ResultCodeDescription,
              "Pinpad error: 4096, Ошибка пинпада - отмена пользователем");
    EXPECT_EQ(closed(), 0);
    EXPECT_TRUE(isOpen());
    // Now the charge is accepted and the result is bad. Here the two bytes 10 00 are read as the
    // decimal digits 1000, which the message repeats in hex as 03E8.
    terminal.refuse("04 00 F1 03 00 01", "02 00 00 00");
    terminal.refuse("03 00 F0 08 00", "04 00 00 00 10 00");
    EXPECT_EQ(sales::CloseCheck(printer), -8);
    EXPECT_EQ(printer.ResultCodeDescription,
              "Pinpad error: 1000, Ошибка пинпада - Неизвестная ошибка, 03E8");
    EXPECT_EQ(closed(), 0);
}

TEST_F(Pinpad, ChargesNothingWhileTheRegisterAwaitsPaper) {
    till.runOutOfPaper();
    printer.StringForPrinting = "Чай";
    EXPECT_EQ(paper::PrintString(printer), 0) << printer.ResultCodeDescription;
    // 107 is 0x6B, which the driver finds while it waits for the printer, before the card is asked
    // for. The 6B counted below is a command and not this error.
    EXPECT_EQ(sales::CloseCheck(printer), 107);
    EXPECT_EQ(device.executed("6B"), 0) << "the register has refused nothing";
    EXPECT_THAT(terminal.ledger(), IsEmpty());
    till.loadPaper();
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged));
}

TEST_F(Pinpad, ARepeatedCloseUsesThePayment) {
    // The register refuses the closing once, after the card has paid. A positive result is the
    // register's own code, and -8 comes from the plugin.
    device.answer("85", "85 4A", 1);
    EXPECT_GT(sales::CloseCheck(printer), 0);
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged));

    // The payment is bound to its sum. Another card sum, or cash in its place, is turned down
    // before the register hears of it, as the money taken would not match the receipt.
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

    // The payment was used up by the receipt that closed, so an equal one is charged anew.
    sell();
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged));
}

TEST_F(Pinpad, ALostAnswerChargesNobodyTwice) {
    device.misbehave("85", Fault::Cut);
    EXPECT_NE(sales::CloseCheck(printer), 0);
    // The result is left open: the receipt may have been closed by the first call, whose answer
    // was lost. What counts is that it is closed now and was paid once.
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

// The line is cut after ever more bytes, so that every step of the exchange is hit in turn.
// Whatever was under way, a second call at most must finish the receipt, with one entry in the
// ledger and one document.
TEST_P(PinpadCut, AnywhereMakesOneChargeAndOneReceipt) {
    terminal.answerAtOnce();
    int receipts = 0;
    for (int bytes = GetParam();; bytes += 4) {
        SCOPED_TRACE(bytes);
        terminal.cutAfter(bytes);
        if (sales::CloseCheck(printer) != 0) {
            // The cut comes once, so the repetition has a whole line and no excuse.
            ASSERT_TRUE(isOpen());
            ASSERT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
        }
        ++receipts;
        ASSERT_EQ(terminal.ledger().size(), receipts);
        // Two documents are there besides the receipts, and their number stays the same.
        ASSERT_EQ(till.documents().size(), receipts + 2);
        // The exchange ended before the cut was reached, so larger numbers would show nothing new.
        if (!terminal.wasCut()) break;
        sell();
    }
    // Guards against a loop that stops early: with steps of four, more than 25 receipts means cuts
    // up to at least the hundredth byte.
    EXPECT_GT(receipts, 25);
}

TEST_F(Pinpad, ACancelledPaymentIsNotTheNextCustomers) {
    device.answer("85", "85 4A", 1);
    EXPECT_GT(sales::CloseCheck(printer), 0);
    // The driver does not return the money by itself. It names the sum and the terminal's number
    // of the operation, here the first one, 120001, so that the cashier can do it.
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
        // The card part is spread over three kinds of payment, 1200.00 + 30.00 + 4.56 = 1234.56.
        // The ledger below shows one charge over their sum.
        printer.Summ2 = {12'000'000};
        printer.Summ3 = {300'000};
        printer.Summ4 = {45'600};
        EXPECT_EQ(sales::CloseCheck(printer) != 0, answerIsLost) << printer.ResultCodeDescription;
        EXPECT_FALSE(isOpen());
        // The note on the payment has to go with the closing of its receipt, even where the answer
        // was lost. Otherwise the next receipt, cancelled below, would ask for the return of money
        // that was rightly taken.
        EXPECT_FALSE(exists(note)) << "the register has told that it is closed";
        printer.Summ3 = printer.Summ4 = {};
        sell();
        EXPECT_THAT(logOfCancelling(), Not(HasSubstr("картой оплачено"))) << answerIsLost;
        // Opens the receipt for the next round, or the last one.
        sell();
    }
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged));
}

// The register loses its power and the receipt, and gives the number to the next one. That may be
// the same customer's.
TEST_F(Pinpad, APaymentIsNotThatOfTheReceiptAfterALostOne) {
    // The register does not hear the closing, so the card has paid while the receipt is still
    // open. Then the receipt is lost, and the next one looks just like it, with the same number
    // and the same sum.
    device.misbehave("85", Fault::Deaf);
    EXPECT_EQ(sales::CloseCheck(printer), -1);
    till.loseReceipt();
    sell();
    // The driver cannot know whose money it was. It tells the cashier once and charges nothing in
    // this call. Calling again is taken as the decision to charge this receipt by itself.
    EXPECT_EQ(sales::CloseCheck(printer), -8);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("картой на 1234.56, не закрыт"));
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged));
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged));
}

// The register itself tells of it, by a refusal or by its mode.
TEST_F(Pinpad, ARestartWhileTheCardPaysIsNoticed) {
    for (const bool hostAsks : {false, true}) {
        SCOPED_TRACE(hostAsks);
        const auto charges = terminal.ledger().size();
        if (hostAsks) device.answer("85", "85 50", 1);  // and the wait for the printer sees it
        // The receipt disappears between the charge and the closing, when the checks before the
        // payment are over.
        terminal.whileCardPays([&] { till.loseReceipt(); });
        EXPECT_GT(sales::CloseCheck(printer), 0);
        if (hostAsks) sales::CashIncome(printer);  // which takes the receipt's number
        sell();
        EXPECT_EQ(sales::CloseCheck(printer), -8);
        EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("картой на 1234.56, не закрыт"));
        EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
        // One charge for the lost receipt and one for the new one. The first is not used again,
        // since it was told to the cashier.
        EXPECT_EQ(terminal.ledger().size(), charges + 2);
        sell();
    }
}

// It stays open, and one question shows that, also where there is no short status.
TEST_F(Pinpad, ARefusedClosingLosesNoReceipt) {
    for (const int minorProtocol : {14, 1}) {
        SCOPED_TRACE(minorProtocol);
        device.setModel(4, 1, minorProtocol);
        // An older register that does not know the short status and refuses it, so that the driver
        // has to ask in another way.
        if (minorProtocol == 1) device.answer("10", "10 37");
        // The driver is to learn the model afresh, so the connection is renewed.
        printer.Disconnect();
        printer.Connect();
        const auto charges = terminal.ledger().size();
        device.answer("85", "85 4A", 1);
        EXPECT_GT(sales::CloseCheck(printer), 0);
        sent();
        printer.Summ1 = {};
        EXPECT_EQ(sales::Discount(printer), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(sales::Discount(printer), 0) << printer.ResultCodeDescription;
        // Two discounts and a single question. After the refusal the driver has to make sure once
        // that the receipt is open, but not before each command.
        EXPECT_EQ(sent().size(), 3u);
        EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(terminal.ledger().size(), charges + 1);
        sell();
    }
}

// The card has paid, the paper has run out, and the host looks elsewhere before it closes again.
TEST_F(Pinpad, AStatusThatIsNotAboutTheReceiptDoesNotEndIt) {
    emulator::Register secondDevice;
    emulator::Till secondTill(secondDevice);
    // The second register needs a serial number of its own, by which the two are told apart.
    secondTill.set(18, 1, 1, "0000000000000077");
    const int first = printer.ConnectionParams().TCPPort, second = secondDevice.listen();
    const auto turnTo = [&](int port) {
        // The connection is dropped first, so that the next command goes to the new port.
        printer.Disconnect();
        printer.ConnectionParams().TCPPort = port;
    };
    const std::pair<const char*, std::function<void()>> looks[] = {
        {"another register",
         [&] {
             turnTo(second);
             EXPECT_EQ(printer.GetECRStatus(), 0);
             turnTo(first);
         }},
        {"a stored document",
         [&] {
             printer.DocumentNumber = 1;
             EXPECT_EQ(documents::Request(printer), 0) << printer.ResultCodeDescription;
             EXPECT_EQ(printer.GetShortECRStatus(), 0);
             // While a stored document is read out, the register shows this mode in place of that
             // of the open receipt. The interruption below brings the old mode back.
             EXPECT_EQ(printer.FECRMode, 1);
             EXPECT_EQ(storage::FNInterruptFiscalDocumentReading(printer), 0);
         }},
    };
    for (const auto& [name, look] : looks) {
        SCOPED_TRACE(name);
        const int asked = terminal.asked();
        device.answer("85", "85 6B", 1);
        EXPECT_EQ(sales::CloseCheck(printer), 0x6B);
        look();
        EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
        // One charge for each round, though the closing was called twice.
        EXPECT_EQ(terminal.asked(), asked + 1);
        sell();
    }
}

// A register that rounds otherwise than the driver would take any of these.
TEST_F(Pinpad, NoClosingGoesOutWhoseChargeWasWithheld) {
    // The register's answers are fixed below, so it accepts whatever comes and the refusals have
    // to be the driver's own. The receipt stays open in the till for all rows. If the card is not
    // charged because a sum is wrong, the closing must not go out either, or the receipt would
    // count as paid.
    const struct {
        const char* name;
        double discount;
        int rounding;
        std::int64_t card;  // kopecks, of 1234.56
        int result;
        // Against the card sum stand 1234.00 after rounding and 1111.10 after 10 % off. In the
        // fourth row there is neither, so the register gets the closing, but the card is left
        // alone. A surcharge of 10 % makes 135801.6, rounded to 135802, and that is charged.
        bool isCharged;
    } rows[] = {{"more than the rounded total", 0, 56, 123'456, 0x4D, false},
                {"more than the discounted total", 10, 0, 123'456, 0x4D, false},
                {"too little", 0, 0, 100'000, 0x45, false},
                {"more than the subtotal: the register decides", 0, 0, 123'460, 0, false},
                {"with a surcharge", -10, 0, 135'802, 0, true}};
    device.answer("85", "85 00 1E 00 00 00 00 00");
    device.answer("FF 45", "FF 45 00 00 00 00 00 00 0C 00 00 00 78 56 34 F2");
    for (const auto& [name, discount, rounding, card, result, isCharged] : rows) {
        SCOPED_TRACE(name);
        const int asked = terminal.asked(), closings = closed() + device.executed("FF 45");
        printer.DiscountOnCheck = discount, printer.RoundingSumm = rounding;
        printer.Summ2 = {card * 100};
        EXPECT_EQ((rounding ? sales::FNCloseCheckEx : sales::CloseCheck)(printer), result);
        EXPECT_EQ(printer.ResultCodeDescription, GetErrorDescription(result, true));
        // The closing is sent exactly in the rows without an error. FF 45 is the command where
        // there is a rounding, and 85 elsewhere.
        EXPECT_EQ(closed() + device.executed("FF 45"), closings + (result == 0));
        EXPECT_EQ(terminal.asked(), asked + isCharged);
    }
    EXPECT_EQ(device.executed("6B"), 0) << "the register knows of no error";
}

// The driver cancels it, and the host hands it in again.
TEST_F(Pinpad, AWholeReceiptIsPaidOnceHoweverOftenItFails) {
    // Both goods have the same price, so only the name tells the receipts apart. A payment left
    // over from a failed receipt must be found again by what was sold, since the receipt itself is
    // gone.
    const auto render = [&](const char* name) {
        printer.DeclarativeInput =
            R"({"operation_type":"in","tax_system_type":1,"total_cashless":1234.56,"items":[{)"
            R"("price":1234.56,"quantity":1,"vat_type":1,"name":")" +
            std::string(name) + "\"}]}";
        return declarative::Render(printer);
    };
    constexpr auto told = "Картой оплачено 1234.56: повторите чек или верните деньги";
    // The cashier has to hear of the payment at every failure, or would not know that the same
    // receipt can be handed in again without another charge.
    device.answer("FF 45", "FF 45 6B", 1);
    EXPECT_EQ(render("Чай"), 107);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr(told));
    // The second attempt breaks off at another command. The first payment stands and is not taken
    // again.
    device.answer("FF 46", "FF 46 6B", 1);
    EXPECT_EQ(render("Чай"), 107);
    EXPECT_THAT(printer.DeclarativeOutput, HasSubstr(told));
    device.answer("FF 45", "FF 45 6B", 1);
    EXPECT_EQ(render("Сахар"), 107) << "another customer";
    EXPECT_EQ(render("Чай"), 0) << printer.ResultCodeDescription;
    // Tea was charged at its first attempt and sugar at its own. The closing that has just
    // succeeded used the payment for tea.
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged));
    EXPECT_EQ(render("Сахар"), 0) << "whose payment has ended with the first one's receipt";
    EXPECT_EQ(render("Чай"), 0) << "a customer who buys the same";
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged, charged, charged, charged));
}

// A slip whose first line had no answer is printed when the call ends, and the program may be
// killed meanwhile.
TEST_F(Pinpad, AWholeReceiptIsKnownWhileItsSlipIsPrinted) {
    ASSERT_EQ(sales::CancelCheck(printer), 0);
    printer.DeclarativeInput =
        R"({"operation_type":"in","tax_system_type":1,"total_cashless":1234.56,"items":[{)"
        R"("price":1234.56,"quantity":1,"vat_type":1,"name":"Чай"}]})";
    // Taken beforehand, because the callback runs in the middle of a command and should only read
    // what has been stored.
    const std::string serialNumber = printer.KnownSerialNumber();
    std::size_t known = 0;
    device.onPiece([&](const std::string& piece) {
        if (piece.find("53 1E 00 00 00") != piece.npos)  // the slip is complete
            known = recall(serialNumber).documents.size();
    });
    // The first line of the slip gets no answer.
    device.misbehave("2F", Fault::Cut);
    EXPECT_EQ(declarative::Render(printer), 0) << printer.ResultCodeDescription;
    // The test calls Render() directly, so it has to announce the end of the call itself.
    printer.Plugins().CallEnded();
    // The callback refers to local variables and must not outlive them.
    device.onPiece(nullptr);
    EXPECT_THAT(till.tape(), HasSubstr("A\nB\n"));
    // The finished receipt is stored before its slip is complete. Were it stored only afterwards,
    // a program killed in between would not know the receipt on its next start, and could make it
    // twice.
    EXPECT_EQ(known, 1u);
}

// The terminal was replaced or reset, or has served a till of another machine since.
TEST_F(Pinpad, APaymentWhoseEndNobodyKnowsIsToldOnce) {
    terminal.charge("00 00 00 00 50 00");  // a day like any other
    // Three ways in which the terminal can no longer tell how the charge ended: its memory is
    // empty, its last operation is somebody else's, or the note names another terminal.
    const std::function<void()> accidents[] = {
        [&] { terminal.reset(); },
        [&] { terminal.charge("00 00 00 00 70 00"); },
        [&] {
            std::string text = std::string(charactersOf(readFile(note)));
            text.replace(text.find(terminal.address()), terminal.address().size(), "10.0.0.9");
            replaceFile(note, bytesOf(text), Access::OwnerOnly);
        },
    };
    for (const auto& happen : accidents) {
        const auto charges = terminal.ledger().size();
        // The card is declined and the line is cut before the driver can ask for the result. So
        // nothing has been charged, but the driver only knows that a charge was begun.
        terminal.declineCard(true);
        terminal.cutBehindCharge();
        EXPECT_EQ(sales::CloseCheck(printer), -8);
        terminal.declineCard(false);
        happen();
        // Told, with no new charge. The note is then settled, and the next call charges as for any
        // receipt.
        EXPECT_EQ(sales::CloseCheck(printer), -8);
        EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("картой на 1234.56 не завершена"));
        EXPECT_EQ(terminal.ledger().size(), charges);
        EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
        EXPECT_EQ(terminal.ledger().size(), charges + 1);
        sell();
    }
}

// The first till loses the line behind its charge, and the second pays the same sum at the same
// terminal before the first comes back. The last operation is then not the first till's, and it
// must take neither that charge for its own nor its own for missing.
TEST_F(Pinpad, TwoTillsAtOneTerminalPayForThemselves) {
    emulator::Register secondDevice;
    emulator::Till secondTill(secondDevice);
    secondTill.set(18, 1, 1, "0000000000000077");
    TFiscalPrinter second;
    second.ConnectionType = 6;
    second.ConnectionParams() = printer.ConnectionParams();
    second.ConnectionParams().TCPPort = secondDevice.listen();
    second.Set_Password(30);
    second.Plugins().Add(std::make_unique<TPinpadOrvikPlugin>(second));
    ASSERT_EQ(shifts::OpenSession(second), 0) << second.ResultCodeDescription;
    second.Price = {12'345'600};
    second.Quantity = second.Department = 1;
    for (const bool isDeclined : {true, false}) {
        const auto charges = terminal.ledger().size();
        terminal.declineCard(isDeclined);
        terminal.cutBehindCharge();
        EXPECT_EQ(sales::CloseCheck(printer), -8);
        terminal.declineCard(false);
        // The second till sells without a card sum, which is set only for its closing.
        second.Summ2 = {};
        EXPECT_EQ(sales::Sale(second), 0) << second.ResultCodeDescription;
        second.Summ2 = {12'345'600};
        EXPECT_EQ(sales::CloseCheck(second), 0) << second.ResultCodeDescription;
        EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
        // Two in either case, for different reasons. If the card was declined, the first till
        // charges on its return. If it was charged, that payment is used, and the other entry is
        // the second till's.
        EXPECT_EQ(terminal.ledger().size(), charges + 2) << isDeclined;
        sell();
    }

    // The test takes the lock that the plugin takes for this terminal, as a till in another
    // process would. The closing then has to wait and may not send a single request.
    std::optional<MachineLock> busy(std::in_place, locksFolder(), "Pinpad-" + terminal.address());
    EXPECT_TRUE(busy->tryLock());
    terminal.takeRequests();
    auto closing = std::async(std::launch::async, [&] { return sales::CloseCheck(printer); });
    EXPECT_EQ(closing.wait_for(std::chrono::milliseconds(300)), std::future_status::timeout);
    EXPECT_THAT(terminal.takeRequests(), IsEmpty());
    // Gives the terminal free. The printer belongs to the other thread until get() returns, so its
    // description is read only after that.
    busy.reset();
    EXPECT_EQ(closing.get(), 0) << printer.ResultCodeDescription;
}

TEST_F(Pinpad, ADamagedNoteIsToldOnce) {
    createFolder(note.parent_path(), Access::OwnerOnly);
    // A note that breaks off after its first character, as from a write that was not finished.
    replaceFile(note, bytesOf("{"), Access::OwnerOnly);
    // Moves the whole sum to cash. Such a receipt does not need the note and must not fail because
    // of it.
    printer.Summ1 = std::exchange(printer.Summ2, {});
    EXPECT_EQ(sales::CloseCheck(printer), 0) << "cash: " << printer.ResultCodeDescription;
    sell();
    // The unreadable note may stand for a payment, so the cashier is told before any card is
    // charged. The file is kept under another name, and the next call goes on without it.
    EXPECT_EQ(sales::CloseCheck(printer), -8);
    EXPECT_THAT(printer.ResultCodeDescription, HasSubstr("не читается"));
    EXPECT_EQ(sales::CloseCheck(printer), 0) << printer.ResultCodeDescription;
    EXPECT_THAT(terminal.ledger(), ElementsAre(charged));
    EXPECT_TRUE(exists(Path(note.string() + ".damaged")));
}

TEST_F(Pinpad, ChargesNothingThatCannotBeNoted) {
    // A file stands where the folder of the notes should be, so no note can be written. A charge
    // without one would be lost if the program ended, hence the plugin has to refuse before it
    // asks for the card, and the receipt stays open.
    std::ofstream(folder.path() / "user" / "Pinpad") << "no folder";
    EXPECT_EQ(sales::CloseCheck(printer), -8);
    EXPECT_THAT(terminal.ledger(), IsEmpty());
    EXPECT_TRUE(isOpen());
}

}  // namespace
