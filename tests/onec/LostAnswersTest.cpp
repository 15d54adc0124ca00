// The line fails, the register restarts or vanishes, the program is killed: at every command of a
// call in turn. What 1C is told agrees with the register's ledger, and the call handed in again
// makes nothing twice and loses nothing.

#include <fmt/format.h>

#include <filesystem>
#include <thread>

#include "onec/DeviceFixture.h"
#include "onec/device/FieldChanges.h"
#include "onec/device/Printing1C.h"
#include "onec/receipts/ProcessCheck.h"
#include "onec/receipts/Receipts1C.h"
#include "onec/receipts/Receipts3.h"
#include "onec/shifts/Shifts17.h"
#include "onec/shifts/Shifts3.h"

using emulator::Fault;
using emulator::Form;

namespace {

// Lets a fault strike at one command of a call, hands the call in again and compares what was told
// with the till's ledger. misbehave arms the fault, behave ends it and says whether it struck; the
// sweeps move it one command further each round until a call ends before reaching it. LostAnswers
// does this to whole documents and cash movements, LostCalls to a receipt sold step by step, and
// the other tests aim at single commands. A call that succeeds in the end must have added exactly
// one document or movement.
std::string packageFor(const char* amount) {
    std::string lines;
    for (const char* name : {"Чай", "Сахар"})
        lines += fmt::format(
            "<FiscalString Name=\"{}\" Quantity=\"1\" PriceWithDiscount=\"10\" {}=\"10\" "
            "Tax=\"20\" VATRate=\"20\" Department=\"1\"/>",
            name, amount);
    return "<CheckPackage><Parameters PaymentType=\"1\" OperationType=\"1\" TaxVariant=\"0\" "
           "TaxationSystem=\"0\" CashierName=\"Иванова\"/><Positions>" +
           lines +
           "</Positions><Payments Cash=\"20\" ElectronicPayment=\"0\" AdvancePayment=\"0\" "
           "PrePayment=\"0\" PostPayment=\"0\" Barter=\"0\" Credit=\"0\" CashProvision=\"0\"/>"
           "</CheckPackage>";
}

void sell22(TDevice1C& device) {
    int number = 0, shift = 0;
    std::string sign, site;
    receipts::doProcessCheck(device, "", true, packageFor("SumWithDiscount"), number, shift, sign,
                             site);
    EXPECT_NE(number, 0);
}

void sell3(TDevice1C& device) {
    std::string answer;
    standard3::ProcessCheck(device, true, packageFor("AmountWithDiscount"), answer);
    EXPECT_NE(answer, "");
}

void correct3(TDevice1C& device) {
    // The package has Parameters as an empty element, and a correction needs a child in it. The
    // insertion closes the opening tag early and leaves "</Parameters/>" behind, 14 characters
    // that the replacement turns into a proper closing tag.
    std::string package = packageFor("AmountWithDiscount"), answer;
    package.insert(package.find("/><Positions>"),
                   "><CorrectionData Type=\"0\" Description=\"Акт\" Date=\"2021-03-05T12:30:00\" "
                   "Number=\"17\"/></Parameters");
    package.replace(package.find("</Parameters/>"), 14, "</Parameters>");
    standard3::ProcessCorrectionCheck(device, true, package, answer);
    EXPECT_NE(answer, "");
}

// Makes no fiscal document, so done finds it in the till's count of operations.
void depositCash(TDevice1C& device) { receipts::CashInOutcome(device, 20); }

struct Work {
    const char* name;
    void (*run)(TDevice1C&);
    const char* format = "2";  // of fiscal documents

    // GoogleTest finds this by the argument's type and prints the name, where it would otherwise
    // show the bytes of the struct.
    friend void PrintTo(const Work& work, std::ostream* stream) { *stream << work.name; }
};
// The names become part of the test names, so they must differ and hold only letters, digits and
// underscores.
constexpr Work works[] = {
    {"Sale22", sell22}, {"Sale3", sell3}, {"Correction3", correct3, "4"}, {"Cash", depositCash}};

class LostAnswers : public Device1C, public testing::WithParamInterface<Work> {
  protected:
    LostAnswers() {
        // Has to be set before Open3, so that the object works with the right format from its
        // first opening. Corrections need another one than sales.
        till.set(17, 1, 17, GetParam().format);
        object.BPOVersion = 22;
        driver.set(&ITalvex49::Set_UseCommandTimeout, true);
        driver.set(&ITalvex49::Set_CommandTimeout, 5000);
        object.Open3();
        // The shift is opened before any fault is armed, so the sweeps begin at the work itself.
        call([&] { printing::OpenShift(object); });
    }

    // What has been done so far, of which nothing is half.
    int done() const {
        // Adds receipts or corrections to the cash movements, so that before + 1 is the right
        // result for each kind of work.
        int count = 0;
        for (const auto& document : till.documents()) {
            if (document.form != Form::Receipt && document.form != Form::Correction) continue;
            EXPECT_EQ(document.form == Form::Correction, GetParam().run == correct3);
            // Each package has two positions, so a document with fewer or more has lost a line or
            // has it twice.
            EXPECT_EQ(document.content.all(1059).size(), 2u);
            ++count;
        }
        return count + till.operations(155);
    }
    std::string run() {
        return failure([&] {
            // The order matters: a receipt left open by the failed attempt is ended first, then
            // changed fields get their values back, and only then does the work start anew.
            call([&] {
                receipts::CancelLeftOpen(object);
                PutBackFields(object);
                GetParam().run(object);
            });
        });
    }

    // Short time-outs are for silence; a busy machine may then provoke some of its own.
    std::string runWith(Fault fault, int command) {
        // The restart is the fault that shows itself by silence, so it gets 50 ms to keep the
        // sweep short. The driver's own limit is always twice this.
        const int timeout = fault == Fault::Restart ? 50 : 2000;
        device.misbehave("", fault, fault == Fault::Vanish, command);
        object.Params.Timeout = timeout;
        driver.set(&ITalvex49::Set_CommandTimeout, 2 * timeout);
        std::string told = run();
        // False means that the call ended before it reached this command, which tells the sweep
        // that it is through.
        hasHappened = device.behave();
        // The usual time-outs come back before anything else runs, or the next attempt could fail
        // by its short limit alone.
        object.Params.Timeout = 2000;
        driver.set(&ITalvex49::Set_CommandTimeout, 5000);
        return told;
    }

    // And when the call is handed in again, the next thing goes wrong at some other command.
    void failAtEachCommand(Fault fault, Fault next) {
        hasHappened = true;
        // Stops at the first command that the call does not reach, and also at the first failed
        // check, as later rounds would start from a wrong ledger.
        for (int command = 1; hasHappened && !HasFailure(); ++command) {
            // Spreads the second fault over the commands 1 to 31: command 1 gives 8, command 5
            // gives 5, and command 31 gives 1.
            const int other = 1 + command * 7 % 31;
            const int before = done();
            std::string told = runWith(fault, command), text = told;
            // The second runWith overwrites hasHappened, but only the first fault decides whether
            // the sweep goes on.
            const bool goesOn = hasHappened;
            // The call is handed in again only if it was told to have failed, as 1C would do.
            if (!told.empty()) text += " / " + (told = runWith(next, other));
            // The third attempt meets no fault and must succeed. However many attempts there were,
            // the ledger grows by one.
            if (!told.empty()) told = run();
            const std::string where =
                fmt::format("at command {}, then {}: {}", command, other, text);
            EXPECT_EQ(told, "") << where;
            EXPECT_EQ(done(), before + 1) << where;
            // A call that succeeded may still have left a changed field for later. After this the
            // field must have its old value in any case.
            call([&] { PutBackFields(object); });
            EXPECT_EQ(till.setting(17, 1, 7), "0") << where;
            hasHappened = goesOn;
        }
    }

    bool hasHappened = true;
};

// Killed twice at the same command, it is all the same to the register as if it had not lived on:
// what it has noted by then is what the next program finds.
TEST_P(LostAnswers, SurviveAProgramThatIsKilled) {
    const auto notes = folder.path() / "user/Pinpad", kept = folder.path() / "kept";
    // The target is removed first. A note that the program had already deleted would otherwise
    // survive in the copy and be found by the next program.
    const auto copy = [](const auto& from, const auto& to) {
        std::filesystem::remove_all(to);
        std::filesystem::copy(from, to, std::filesystem::copy_options::recursive);
    };
    // The register may vanish before anything was noted, and copying a folder that does not exist
    // would throw.
    std::filesystem::create_directories(notes);
    // Takes the snapshot at the moment of the kill. The code under test goes on running in this
    // process and may still write notes that a killed program could not have written.
    device.onVanish([&] { copy(notes, kept); });
    for (int command = 1, hasHappened = true; hasHappened && !HasFailure(); ++command) {
        const std::string where = fmt::format("at command {}", command);
        const int before = done();
        for (int time = 0; time < 2 && hasHappened; ++time) {
            device.misbehave("", Fault::Vanish, 1, command);
            // What this returns is of no interest, since a killed program tells nobody anything.
            run();
            hasHappened = device.behave();
            if (!hasHappened) break;
            // Discards what was noted after the kill.
            copy(kept, notes);
            // Only the parameters are carried over and the other fields start afresh, as in a new
            // process.
            object.Assign({.Params = object.Params});
            object.Open3();
        }
        // The call was through before the fault could strike, so there is no killed program left
        // to check.
        if (!hasHappened) break;
        EXPECT_EQ(run(), "") << where;
        EXPECT_EQ(done(), before + 1) << where;
        EXPECT_EQ(till.setting(17, 1, 7), "0") << where;
    }
}

// The four sweeps form a ring: each fault comes first in one of them and second in another, Cut
// before Vanish, Vanish before Restarted, Restarted before Restart and Restart before Cut.
TEST_P(LostAnswers, LeaveNothingUndoneOrDoneTwice) { failAtEachCommand(Fault::Cut, Fault::Vanish); }
TEST_P(LostAnswers, SurviveARestart) { failAtEachCommand(Fault::Restart, Fault::Cut); }
TEST_P(LostAnswers, SurviveARestartThatNobodyNoticed) {
    failAtEachCommand(Fault::Restarted, Fault::Restart);
}
TEST_P(LostAnswers, SurviveARegisterThatVanishes) {
    failAtEachCommand(Fault::Vanish, Fault::Restarted);
}

// The cashier waits for each question to a register that has fallen silent.
TEST_P(LostAnswers, AskASilentRegisterOnceMore) {
    object.Params.Timeout = 50;
    object.ApplyDeviceParams();
    driver.set(&ITalvex49::Set_CommandTimeout, 100);
    const auto asked = [&](auto work) {
        device.clearTranscript();
        work();
        // Counts the H entries behind the last R, which are the questions that got no answer. The
        // R put in front makes sure that there is one to find, even if the register said nothing
        // at all.
        const std::string said = "R " + device.transcript();
        return std::ranges::count(said.substr(said.rfind("R ")), 'H');
    };
    for (const int command : {2, 3}) {
        device.misbehave("", Fault::Vanish, 0, command);
        const auto questions = asked([&] { EXPECT_NE(run(), ""); });
        // Measures what a single command costs on the same silent line, so the limit follows the
        // driver's own repetitions and is no fixed number. The register must still be silent here,
        // hence behave only afterwards.
        const auto one = asked([&] { driver.always(&ITalvex49::Beep); });
        EXPECT_LE(questions, 2 * one) << "at command " << command;
        device.behave();
    }
}

// The closing has had its own time; the rest is short.
TEST_F(Device1C, WaitsNoLongerForASilentRegisterThanItMust) {
    object.Params.Timeout = 50;
    object.Open2();
    driver.set(&ITalvex49::Set_UseCommandTimeout, true);
    // The closing may use up these 2000 ms. The limit of 3500 below leaves 1500 for whatever is
    // asked after it.
    driver.set(&ITalvex49::Set_CommandTimeout, 2000);
    int number = 0, shift = 0;
    receipts::OpenCheck(object, true, false, true, number, shift);
    receipts::PrintFiscalString(object, "Чай", 1, 10, 10, 1, 0);
    device.misbehave("85", Fault::Vanish);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_NE(failure([&] { receipts::CloseCheck(object, 10, 0, 0, 0, 0); }), "");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(3500));
}

// Standards 1.0 and 1.1 sell call by call. A line that fails ends the sale; a closing that fails is
// tried once more, and then the receipt is cancelled.
class LostCalls : public Device1C, public testing::WithParamInterface<Fault> {
  protected:
    LostCalls() {
        driver.set(&ITalvex49::Set_UseCommandTimeout, true);
        driver.set(&ITalvex49::Set_CommandTimeout, 5000);
        object.Open2();
        call([&] { printing::OpenSession(object); });
    }
    // Takes a plain function pointer, so the steps handed in may be lambdas only if they capture
    // nothing.
    std::string run(void (*step)(TDevice1C&)) {
        return failure([&] { call([&] { step(object); }); });
    }
    // Counts receipts alone, as the opening of the shift is in the ledger too. A receipt without
    // its two lines is an error even if the number is right.
    std::size_t made() const {
        std::size_t count = 0;
        for (const auto& document : till.documents()) {
            if (document.form != Form::Receipt) continue;
            EXPECT_EQ(document.content.all(1059).size(), 2u);
            ++count;
        }
        return count;
    }
};

TEST_P(LostCalls, AgreeWithTheLedger) {
    const auto open = [](TDevice1C& device) {
        int number = 0, shift = 0;
        receipts::OpenCheck(device, true, false, true, number, shift);
    };
    const auto sell = [](TDevice1C& device) {
        // Three pieces at 10 are 30, sold for 27, so each line carries a discount of 3. Two lines
        // make the 54 that is paid at the closing.
        receipts::PrintFiscalString(device, "Чай", 3, 10, 27, 1, 0);
    };
    const auto close = [](TDevice1C& device) { receipts::CloseCheck(device, 54, 0, 0, 0, 0); };
    const bool isSilent = GetParam() == Fault::Restart;
    for (int command = 1, hasHappened = true; hasHappened && !HasFailure(); ++command) {
        const std::string where = fmt::format("at command {}", command);
        const std::size_t before = made();
        // Armed before the opening and counted through the whole sale, so the fault moves from the
        // opening over both lines to the closing.
        device.misbehave("", GetParam(), 0, command);
        object.Params.Timeout = isSilent ? 50 : 2000;
        driver.set(&ITalvex49::Set_CommandTimeout, 2 * object.Params.Timeout);
        std::string told = run(open);
        for (int line = 0; line < 2 && told.empty(); ++line) told = run(sell);
        // Only a receipt with both lines may be closed. After a failed line the sale is over and
        // goes straight to the cancelling.
        const bool isFilled = told.empty();
        if (isFilled) told = run(close);
        hasHappened = device.behave();
        object.Params.Timeout = 2000;
        driver.set(&ITalvex49::Set_CommandTimeout, 5000);
        if (isFilled && !told.empty()) {
            // Another fault hits the repeated closing, somewhere in its commands 1 to 7. If that
            // fails too, the closing is tried a last time without a fault.
            device.misbehave("", Fault::Vanish, 0, 1 + command % 7);
            told = run(close);
            device.behave();
        }
        if (isFilled && !told.empty()) told = run(close);
        // Told of success, there must be one receipt more. Told of failure, the cancelling has to
        // work and the ledger must be as before.
        if (told.empty()) {
            EXPECT_EQ(made(), before + 1) << where;
        } else {
            EXPECT_EQ(run(receipts::CancelCheck), "") << where << ", after " << told;
            EXPECT_EQ(made(), before) << where << ", after " << told;
        }
    }
}

TEST_F(Device1C, CancelsNoReceiptThatTheCustomerHas) {
    object.Open2();
    int number = 0, shift = 0;
    receipts::OpenCheck(object, true, false, true, number, shift);
    receipts::PrintFiscalString(object, "Чай", 1, 10, 10, 1, 0);
    // The register is gone at the closing, so nobody can say whether the receipt was made, and the
    // message has to admit it.
    device.misbehave("85", Fault::Vanish, 1);
    EXPECT_THAT(failure([&] { receipts::CloseCheck(object, 10, 0, 0, 0, 0); }),
                testing::EndsWith("Неизвестно, сделан ли документ"));
    device.behave();
    // The refusal must hold the second time too: the first attempt may not wipe out what is known
    // about the closed receipt.
    for (int attempt = 0; attempt < 2; ++attempt) {
        object.ApplyDeviceParams();
        EXPECT_EQ(failure([&] { receipts::CancelCheck(object); }),
                  "2000 Чек закрыт - операция невозможна");
    }
    // The closed receipt must not stand in the way of the next one; an exception here would fail
    // the test.
    receipts::OpenCheck(object, true, false, false, number, shift);
}

TEST_F(Device1C, SellsALineAgainThatNeverArrived) {
    object.Open2();
    int number = 0, shift = 0;
    receipts::OpenCheck(object, true, false, true, number, shift);
    const auto sell = [&] {
        return failure([&] { receipts::PrintFiscalString(object, "Чай", 3, 10, 30, 1, 0); });
    };
    EXPECT_EQ(sell(), "");
    // The register does not take this line, unlike with Cut, where it would execute it and only
    // the answer would be lost.
    device.misbehave("80", Fault::Deaf);
    object.Params.Timeout = 100;
    object.ApplyDeviceParams();
    EXPECT_NE(sell(), "");
    device.behave();
    object.Params.Timeout = 2000;
    object.ApplyDeviceParams();
    // The same line with the same sum is sold again and must not be mistaken for the first. The
    // receipt then holds two lines of 30, which the 60 pays exactly.
    EXPECT_EQ(sell(), "");
    EXPECT_EQ(failure([&] { receipts::CloseCheck(object, 60, 0, 0, 0, 0); }), "");
    EXPECT_EQ(till.documents().back().content.all(1059).size(), 2u);
}

// Each program is killed before 1C has its answer, and 1C never asks again.
TEST_F(Device1C, MakesEqualDaysAsOftenAsTheyCome) {
    object.Open3();
    const std::string cashier =
        "<InputParameters><Parameters CashierName=\"Иванова\"/></InputParameters>";
    std::vector<Form> day = {Form::ShiftOpening, Form::Receipt, Form::ShiftClosing}, expected;
    const auto before = till.documents().size();
    // Each day has the same input as the one before. The steps run outside call, so each must be
    // recognised as new and not be answered with the document of an earlier day.
    for (int days = 1; days <= 3; ++days) {
        std::string answer;
        standard3::OpenShift(object, cashier, answer);
        depositCash(object);
        sell3(object);
        standard3::CloseShift(object, cashier, answer);
        expected.insert(expected.end(), day.begin(), day.end());
        // A day brings a deposit of 20 and a cash sale of 20, which is 4000 in hundredths.
        EXPECT_EQ(till.money(241), days * 4000);
    }
    std::vector<Form> made;
    for (const auto& document : till.documents()) made.push_back(document.form);
    // Drops what the ledger held before the first day, so that kinds and order can be compared as
    // a whole.
    made.erase(made.begin(), made.begin() + static_cast<std::ptrdiff_t>(before));
    EXPECT_EQ(made, expected);
}

// The closing never arrives, and somebody else sells.
TEST_F(Device1C, TakesNoReceiptOfAnotherProgramForItsOwn) {
    const struct {
        HRESULT (ITalvex::*operation)(LONG*);
        Currency sum;
    } others[] = {{&ITalvex49::Sale, {30'000}}, {&ITalvex49::ReturnSale, {100'000}}};
    // The return pays out cash, so the drawer must hold some.
    till.setMoney(241, 100'000);
    object.Params.Timeout = 500;
    object.Open2();
    for (const auto& [operation, sum] : others) {
        int number = 0, shift = 0;
        receipts::OpenCheck(object, true, false, true, number, shift);
        receipts::PrintFiscalString(object, "Чай", 1, 10, 10, 1, 0);
        // The closing is never executed, and the second FF 01 loses its answer, so the object
        // cannot settle the matter at once and the receipt stays in doubt.
        device.misbehave("85", Fault::Deaf);
        device.misbehave("FF 01", Fault::Cut, 0, 2);
        EXPECT_NE(failure([&] { receipts::CloseCheck(object, 10, 0, 0, 0, 0); }), "");
        object.ApplyDeviceParams();
        object.WaitForConnect();
        // Clears the register of the own receipt, so that the other program's sale can be made
        // through the driver directly.
        object.CancelReceipt();
        driver.set(&ITalvex49::Set_Quantity, 1);
        driver.set(&ITalvex49::Set_Price, sum);
        object.Do(operation);
        driver.set(&ITalvex49::Set_Summ1, sum);
        object.Do(&ITalvex49::CloseCheck);
        // Puts the object back into the belief that its receipt is still open. The repeated
        // closing must then fail and not report the foreign receipt as its own.
        object.FIsOpenedCheck = true;
        EXPECT_NE(failure([&] { receipts::CloseCheck(object, 10, 0, 0, 0, 0); }), "");
        object.FIsOpenedCheck = false;
    }
}

// Twice: behind the closing itself, and when the next one has just found it.
TEST_F(Device1C, TellsOfAClosedShiftThoughTheProgramIsKilled) {
    object.Open3();
    call([&] { printing::OpenShift(object); });
    device.misbehave("41", Fault::Vanish, 1);
    EXPECT_NE(failure([&] { printing::PrintZReport(object); }), "");
    device.behave();
    object.ApplyDeviceParams();
    EXPECT_EQ(failure([&] { printing::PrintZReport(object); }), "") << "1C never hears of it";
    // This time 1C does get its answer. Even so it is the closing from before: three calls, and 41
    // was executed once.
    EXPECT_EQ(failure([&] { call([&] { printing::PrintZReport(object); }); }), "");
    EXPECT_EQ(device.executed("41"), 1);
}

// 1C sells the line once more. The receipt must not have it twice.
TEST_F(Device1C, CountsALineOnlyWithItsDiscount) {
    object.Open2();
    int number = 0, shift = 0;
    receipts::OpenCheck(object, true, false, true, number, shift);
    const auto sell = [&] { receipts::PrintFiscalString(object, "Чай", 3, 10, 27, 1, 0); };
    // The line itself is taken and only its discount is refused. The sale of the line therefore
    // fails, although the register already holds it at 30.
    device.answer("86", "86 33", 1);
    EXPECT_NE(failure(sell), "");
    sell();
    // The register now holds 30 + 27 = 57. Even with exactly that sum paid the closing must be
    // refused, and no receipt may reach the ledger.
    EXPECT_EQ(failure([&] { receipts::CloseCheck(object, 57, 0, 0, 0, 0); }),
              "2000 Чек закрыт - операция невозможна");
    EXPECT_EQ(till.documents().back().form, Form::ShiftOpening);
}

// A deposit is known by its sum and by what others have put in, not by a count alone.
TEST_F(Device1C, MovesCashOnceBesideOthers) {
    object.Open3();
    call([&] { printing::OpenShift(object); });
    const auto deposit = [&](double sum) {
        return failure([&] { call([&] { receipts::CashInOutcome(object, sum); }); });
    };
    // Works through the driver alone, so the object learns of this deposit only from the
    // register's counters.
    const auto depositElsewhere = [&](Currency sum) {
        object.ApplyDeviceParams();
        object.WaitForConnect();
        driver.set(&ITalvex49::Set_Summ1, sum);
        object.Do(&ITalvex49::CashIncome);
    };
    for (const Fault fault : {Fault::Cut, Fault::Deaf}) {  // made, not made
        const auto drawer = till.money(241);
        device.misbehave("50", fault);
        // The second 1B loses its answer, so the object cannot tell whether the money went in and
        // has to report a failure.
        device.misbehave("1B", Fault::Cut, 0, 2);
        EXPECT_NE(deposit(5), "");
        device.behave();
        // This raises both the count and the sum in the drawer, and must not pass for the lost
        // deposit of 5.
        if (fault == Fault::Deaf) depositElsewhere({70'000});
        // A deposit of another sum comes first and has to be made in full. The 5 that follows is
        // found as made after Cut and is made now after Deaf.
        EXPECT_EQ(deposit(9), "");
        EXPECT_EQ(deposit(5), "");
        // In hundredths: 500 for the 5, once only, 900 for the 9, and the 700 of the other
        // program.
        EXPECT_EQ(till.money(241), drawer + 500 + 900 + (fault == Fault::Deaf ? 700 : 0));
    }
}

TEST_F(Device1C, SharesItsRegisterWithAnotherProgram) {
    object.Open3();
    call([&] { printing::OpenShift(object); });
    till.set(17, 1, 7, "0");
    int number = 0, shift = 0;
    receipts::OpenCheckFN(object, "", 1, true, number, shift, false);
    receipts::PrintFiscalString(object, "Чай", 1, 10, 10, 1, 0);
    FieldChanges changes(object);
    changes.Write(17, 1, 7, 1);

    // The other program has its own driver and thread, but is joined at once, so the steps follow
    // each other in a fixed order.
    std::thread([&] {
        TMainObject otherDriver;
        TDevice1C other(otherDriver, 1);
        other.Params = object.Params;
        other.Open3();  // which ends what it finds open
        // The changes are still alive in the first object, so putting fields back from here must
        // leave the 1 alone.
        PutBackFields(other);
        EXPECT_EQ(till.setting(17, 1, 7), "1") << "needed by a document that is being made";
    }).join();
    // The other program has ended the receipt with the first line in it. Closing now would make
    // one with this line alone, so the closing must be refused.
    receipts::PrintFiscalString(object, "Сахар", 1, 10, 10, 1, 0);
    EXPECT_EQ(failure([&] { receipts::CloseCheck(object, 20, 0, 0, 0, 0); }),
              "2000 Чек закрыт - операция невозможна");
    EXPECT_EQ(till.documents().back().form, Form::ShiftOpening);
}

TEST_F(Device1C, AsksLittleForALongReceipt) {
    object.Open3();
    call([&] { printing::OpenShift(object); });
    std::string package = packageFor("AmountWithDiscount"), answer;
    const auto first = package.find("<FiscalString"), end = package.find("</Positions>");
    const std::string lines = package.substr(first, end - first);
    for (int more = 2; more < 100; more += 2) package.insert(first, lines);
    package.replace(package.find("Cash=\"20\""), 9, "Cash=\"1000\"");
    device.takeCommands();
    call([&] { standard3::ProcessCheck(object, false, package, answer); });
    EXPECT_EQ(till.documents().back().content.all(1059).size(), 100u);
    // With 100 lines this leaves about 30 commands for everything else, so a question to the
    // register after each line would break the limit.
    EXPECT_LE(device.takeCommands().size(), 130u);
}

// Vanish is not among the first faults here; the test itself uses it for the repeated closing.
INSTANTIATE_TEST_SUITE_P(Of, LostCalls,
                         testing::Values(Fault::Cut, Fault::Restart, Fault::Restarted));

INSTANTIATE_TEST_SUITE_P(Of, LostAnswers, testing::ValuesIn(works),
                         [](const auto& work) { return work.param.name; });

}  // namespace
