// Whole sales of standards 1.7 and 2.2 on the register: what it gets, and that each exists once.

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <thread>

#include "TestCertificates.h"
#include "commands/documents/RegisterMemory.h"
#include "emulator/FiscalService.h"
#include "onec/DeviceFixture.h"
#include "onec/device/FieldChanges.h"
#include "onec/device/Printing1C.h"
#include "onec/device/Tags1C.h"
#include "onec/receipts/Cloud1C.h"
#include "onec/receipts/FiscalLine.h"
#include "onec/receipts/MarkingSession.h"
#include "onec/receipts/ProcessCheck.h"
#include "onec/receipts/Receipts1C.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// The figures belong together: 1.5 at 10.50 makes 15.75, so a test that changes one of them makes
// the line disagree with itself. The first argument is set among the attributes, the second
// between the tags.
std::string tea(const std::string& more = "", const std::string& inside = "") {
    return "<FiscalString Name=\"Чай\" Quantity=\"1.5\" PriceWithDiscount=\"10.50\" "
           "SumWithDiscount=\"15.75\" Tax=\"20\" Department=\"1\" " +
           more + ">" + inside + "</FiscalString>";
}

// Pays 100 in cash whatever the lines add up to, so a sale of one tea leaves change to give. Extra
// parameters become attributes of Parameters, and inside becomes its child elements.
std::string sale(const std::string& lines, const std::string& parameters = "",
                 const std::string& inside = "") {
    return "<CheckPackage><Parameters PaymentType=\"1\" TaxVariant=\"0\" CashierName=\"Иванова\" " +
           parameters + ">" + inside + "</Parameters><Positions>" + lines +
           "</Positions><Payments Cash=\"100\" ElectronicPayment=\"0\" AdvancePayment=\"0\" "
           "Credit=\"0\" CashProvision=\"0\"/></CheckPackage>";
}

// Starts with an open shift and with the tape and command list emptied, so what a test finds there
// comes from its own steps. The emulated till is what counts sales, while number, shift, sign and
// site hold what the driver told 1C about the last one.
class ProcessCheck : public Device1C {
  protected:
    ProcessCheck() {
        till.set(17, 1, 17, "2");  // format 1.05
        object.BPOVersion = 22;
        object.Open3();
        // The expected tape lines below are padded to this width, so another value here breaks
        // their counts of spaces.
        object.FLineLength = 32;
        call([&] { printing::OpenShift(object); });
        till.clearTape();
        device.takeCommands();
    }

    // The second name is the cashier handed over beside the package. A package without CashierName
    // is sold under it, as the test of the older standard shows.
    void process(const std::string& package, bool electronically = false) {
        call([&] {
            receipts::doProcessCheck(object, "Петрова", electronically, package, number, shift,
                                     sign, site);
        });
    }
    // Gives the text of the failure, or an empty string when the sale went through, so a test that
    // expects a refusal compares with "".
    std::string refusal(const std::string& package) {
        return failure([&] { process(package); });
    }
    // Only those whose codes begin so.
    std::vector<std::string> sent(const std::string& codes) {
        std::vector<std::string> commands = device.takeCommands();
        std::erase_if(commands, [&](const std::string& command) {
            return codes.find(command.substr(0, 5)) == std::string::npos;
        });
        return commands;
    }
    // Counts in the till's own records and not in the driver's answers, because a lost answer
    // makes the two differ. Other documents, such as the opening of the shift, are left out.
    std::vector<emulator::Document> sales() const {
        auto documents = till.documents();
        std::erase_if(documents, [](const auto& d) { return d.form != emulator::Form::Receipt; });
        return documents;
    }

    // As a program would that knows nothing of this driver.
    void sellElsewhere(double sum, HRESULT (ITalvex::*operation)(LONG*) = &ITalvex49::Sale) {
        const TMainObject& driver = object.Driver();
        object.WaitForConnect();
        object.Do(&ITalvex49::GetShortECRStatus);
        // A sale that was lost ahead of its closing leaves its receipt open, and the other program
        // has to be rid of that before it can sell.
        if (driver.get(&ITalvex49::Get_ECRMode) == mode::ReceiptOpen)
            object.Do(&ITalvex49::SysAdminCancelCheck);
        driver.set(&ITalvex49::Set_Quantity, 1);
        driver.set(&ITalvex49::Set_Price, DoubleToCurrency(sum));
        object.Do(operation);
        // Pays exactly the price of the one unit sold, so the receipt's total equals the sum
        // given. The tests rely on this to make a foreign sale of 15.75 that looks like tea().
        driver.set(&ITalvex49::Set_Summ1, DoubleToCurrency(sum));
        object.Do(&ITalvex49::CloseCheck);
    }

    int number = 0, shift = 0;
    std::string sign, site;
};

TEST_F(ProcessCheck, SellsALine) {
    object.Params.EnablePaymentSignPrint = true;
    till.set(7, 1, 1, "Бакалея");
    object.ReadDepartments();
    process(sale(tea()));
    // The numbers go low byte first. 60 E3 16 is 1,500,000, the quantity 1.5 in millionths; 1A 04
    // is 1050 and 27 06 is 1575, the price and amount in kopecks.
    const auto commands = device.takeCommands();
    EXPECT_THAT(commands, Contains("FF 46 1E 00 00 00 01 60 E3 16 00 00 00 1A 04 00 00 00 27 06 00 "
                                   "00 00 FF FF FF FF FF 01 01 04 01 2F 2F D7 E0 E9"));
    // 10 27 is 10,000 kopecks, the 100 roubles of cash in the package and not the 15.75 of the
    // line.
    EXPECT_THAT(commands, Contains(StartsWith("FF 45 1E 00 00 00 10 27 00 00 00 ")));
    // Each padded line comes to 32 characters: 21 spaces and the 11 of quantity, sign and price,
    // then 7 for the department, 20 spaces and 5 for the sum, then 27 spaces and the 5 of the last
    // word.
    EXPECT_THAT(till.tape(), HasSubstr("Чай\n" + std::string(21, ' ') + "1.5 \x0B 10.50\nБакалея" +
                                       std::string(20, ' ') + "15.75\n" + std::string(27, ' ') +
                                       "ТОВАР\n" + object.FTaxNames[0] + "\n"));
    ASSERT_EQ(sales().size(), 1u);
    // Number and sign are compared with the till's own document, so a driver that made them up or
    // took them from an earlier document would fail here.
    EXPECT_EQ(number, static_cast<int>(sales()[0].number));
    EXPECT_EQ(sign, std::to_string(sales()[0].sign));
    EXPECT_EQ(shift, 1);
    EXPECT_FALSE(object.FIsOpenedCheck);
}

TEST_F(ProcessCheck, TellsTheTaxOfficeWhatItWants) {
    process(
        sale(tea("ExciseAmount=\"1.15\" SignSubjectCalculationAgent=\"3\"",
                 "<AgentData PayingAgentPhone=\"+79991234567\"/><PurveyorData PurveyorName=\"\"/>"),
             "AgentSign=\"5\" CustomerPhone=\"+79990000000\"",
             "<PurveyorData/><UserAttribute Name=\"A\" Value=\"B\"/>"));
    // ElementsAre also fixes the order and rules out extra commands: tags of the receipt go ahead
    // of those of the line, and the empty PurveyorData sends nothing. Agent signs become bits, so
    // 5 gives 20 (1 shifted by 5) and 3 gives 08. The excise of 1.15 is 73, or 115 kopecks. The
    // length of a structure counts the headers of its members: 10 hex is 4 for the inner header
    // and 12 for the phone.
    EXPECT_THAT(sent("FF 4D FF 0C"),
                ElementsAre(HasSubstr("2B 37"),                  // the customer
                            "FF 0C 1E 00 00 00 21 04 01 00 20",  // the agent
                            "FF 0C 1E 00 00 00 3C 04 0A 00 3D 04 01 00 41 3E 04 01 00 42",
                            "FF 4D 1E 00 00 00 CD 04 06 00 73 00 00 00 00 00",
                            "FF 4D 1E 00 00 00 C7 04 10 00 31 04 0C 00 2B 37 39 39 39 31 32 33 34 "
                            "35 36 37",
                            "FF 4D 1E 00 00 00 C6 04 01 00 08"));
    // An excise that is no number, or is below zero, is dropped without a tag, whereas a wrong
    // amount in SumWithDiscount refuses the whole package.
    process(sale(tea("ExciseAmount=\"много\"") + tea("ExciseAmount=\"-1\"")));
    EXPECT_THAT(sent("FF 4D"), testing::IsEmpty());
}

TEST_F(ProcessCheck, SendsStructuresInStructures) {
    using Members = Tag1C::Members;
    // Currency counts ten-thousandths of a rouble, hence the factor of 100: 12345 kopecks become
    // 1,234,500 units and go out as 39 30, which is 12345 again.
    const auto payment = [](std::int64_t kopecks, std::uint8_t method, const char* id) {
        return Tag1C{1235, Members{{1082, Currency{kopecks * 100}}, {1236, method}, {1237, id}}};
    };
    // The tags are those of a document, so a receipt is opened first. Its own commands are then
    // taken away to leave the tags alone.
    receipts::OpenCheckFN(object, "", 1, true, number, shift, false);
    device.takeCommands();
    // A payment is 20 bytes: 4 of header and 6 of sum, then twice 4 and 1. With its own header it
    // takes 24, so two make the outer length 30 hex, or 48. Day 44260 is 5 March 2021 and goes as
    // seconds since 1970. The empty text of 1227 is not sent. The second identifier, Б, becomes
    // 81, its place in code page 866.
    SendTags(object, TagOf::Document,
             {{1234, Members{payment(12345, 1, "A"), payment(55, 2, "Б")}},
              {1178, Tag1C::Date{44260}},
              {1227, ""}});
    EXPECT_THAT(sent("FF 0C"),
                ElementsAre("FF 0C 1E 00 00 00 D2 04 30 00 D3 04 14 00 3A 04 06 00 39 30 00 00 00 "
                            "00 D4 04 01 00 01 D5 04 01 00 41 D3 04 14 00 3A 04 06 00 37 00 00 00 "
                            "00 00 D4 04 01 00 02 D5 04 01 00 81",
                            "FF 0C 1E 00 00 00 9A 04 04 00 80 74 41 60"));
}

// When the rounded price misses the amount by too much, the line is split in two with prices a
// kopeck apart. Thirty for 10.00 at .33 give 9.90, so 10 units, one for each kopeck lacking, go at
// .34. Three at 3.33 give 9.99, and that single kopeck is let pass. A quantity of zero is sold as
// one.
TEST(FiscalLines, HavePricesThatMakeUpTheAmount) {
    const struct {
        double quantity, amount;
        std::vector<std::array<double, 3>> lines;  // quantity, price, amount
    } cases[] = {
        {0, 10, {{1, 10, 10}}},
        {3, 10, {{3, 3.33, 10}}},
        {30, 10, {{20, .33, 6.60}, {10, .34, 3.40}}},
        {7.5, 1, {{5.5, .13, .72}, {2, .14, .28}}},
        {100, 1.15, {{85, .01, .85}, {15, .02, .30}}},
    };
    for (const auto& [quantity, amount, expected] : cases) {
        std::vector<std::array<double, 3>> lines;
        // The price of 1 fits none of the cases but is handed in all the same: the expected prices
        // follow from amount and quantity.
        for (const auto& line :
             receipts::RegisterLines({.Amount = amount, .Quantity = quantity, .Price = 1}))
            lines.push_back({line.Quantity, line.PriceWithDiscount, line.SumWithDiscount});
        // The doubles are compared exactly, so the sums must come back rounded to kopecks: 5.5 at
        // .13 is .715 and has to be .72.
        EXPECT_EQ(lines, expected) << quantity;
    }
}

TEST_F(ProcessCheck, SellsByTheOlderStandard) {
    object.BPOVersion = 21;
    // Thirty at 0.4 would be 12, but the amount is 10, so the tape shows a discount of 2.00. Here
    // too the line is split: 20 at 33 kopecks make 660 (94 02), and 10 at 34 make 340 (54 01).
    process(
        "<CheckPackage><Parameters PaymentType=\"1\" TaxVariant=\"0\"/><Positions>"
        "<FiscalString Name=\"&amp;discount;1\" Quantity=\"30\" Price=\"0.4\" Amount=\"10\" "
        "Tax=\"none\"/></Positions><Payments Cash=\"10\"/></CheckPackage>");
    EXPECT_THAT(
        sent("FF 46"),
        ElementsAre(StartsWith("FF 46 1E 00 00 00 01 00 2D 31 01 00 00 21 00 00 00 00 94 02"),
                    StartsWith("FF 46 1E 00 00 00 01 80 96 98 00 00 00 22 00 00 00 00 54 01")));
    // The package names no cashier, so the name handed over beside it ends up in the register's
    // table.
    EXPECT_EQ(till.setting(2, 30, 2), "Петрова");
    EXPECT_THAT(till.tape(), HasSubstr("СКИДКА" + std::string(22, ' ') + "2.00\n"));
}

TEST_F(ProcessCheck, RefusesAWrongPackageAheadOfAllCommands) {
    auto package = sale(tea());
    package.replace(package.find("15.75"), 5, "10,00");
    EXPECT_EQ(refusal(package), "Wrong Double XML Value SumWithDiscount: 10,00");
    // The package is read to its end before the register hears anything, so a mistake in it leaves
    // no receipt behind to cancel.
    EXPECT_THAT(device.takeCommands(), testing::IsEmpty());
}

TEST_F(ProcessCheck, CancelsWhatFails) {
    // The line is answered as accepted, so that the failure comes with the tag behind it, when a
    // receipt is already open. Answer 33 is hexadecimal and appears as 51 in the message.
    device.answer("FF 46", "FF 46 00 1E", 1);
    device.answer("FF 4D", "FF 4D 33", 1);
    EXPECT_THAT(refusal(sale(tea("MeasurementUnit=\"кг\""))),
                StartsWith("51 Ошибка передачи тега 1197"));
    EXPECT_EQ(device.executed("88"), 1);
    // A report right after the refusal shows that the register is free again and that the next
    // sale starts from a clean state.
    printing::PrintXReport(object);
    // A department of 17 is noticed later than a wrong number, with the receipt already open. That
    // is why this refusal raises the count of 88, the cancelling, to two.
    EXPECT_EQ(refusal(sale("<FiscalString Name=\"Чай\" Quantity=\"1\" PriceWithDiscount=\"1\" "
                           "SumWithDiscount=\"1\" Tax=\"20\" Department=\"17\"/>")),
              "Invalid Department value");
    EXPECT_EQ(device.executed("88"), 2);
    device.answer("FF 45", "FF 45 33", 1);
    EXPECT_THAT(refusal(sale(tea())), StartsWith("51 Ошибка закрытия чека"));
    printing::PrintXReport(object);
    EXPECT_EQ(sales().size(), 0u);
}

TEST_F(ProcessCheck, PutsThePrintSettingBack) {
    // The field starts at "0" so that both the change to 1 and the return can be told apart from
    // doing nothing.
    till.set(17, 1, 7, "0");
    device.answer("FF 46", "FF 46 33", 1);
    EXPECT_NE(failure([&] { process(sale(tea()), true); }), "");
    EXPECT_EQ(till.setting(17, 1, 7), "0");
    process(sale(tea()), true);
    EXPECT_EQ(till.setting(17, 1, 7), "0");
    // Two writes of 1, one for each sale, prove that the setting was really changed in both.
    // Without this count the test would pass if the driver never touched the field.
    EXPECT_EQ(device.executed("1E 1E 00 00 00 11 01 00 07 01"), 2);
}

TEST_F(ProcessCheck, SellsOnceWhateverIsLost) {
    // The closing is carried out but its answer is lost. The driver has to ask the register what
    // became of it, and reports the sale as made without closing a second time.
    device.misbehave("FF 45", emulator::Fault::Cut);
    process(sale(tea()));
    ASSERT_EQ(sales().size(), 1u);
    EXPECT_EQ(sign, std::to_string(sales()[0].sign));

    // Now nobody can ask the register, and 1C hands the same sale in again.
    device.misbehave("FF 45", emulator::Fault::Cut);
    device.misbehave("FF 01", emulator::Fault::Cut, 0, 2);  // behind the closing
    // The INN makes this package differ from the first sale, so the lost one cannot be taken for
    // the one already told.
    const std::string package = sale(tea(), "CustomerINN=\"7701234567\"");
    EXPECT_NE(refusal(package), "");
    EXPECT_EQ(sales().size(), 2u);
    // Cleared so that the values checked below must come from the repeated call and not from an
    // earlier one.
    number = shift = 0;
    process(package);
    ASSERT_EQ(sales().size(), 2u);
    EXPECT_EQ(number, static_cast<int>(sales()[1].number));
    EXPECT_EQ(sign, std::to_string(sales()[1].sign));
    EXPECT_EQ(shift, 1);
    // The lost sale was told by the call before and is settled with that. The same package now
    // means a new sale, and a driver that went on remembering it would cheat the till of one.
    process(package);
    EXPECT_EQ(sales().size(), 3u) << "a customer who buys the same";
}

TEST_F(ProcessCheck, SellsOnceWhateverIsMadeMeanwhile) {
    // Cuts the answer to the command and then the given occurrence of the question by which the
    // driver would find out, so it cannot tell whether the operation was made.
    const auto lose = [&](const char* command, const char* question, int occurrence) {
        device.misbehave(command, emulator::Fault::Cut);
        device.misbehave(question, emulator::Fault::Cut, 0, occurrence);
    };
    const std::string package = sale(tea(), "CustomerINN=\"7701234567\"");
    lose("FF 45", "FF 01", 2);
    EXPECT_NE(refusal(package), "");
    const std::string first = std::to_string(sales().at(0).sign);

    // Cash put into the drawer has the same trouble as a sale: repeated after a lost answer, it
    // must not be counted twice.
    const auto deposit = [&] { call([&] { receipts::CashInOutcome(object, 5); }); };
    // Read after the first sale, so its cash is already inside and the sums below hold just the
    // deposits and the second customer's 15.75.
    const auto drawer = till.money(241);
    lose("50", "1B", 2);
    EXPECT_NE(failure(deposit), "");
    receipts::MakeText(object, false, true, [&] { printing::PrintText2(object, "Слип", true); });
    // Without the INN this is another package, so it is sold at once, while the first sale stays
    // remembered as lost.
    process(sale(tea()));  // the next customer buys the same
    EXPECT_EQ(sales().size(), 2u);
    device.answer("41", "41 4F", 1);  // the shift goes on
    // A closing of the shift that fails must not make the driver forget the lost sale, which the
    // next call still has to find.
    EXPECT_NE(failure([&] { printing::PrintZReport(object); }), "");
    process(package);
    EXPECT_EQ(sales().size(), 2u);
    EXPECT_EQ(sign, first);
    // The first repeat reports the deposit that was already made, so the drawer holds one of 500
    // kopecks. The second repeat is a new deposit and brings it to 1000.
    deposit();
    EXPECT_EQ(till.money(241), drawer + 500 + 1575);
    deposit();
    EXPECT_EQ(till.money(241), drawer + 1000 + 1575);
    process(package);
    EXPECT_EQ(sales().size(), 3u);
}

TEST_F(ProcessCheck, SellsOnceThoughTheProgramIsKilled) {
    device.misbehave("FF 45", emulator::Fault::LoseAnswer);
    // The child opens the register itself, so the parent's connection has to be given up before
    // the fork.
    object.Disconnect();
    const std::string package = sale(tea());
    const pid_t program = fork();
    // The child has copies of the variables, so number and sign never reach the parent, which must
    // learn them from the repeated call. _exit ends it without running the destructors and test
    // machinery it shares with the parent.
    if (program == 0) {
        TMainObject ownDriver;
        TDevice1C own(ownDriver, 1);
        own.Params = object.Params;
        own.BPOVersion = 22;
        own.Open3();
        receipts::doProcessCheck(own, "Петрова", true, package, number, shift, sign, site);
        _exit(0);
    }
    while (device.executed("FF 45") == 0) std::this_thread::yield();
    // The kill comes once the register has executed the closing, while the child still waits for
    // an answer. Waiting for its end keeps it from touching the register during the checks.
    kill(program, SIGKILL);
    waitpid(program, nullptr, 0);
    ASSERT_EQ(sales().size(), 1u);
    EXPECT_EQ(till.setting(17, 1, 7), "1");  // no paper

    object.Open3();
    // The old value survives the killed process, so a different process can write it back.
    PutBackFields(object);  // as ahead of every operation
    EXPECT_EQ(till.setting(17, 1, 7), "0");
    // The killed program sold electronically and this call does not, and still it is recognised as
    // the same sale.
    process(package);
    EXPECT_EQ(sales().size(), 1u);
    EXPECT_EQ(sign, std::to_string(sales()[0].sign));
    process(package);
    EXPECT_EQ(sales().size(), 2u) << "a customer who buys the same";
}

TEST_F(ProcessCheck, ForgetsALostSaleWhenAnotherProgramClosesTheShift) {
    device.misbehave("FF 45", emulator::Fault::Cut);
    device.misbehave("FF 01", emulator::Fault::Cut, 0, 2);
    EXPECT_NE(refusal(sale(tea())), "");
    object.WaitForConnect();
    // The shift is closed past the driver, which has to notice that by itself. A lost sale of a
    // closed shift is no longer matched, so the same package makes a second one.
    object.Do(&ITalvex49::PrintReportWithCleaning);
    process(sale(tea()));
    EXPECT_EQ(sales().size(), 2u);
}

TEST_F(ProcessCheck, LeavesARegisterThatIsGoneForLater) {
    till.set(17, 1, 7, "0");
    // A short timeout keeps the test quick while the register is silent.
    object.Params.Timeout = 100;
    object.ApplyDeviceParams();
    receipts::OpenCheckFN(object, "", 1, true, number, shift, false);
    FieldChanges changes(object);
    changes.Write(17, 1, 7, 1);
    device.fallSilent(true);
    EXPECT_NE(failure([&] { object.WaitForConnect(); }), "");
    device.clearTranscript();
    // With the register known to be gone, neither putting back nor cancelling sends a byte. Both
    // stay owed and are made good below, once it answers again.
    changes.PutBack();
    receipts::CancelFailed(object);
    EXPECT_EQ(device.transcript(), "") << "a cashier waits for each question";

    device.fallSilent(false);
    object.ApplyDeviceParams();  // as ahead of every operation
    receipts::CancelLeftOpen(object);
    PutBackFields(object);
    EXPECT_EQ(till.setting(17, 1, 7), "0");
    // The report works only if the receipt opened above was really cancelled.
    EXPECT_EQ(failure([&] { printing::PrintXReport(object); }), "");
}

TEST_F(ProcessCheck, TakesNoSaleOfAnotherProgramForItsOwn) {
    object.Params.Timeout = 100;
    object.ApplyDeviceParams();
    const auto lose = [&] {
        // Unlike Cut, this fault keeps the command from being carried out: after it, the till
        // holds nothing but the two foreign sales.
        device.misbehave("FF 45", emulator::Fault::Deaf);
        device.misbehave("FF 01", emulator::Fault::Cut, 0, 2);
        EXPECT_NE(refusal(sale(tea())), "");
    };
    lose();
    sellElsewhere(500);
    // The sum is that of the lost sale, but another sale stands before it. The driver must not
    // take it for its own merely because the amounts agree, so the package is sold and makes the
    // third.
    sellElsewhere(15.75);
    ASSERT_EQ(sales().size(), 2u);
    process(sale(tea()));
    EXPECT_EQ(sales().size(), 3u);

    lose();
    // Now the next document has the right sum but is a return. The return and the new sale bring
    // three to five.
    sellElsewhere(15.75, &ITalvex49::ReturnSale);
    process(sale(tea()));
    EXPECT_EQ(sales().size(), 5u);
}

TEST_F(ProcessCheck, ForgetsALostSaleWithItsStorage) {
    const auto lose = [&] {
        device.misbehave("FF 45", emulator::Fault::Cut);
        device.misbehave("FF 01", emulator::Fault::Cut, 0, 2);
        EXPECT_NE(refusal(sale(tea())), "");
        object.WaitForConnect();
    };
    const auto replaceStorage = [&] {
        till.replaceStorage();
        // A new storage has to be registered and its shift opened before it can sell. Its
        // documents start afresh, which is why one sale is found in it afterwards, and numbers
        // known from the old storage may come up again.
        object.Driver().set(&ITalvex49::Set_INN, "7701234567");
        object.Driver().set(&ITalvex49::Set_KKTRegistrationNumber, "0000000001012345");
        object.Do(&ITalvex49::FNBuildRegistrationReport);
        object.Do(&ITalvex49::OpenSession);
        sellElsewhere(15.75);
        ASSERT_EQ(sales().size(), 1u);
    };
    lose();
    replaceStorage();
    process(sale(tea()));
    EXPECT_EQ(sales().size(), 2u);

    lose();
    // The lost sale is now no longer the last thing the driver did, so it must be dropped by
    // another path than in the first half.
    process(sale(tea(), "CustomerINN=\"7701234567\""));  // the lost one waits for its call
    replaceStorage();
    // With the one made during the replacement, three foreign sales of the same sum stand in the
    // new storage, and none may pass for the lost one. The package makes the fourth.
    sellElsewhere(15.75);
    sellElsewhere(15.75);
    process(sale(tea()));
    EXPECT_EQ(sales().size(), 4u);
}

TEST_F(ProcessCheck, NeverLacksWhatARestartHasLost) {
    const std::string package = sale(tea() + tea(), "CustomerEmail=\"a@b.ru\"");
    std::size_t made = 0;
    // The receipt vanishes once behind a tag and once behind a line. Had the driver gone on, the
    // sale would lack the address or one of the two teas.
    for (const char* lastAnswer : {"FF 0C 00", "FF 46 00"}) {
        loseReceiptBehind(lastAnswer);
        EXPECT_THAT(refusal(package), StartsWith("2000 ")) << lastAnswer;
        EXPECT_EQ(sales().size(), made);
        process(package);
        ASSERT_EQ(sales().size(), ++made);
        // The repeat must hold both lines and the customer's address, so it was built from the
        // start and not continued.
        EXPECT_EQ(sales().back().content.all(1059).size(), 2u);
        EXPECT_EQ(sales().back().content.part(1008).text(), "a@b.ru");
    }
    device.onPiece(nullptr);
}

TEST_F(ProcessCheck, LeavesNoReceiptOpenThatItCouldNotCancel) {
    device.answer("FF 45", "FF 45 33", 1);
    // The cancelling fails as well, so the receipt stays open until the next operation, which has
    // to clear it away first.
    device.answer("88", "88 4B", 1);
    EXPECT_NE(refusal(sale(tea())), "");
    receipts::CancelLeftOpen(object);  // as ahead of every operation
    EXPECT_EQ(failure([&] { printing::PrintXReport(object); }), "");
}

const std::string session =
    "<SessionRegistrationParameters><Parameters CashierName=\"Иванова\" PaymentType=\"1\"/>"
    "</SessionRegistrationParameters>";

TEST_F(ProcessCheck, ChecksMarkingCodesWithinTheReceipt) {
    marking1c::OpenSessionRegistrationKM(object, session);
    device.takeCommands();
    // This answer serves one request, the first mark. The two below are bound to the bytes of
    // their codes and so serve the others.
    device.answer("FF 61", "FF 61 00 03 00 02 07 00 0F 3D 08 01 00 01", 1);
    device.answer("FF 69", "FF 69 00 0F");
    std::string results;
    // The doubled backslash leaves the four characters \x1d in the XML. They are sent as the one
    // byte 1D, which makes the code 10 bytes long, as the 0A ahead of it says.
    const std::string marks =
        "<ControlMarks><Mark GUID=\"1\" MarkingCode=\"0123456789\" State=\"1\"/>"
        "<Mark GUID=\"2\" MarkingCode=\"01234\\x1d6789\" State=\"1\"/>"
        "<Mark GUID=\"3\" MarkingCode=\"0123456780\" State=\"1\"/></ControlMarks>";
    device.answer("FF 61 1E 00 00 00 01 00 0A 00 30 31 32 33 34 1D", "FF 61 00 01 00 02 00");
    // The server has checked this one, and found the code wrong.
    device.answer("FF 61 1E 00 00 00 01 00 0A 00 30 31 32 33 34 35 36 37 38 30",
                  "FF 61 00 03 00 02 07 00 0D 3D 08 01 00 01");
    marking1c::ExecuteCheckKM(object, marks, results);
    // Each request is followed by its own FF 69 before the next code is asked about, with 01 for
    // the mark that may be sold and 00 for the two that may not.
    EXPECT_THAT(
        sent("FF 61 FF 69"),
        ElementsAre(
            "FF 61 1E 00 00 00 01 00 0A 00 30 31 32 33 34 35 36 37 38 39", "FF 69 1E 00 00 00 01",
            "FF 61 1E 00 00 00 01 00 0A 00 30 31 32 33 34 1D 36 37 38 39", "FF 69 1E 00 00 00 00",
            "FF 61 1E 00 00 00 01 00 0A 00 30 31 32 33 34 35 36 37 38 30", "FF 69 1E 00 00 00 00"));
    EXPECT_THAT(results, HasSubstr("GUID=\"1\" SaleEnable=\"True\""));
    EXPECT_THAT(results, HasSubstr("GUID=\"2\" SaleEnable=\"False\""));
    EXPECT_THAT(results, HasSubstr("GUID=\"3\" SaleEnable=\"False\""));

    marking1c::CloseSessionRegistrationKM(object);
    device.answer("FF 67", "FF 67 00 00 00 00");
    process(sale(tea("", "<GoodCodeData MarkingCode=\"0123456789\"/>")));
    // The session and the sale together come to a single 8D, so the sale goes into the receipt
    // that the session opened and no second one is made.
    EXPECT_EQ(device.executed("8D"), 1);
    EXPECT_EQ(device.executed("FF 67"), 1);
    EXPECT_EQ(shift, 1);
    EXPECT_FALSE(object.FSessionRegOpened);
}

TEST_F(ProcessCheck, CancelsTheReceiptOfASessionThatItCannotUse) {
    // A return pays money out, so the drawer has to hold some.
    receipts::CashInOutcome(object, 1000);  // for the return
    marking1c::OpenSessionRegistrationKM(object, session);
    std::string package = sale(tea());
    package.replace(package.find("PaymentType=\"1\""), 15, "PaymentType=\"2\"");
    // The session was registered as a sale, so a package for a return cannot use its receipt. That
    // receipt is cancelled, and the same package then succeeds with one of its own.
    EXPECT_NE(refusal(package), "");
    EXPECT_EQ(device.executed("88"), 1);
    process(package);
    // The complaint is about the XML, which shows that no session is left over to stand in the
    // way.
    EXPECT_EQ(failure([&] { marking1c::OpenSessionRegistrationKM(object, "<a/>"); }),
              "Error XML SessionRegistrationParameters node ");
}

// Sells through the cloud service emulated here, whose journal shows which documents it was sent.
// The answers queued by a test are used up in order, one for each request.
class CloudShop : public Device1C {
  protected:
    CloudShop() {
        openssl({"genrsa", "-out", certificates.file("sign.key"), "2048"});
        // The fp is greater than a signed 32-bit number can hold, so the sign must be carried
        // through without being cut.
        service.receipt =
            R"({"id":"x","fnsWebsite":"nalog.gov.ru","documentNumber":12,"shiftNumber":"",)"
            R"("documentIndex":7,"processedAt":"2024-05-17T13:45:10","fp":4063516280})";
        receipts::cloudHttps = certificates.client();
        object.BPOVersion = 22;
        object.Params.ODServerURL = service.server.url();
        object.Params.ODINN = "7701234567";
        object.Params.ODCertFileName = certificates.file("client.pem");
        object.Params.ODKeyFileName = certificates.file("client.key");
        object.Params.ODSignKeyFileName = certificates.file("sign.key");
        object.Params.ODRetryCount = 2;
    }
    // The client settings belong to the whole program, so they are reset before the certificates
    // of this test go away.
    ~CloudShop() override { receipts::cloudHttps = {}; }

    // Sells without the wrapping of process(), so the document stays remembered as not yet told
    // until ForgetTold is called.
    void make(TDevice1C& till, const std::string& parameters = "") {
        receipts::doProcessCheckOD(till, sale(tea(), parameters), number, shift, sign, site);
    }
    void process(const std::string& parameters = "") {
        call([&] { make(object, parameters); });
    }
    // Moves the remembered sending times back instead of waiting. The key, made of address, INN
    // and closing space, must be the one the driver files its documents under, or nothing grows
    // older.
    void pass(std::chrono::seconds time) {
        remember(service.server.url() + " 7701234567 ", [&](RegisterMemory& memory) {
            for (auto& [call, document] : memory.cloudDocuments) document.sentAt -= time.count();
        });
    }

    // The service is built from the certificates, so they have to be declared ahead of it.
    const TestCertificates certificates;
    emulator::FiscalService service{certificates.server()};
    int number = 0, shift = 0;
    std::string sign, site;
};

const std::string created = "201 Created", accepted = "202 Accepted";

TEST_F(CloudShop, MakesAReceiptForEachSale) {
    // One answer for the sending and two for the questions that ODRetryCount allows. The receipt
    // is still not ready after them, so the sale fails though the service has it.
    service.answers = {created, accepted, accepted};
    EXPECT_NE(failure([&] { process(); }), "");
    process("CustomerINN=\"7701234567\"");  // another customer
    EXPECT_EQ(service.journal.size(), 2u);
    // Asks about the first document instead of sending another, so the journal stays at two even
    // though a different customer came between.
    process();
    EXPECT_EQ(service.journal.size(), 2u);
    EXPECT_EQ(std::to_string(number) + " " + std::to_string(shift) + " " + sign + " " + site,
              "12 1 4063516280 nalog.gov.ru");
    for (const char* unheard : {"made", "killed ahead of the answer"}) {
        // The first round makes a new receipt. The second gets the same one again, because nothing
        // has confirmed that 1C was told, and ForgetTold is what makes the next sale a new one.
        make(object);
        EXPECT_EQ(service.journal.size(), 3u) << unheard;
    }
    FiscalDocument::ForgetTold(object);
    process();
    EXPECT_EQ(service.journal.size(), 4u);
}

TEST_F(CloudShop, MakesTheSameSaleOfAnotherDayAnew) {
    using namespace std::chrono_literals;
    const std::string unknown = "404 Not Found";
    // The fourth answer says that the service does not know the document, so it is sent again
    // under its old id, and the check of ids[0] against ids[1] confirms that.
    service.answers = {created, accepted, accepted, unknown, "", accepted, accepted};
    EXPECT_NE(failure([&] { process(); }), "");
    pass(23h + 30min);
    EXPECT_NE(failure([&] { process(); }), "") << "sent again";
    // It is now 47 hours since the first sending but 23.5 since the second. The document is still
    // asked about, so its age counts from the last sending.
    pass(23h + 30min);
    service.answers = {accepted, accepted};
    EXPECT_NE(failure([&] { process(); }), "");
    // Past a day the same package is taken for a new sale and gets a new id.
    pass(25h);
    process();
    const auto& ids = service.journal;
    ASSERT_EQ(ids.size(), 3u);
    EXPECT_EQ(ids[0], ids[1]);
    EXPECT_NE(ids[0], ids[2]);
}

TEST_F(CloudShop, TwoTillsSellTheSameAtTheSameMoment) {
    TDevice1C other(driver, 2);
    other.BPOVersion = 22;
    other.Params = object.Params;
    // Set after the parameters were copied, so just the first till waits long between its
    // questions, which leaves the second time to sell meanwhile.
    object.Params.ODRetryTimeout = 2;
    for (const bool isLost : {false, true}) {
        service.journal.clear();
        service.answers = {created, accepted};  // the first till's
        // The empty answer stands for a loss: the second till's document reaches the journal, but
        // the till does not learn of it.
        if (isLost) service.answers.insert(service.answers.end(), {"", accepted, accepted});
        const std::size_t before = service.server.requests().size();
        std::jthread first([&] {
            // Own variables, since the second till writes the members of the same names at the
            // same moment.
            int number = 0, shift = 0;
            std::string sign, site;
            receipts::doProcessCheckOD(object, sale(tea()), number, shift, sign, site);
            FiscalDocument::ForgetTold(object);
        });
        while (service.server.requests().size() < before + 2) std::this_thread::yield();
        // By now the first till has sent its document and asked once. The second till must send
        // its own and not pick up the first one's, which is equal in every word.
        EXPECT_EQ(failure([&] { make(other); }).empty(), !isLost);
        first.join();
        if (isLost) make(other);
        FiscalDocument::ForgetTold(other);
        ASSERT_EQ(service.journal.size(), 2u);
        EXPECT_NE(service.journal[0], service.journal[1]);
    }
}

// With no tax system chosen the answer is "0" and not empty. Several are joined by commas in the
// order of their numbers.
TEST(Cloud1C, SaysWhatTheServiceIs) {
    TDeviceParams17 params;
    EXPECT_EQ(receipts::GetODTaxSystems(params), "0");
    params.ODTaxOSN = params.ODTaxUSNDMR = true;
    params.ODFFDVersion = 3;
    EXPECT_EQ(receipts::GetODTaxSystems(params), "0,2");
    EXPECT_EQ(receipts::GetODFFDVersion(params), "1.0.5");
}

}  // namespace
