// Whole sales and corrections of standards 3.x, and their copies: what the register gets, and that
// each exists once.

#include <sys/wait.h>

#include <csignal>
#include <semaphore>

#include "TestCertificates.h"
#include "emulator/FiscalService.h"
#include "onec/DeviceFixture.h"
#include "onec/Xmllint.h"
#include "onec/device/FieldChanges.h"
#include "onec/device/Printing1C.h"
#include "onec/receipts/Cloud1C.h"
#include "onec/receipts/Receipts1C.h"
#include "onec/receipts/Receipts3.h"

using namespace talvex::standard3;
using emulator::Form;
using emulator::zeros;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace {

// Sends whole XML sales and corrections to an emulated register and compares three things: the
// commands it received, the documents it holds and the answer for 1C. Small builders compose the
// package, the fixture's process() runs it, and sent() and made() fetch what came of it. The
// command log is emptied by reading, so a test clears it before the step it wants to see. Many
// tests break the exchange at a chosen command and then count documents, because a repeat must
// neither lose a receipt nor make a second one. The last test sends such packages to an emulated
// cloud service.
std::string line(const std::string& name, double amount, const std::string& vat,
                 const std::string& more = "", const std::string& inside = "") {
    return fmt::format(
        "<FiscalString Name=\"{}\" Quantity=\"1\" PriceWithDiscount=\"{}\" "
        "AmountWithDiscount=\"{}\" VATRate=\"{}\" {}>{}</FiscalString>",
        name, amount, amount, vat, more, inside);
}

// 1.5 at 10.50 makes 15.75, and the 20% contained in it is 15.75 * 20 / 120 = 2.625, rounded to
// 2.63. SellALine finds these very numbers in the bytes, so a change here changes the expected
// commands there.
const std::string tea =
    "<FiscalString Name=\"Чай\" Quantity=\"1.5\" PriceWithDiscount=\"10.50\" "
    "AmountWithDiscount=\"15.75\" VATRate=\"20\" VATAmount=\"2.63\"/>";

// The texts land in different places: parameters become attributes of Parameters, inside its child
// nodes, and behind follows Payments. Cash need not equal the sum of the lines; tea for 15.75 is
// mostly paid with 20.
std::string sale(const std::string& lines, double cash, const std::string& parameters = "",
                 const std::string& inside = "", const std::string& behind = "") {
    return fmt::format(
        "<CheckPackage><Parameters CashierName=\"Иванова\" OperationType=\"1\" "
        "TaxationSystem=\"0\" {}>{}</Parameters><Positions>{}</Positions>"
        "<Payments Cash=\"{}\" ElectronicPayment=\"0\" PrePayment=\"0\" PostPayment=\"0\" "
        "Barter=\"0\"/>{}</CheckPackage>",
        parameters, inside, lines, cash, behind);
}

// Goes into sale() as inside. The time of day is there to be dropped: the corrections below expect
// 80 74 41 60, which is 1614902400, midnight of 5 March 2021.
const std::string correctionData =
    "<CorrectionData Type=\"0\" Description=\"Акт\" Date=\"2021-03-05T12:30:00\" Number=\"17\"/>";

// Each test gets a fresh device with its shift already open and an empty command log. Receipts are
// therefore counted from zero, unless the test itself makes some.
class Receipts3 : public Device1C {
  protected:
    Receipts3() {
        object.Open3();
        call([&] { printing::OpenShift(object); });
        // Drops the commands of opening, or they would turn up in the first sent() of a test.
        device.takeCommands();
    }

    // The answer, or what 1C reads.
    std::string process(const std::string& package, bool isCorrection = false,
                        bool electronically = false) {
        std::string answer;
        const std::string text = failure([&] {
            // Stands inside failure() together with the operation, so an error from putting fields
            // back is returned like one from the sale.
            PutBackFields(object);
            call([&] {
                (isCorrection ? ProcessCorrectionCheck : ProcessCheck)(object, electronically,
                                                                       package, answer);
            });
        });
        // An empty text means that nothing was thrown. After a failure the answer is left out, so
        // a test that expects "<?xml" at the start also proves success.
        return text.empty() ? answer : text;
    }
    // Right only for the latest document of made(): the number within the shift is taken from the
    // count of all receipts so far. Asked about an earlier one, it would name too high a number.
    std::string answerFor(const emulator::Document& document) const {
        return fmt::format(
            "CheckNumber=\"{}\" ShiftClosingCheckNumber=\"{}\" "
            "AddressSiteInspections=\"{}\" "
            "FiscalSign=\"{}\"",
            document.number, made().size(), till.setting(18, 1, 13), document.sign);
    }
    // Opening the shift and other service documents are left out. So are strict forms, which is
    // why AreFoundAmongStrictForms reads till.documents() itself.
    std::vector<emulator::Document> made() const {
        auto documents = till.documents();
        std::erase_if(documents, [](const auto& document) {
            return document.form != Form::Receipt && document.form != Form::Correction;
        });
        return documents;
    }
    // Only those that begin so.
    std::vector<std::string> sent(const std::vector<std::string>& starts) {
        // Taking empties the log, so commands that match none of the starts are gone as well. Ask
        // for all the starts in one call.
        std::vector<std::string> commands = device.takeCommands();
        std::erase_if(commands, [&](const std::string& command) {
            return std::ranges::none_of(
                starts, [&](const std::string& start) { return command.starts_with(start); });
        });
        return commands;
    }
    // Cash is moved to show that the register takes ordinary work again, so each call adds 1 to
    // the drawer. The two settings are fields that a sale switches on for its own time: field 14
    // of table 1, and field 7 of table 17 for electronic receipts. Both must be back at 0, after a
    // failure too.
    void expectNothingOpen() {
        EXPECT_EQ(failure([&] { receipts::CashInOutcome(object, 1); }), "");
        EXPECT_EQ(till.setting(1, 1, 14), "0");
        EXPECT_EQ(till.setting(17, 1, 7), "0");
    }
};

TEST_F(Receipts3, SellALine) {
    const std::string answer = process(sale(tea, 20));
    // Numbers travel with the low byte first. Quantity 60 E3 16 is 1500000, or 1.5 with six
    // decimals; 1A 04 is 1050 kopecks, 27 06 is 1575 and 07 01 is 263. The closing carries D0 07,
    // the 2000 kopecks paid, and the same tax. Around it all, field 0E of table 1 is set to 1 and
    // put back to 0.
    EXPECT_THAT(
        sent({"1E 1E 00 00 00 01", "8D", "FF 46", "FF 78"}),
        ElementsAre(
            "1E 1E 00 00 00 01 01 00 0E 01", "8D 1E 00 00 00 00",
            "FF 46 1E 00 00 00 01 60 E3 16 00 00 00 1A 04 00 00 00 27 06 00 00 00 07 01 00 "
            "00 00 01 00 04 01 D7 E0 E9",
            "FF 78 1E 00 00 00 D0 07 00 00 00" + zeros(76) + " 07 01 00 00 00" + zeros(55) + " 01",
            "1E 1E 00 00 00 01 01 00 0E 00"));
    expectXml(answer, folder);
    // Must be an ASSERT, since the next line takes the first element.
    ASSERT_EQ(made().size(), 1u);
    EXPECT_THAT(answer, HasSubstr("ShiftNumber=\"1\" " + answerFor(made()[0])));
    EXPECT_THAT(answer, HasSubstr("PrintError=\"false\""));
    expectNothingOpen();
}

TEST_F(Receipts3, TellTheTaxOfficeWhatItWants) {
    // Mixes filled attributes with empty ones. The year 0001, the empty OperationData and the
    // empty AgentPhone must produce no tag, so the lists below have none for them.
    const std::string details =
        "<CustomerDetail Info=\"A\" DateOfBirth=\"1980-02-01T00:00:00\"/>"
        "<OperationalAttribute DateTime=\"0001-01-01T00:00:00\" OperationID=\"0\" "
        "OperationData=\"\"/><IndustryAttribute IdentifierFOIV=\"030\" DocumentNumber=\"1\"/>"
        "<AgentData AgentPhone=\"\"/>";
    const std::string inside =
        "<IndustryAttribute IdentifierFOIV=\"030\" DocumentDate=\"\" DocumentNumber=\"1\"/>"
        "<VendorData VendorINN=\"77\"/>";
    // Agent codes become bits: AgentType 5 is sent as 20, which is 1 << 5, and CalculationAgent 0
    // as 01, which is 1 << 0.
    const std::string package =
        sale(line("Чай", 1, "none", "CalculationAgent=\"0\" MeasurementUnit=\"B\"", inside), 1,
             "AgentType=\"5\" OperationOnline=\"true\"", details);
    const std::string spaces = " 20 20 20 20 20 20 20 20 20 20";  // a taxpayer's number has twelve
    // The same package gives different tags by format. Under 4 the customer's name and birthday
    // share one structure and the line has its industry attribute; under 2 the name goes alone,
    // the line's industry attribute is left out and the unit "B" is sent as text. The order counts
    // too.
    const struct {
        const char* format;
        std::vector<std::string> tags;
    } cases[] = {
        {"4",
         {"FF 0C 21 04 01 00 20",                                                        // agent
          "FF 0C E8 04 13 00 CB 04 01 00 41 DB 04 0A 00 30 31 2E 30 32 2E 31 39 38 30",  // customer
          "FF 0C ED 04 0C 00 EE 04 03 00 30 33 30 F0 04 01 00 31",                       // industry
          "FF 4D EE 04 03 00 30 33 30", "FF 4D F0 04 01 00 31",  // the line's
          "FF 4D CA 04 0C 00 37 37" + spaces, "FF 4D C6 04 01 00 01", "FF 0C 65 04 01 00 01"}},
        {"2",
         {"FF 0C 21 04 01 00 20", "FF 0C CB 04 01 00 41",
          "FF 0C ED 04 0C 00 EE 04 03 00 30 33 30 F0 04 01 00 31", "FF 4D AD 04 01 00 42",
          "FF 4D CA 04 0C 00 37 37" + spaces, "FF 4D C6 04 01 00 01", "FF 0C 65 04 01 00 01"}},
    };
    for (const auto& [format, tags] : cases) {
        till.set(17, 1, 17, format);
        device.takeCommands();
        EXPECT_THAT(process(package), StartsWith("<?xml")) << format;
        std::vector<std::string> found = sent({"FF 0C", "FF 4D"});
        // Cuts twelve characters behind the command code: "FF 0C 1E 00 00 00 65 04" becomes "FF 0C
        // 65 04".
        for (std::string& command : found) command.erase(5, 12);  // the password
        EXPECT_THAT(found, testing::ElementsAreArray(tags)) << format;
    }
}

TEST_F(Receipts3, NameElectronicPayments) {
    process(sale(tea, 20, "", "",
                 "<ElectronicPaymentInfo>"
                 "<ElectronicPayment Amount=\"123.45\" PaymentMethod=\"1\" Identifiers=\"A\"/>"
                 "<ElectronicPayment Amount=\"0.55\" PaymentMethod=\"2\" Identifiers=\"Б\"/>"
                 "</ElectronicPaymentInfo>"));
    ASSERT_EQ(made().size(), 1u);
    // Each ElectronicPayment becomes a structure of its own within tag 1234. Amounts arrive in
    // kopecks, 123.45 as 12345, and the identifier in code page 866, where "Б" is 81.
    const auto payments = made()[0].content.part(1234).all(1235);
    ASSERT_EQ(payments.size(), 2u);
    EXPECT_EQ(payments[0].part(1082).whole(), 12345);
    EXPECT_EQ(payments[1].part(1082).whole(), 55);
    EXPECT_EQ(payments[1].part(1237).value, emulator::Bytes{0x81});
}

TEST_F(Receipts3, HaveAllThatIsFixedBeforeTheyOpen) {
    // Sets the field to 0 before each sale, so that a value left by the previous one can't pass
    // for a new one. The package asks for zone 5 each time: with -1 that wish is followed, 7
    // overrides it, and with -2 or 12 the field stays 0.
    const auto zone = [&](int setting) {
        object.Params.TimeZone = setting;
        till.set(17, 1, 63, "0");
        EXPECT_THAT(process(sale(tea, 20, "TimeZone=\"5\"")), StartsWith("<?xml"));
        return till.setting(17, 1, 63);
    };
    EXPECT_EQ(zone(-2), "0");
    EXPECT_EQ(zone(-1), "5");
    EXPECT_EQ(zone(7), "7");
    EXPECT_EQ(zone(12), "0");

    device.takeCommands();
    process(sale(tea, 20), false, true);
    // The electronic mode is field 7 of table 17 (11 in hex), switched on for this sale and off
    // after it.
    EXPECT_THAT(sent({"1E 1E 00 00 00 11"}),
                ElementsAre("1E 1E 00 00 00 11 01 00 07 01", "1E 1E 00 00 00 11 01 00 07 00"));
    // With this setting field 14 of table 1 stays at 1 after the sale, so expectNothingOpen()
    // would not hold here.
    object.Params.UseRepeatDocument = true;
    process(sale(tea, 20));
    EXPECT_EQ(till.setting(1, 1, 14), "1");
}

TEST_F(Receipts3, AreCancelledWhenTheRegisterRefuses) {
    // Three stages of a receipt at which the register refuses: a line, a tag and the closing. The
    // first start picks the sugar by its quantity: 1 is 1000000, sent as 40 42 0F, while that of
    // the tea begins with 60. The refusal 33 is hexadecimal and appears as 51 in the error text.
    const std::pair<const char*, const char*> cases[] = {
        {"FF 46 1E 00 00 00 01 40", "51 Ошибка FNOperation: "},  // the second line
        {"FF 0C 1E 00 00 00 65 04", "51 "},
        {"FF 78", "51 Ошибка закрытия чека: "}};
    const std::string package = sale(tea + line("Сахар", 1, "10"), 40, "OperationOnline=\"true\"");
    for (const auto& [command, text] : cases) {
        // executed() counts from the start of the test, so only the difference tells that this
        // round cancelled once.
        const int before = device.executed("88");
        device.answer(command, std::string(command).substr(0, 5) + " 33", 1);
        EXPECT_THAT(process(package, false, true), StartsWith(text)) << command;
        EXPECT_EQ(device.executed("88") - before, 1) << command;
        expectNothingOpen();
    }
    EXPECT_THAT(made(), IsEmpty());
    EXPECT_EQ(process("<CheckPackage><Parameters/></CheckPackage>"),
              "No XML attribute OperationType");
}

TEST_F(Receipts3, AreMadeOnceThoughTheStorageFallsSilent) {
    // What a restart does to the device: the open receipt is lost and the connection breaks. The
    // sale must then find out from the storage whether its receipt exists.
    device.restartInto([this](emulator::Line& line) {
        till.loseReceipt();
        line.cut();
    });
    // In the first round the closing is carried out and only its answer is bad, so the receipt is
    // found and reported with PrintError true. In the second the bad answer replaces the closing;
    // the receipt went with the restart and has to be entered again from its beginning. Either way
    // there is exactly one more.
    for (const bool isMade : {true, false}) {
        const std::size_t before = made().size();
        if (isMade) {
            device.answerAfterwards("FF 78", "FF 78 2F");
        } else {
            device.answer("FF 78", "FF 78 2F", 1);
        }
        const std::string answer = process(sale(tea, 20));
        ASSERT_EQ(made().size(), before + 1);
        EXPECT_THAT(answer, HasSubstr(answerFor(made().back())));
        EXPECT_THAT(answer, HasSubstr(isMade ? "PrintError=\"true\"" : "PrintError=\"false\""));
        expectNothingOpen();
    }
    EXPECT_EQ(device.executed("FE F3"), 2);
}

TEST_F(Receipts3, StandWhateverComesAfterwards) {
    std::binary_semaphore puttingBack(0);
    // The flag lives in the mutable lambda and so survives from piece to piece. A question about
    // field 0E of table 1 counts only after the closing was answered with 00; the device thus
    // falls silent when the receipt exists but its fields are not yet put back.
    device.onPiece([&, isClosed = false](const std::string& piece) mutable {
        isClosed = isClosed || piece.find("FF 78 00") != piece.npos;
        if (isClosed && piece.find("2E 1E 00 00 00 01 0E") != piece.npos) puttingBack.release();
    });
    object.Params.Timeout = 100;
    object.ApplyDeviceParams();
    std::string answer;
    {
        // The inner block joins this thread before the checks, so the silence has surely begun by
        // then. If the awaited exchange never came, acquire() would wait for ever and the test
        // would hang.
        const std::jthread vanishing([&] {
            puttingBack.acquire();
            device.fallSilent(true);
        });
        answer = process(sale(tea, 20));
    }
    ASSERT_EQ(made().size(), 1u);
    // The customer's receipt exists, so trouble with putting fields back must not turn the answer
    // into an error.
    EXPECT_THAT(answer, HasSubstr("CheckNumber=\"" + std::to_string(made()[0].number) + "\""));
    EXPECT_THAT(answer, HasSubstr("FiscalSign=\"" + std::to_string(made()[0].sign) + "\""));
    // The callback refers to the semaphore of this test and must not outlive it. Once the device
    // speaks again, PutBackFields does what the sale could not.
    device.onPiece(nullptr);
    device.fallSilent(false);
    PutBackFields(object);
    expectNothingOpen();
}

TEST_F(Receipts3, AreMadeOnceThoughTheProgramIsKilledBeforeItCanTell) {
    device.misbehave("FF 40", emulator::Fault::LoseAnswer);  // asked once the receipt is made
    // Gives up the connection before the fork, so that the child can open its own. The emulated
    // register stays in this process and outlives the child, which is why its documents can be
    // counted afterwards.
    object.Disconnect();
    const pid_t program = fork();
    if (program == 0) {
        TMainObject ownDriver;
        TDevice1C own(ownDriver, 1);
        own.Params = object.Params;
        own.Open3();
        std::string answer;
        ProcessCheck(own, false, sale(tea, 20), answer);
        // Leaves without destructors and exit handlers, which in the child would work on copies of
        // the test's own objects.
        _exit(0);
    }
    while (device.executed("FF 40") == 0) std::this_thread::yield();
    // SIGKILL can't be caught, so the child gets no chance to tidy up or answer. The loop above
    // makes sure that the receipt is already made by then.
    kill(program, SIGKILL);
    waitpid(program, nullptr, 0);
    object.Open3();
    // The same package again is taken for the repeat of a sale whose outcome nobody heard, and
    // yields the receipt that exists. Once that has been answered, a third call is a new sale.
    EXPECT_THAT(process(sale(tea, 20)), StartsWith("<?xml"));
    EXPECT_EQ(made().size(), 1u);
    process(sale(tea, 20));
    EXPECT_EQ(made().size(), 2u) << "a customer who buys the same";
}

TEST_F(Receipts3, CorrectByTheCommandOfFormat105) {
    till.set(17, 1, 17, "2");
    // The lines are summed up, since one FF 4A carries the whole correction: 120 + 100 is 22000
    // kopecks, F0 55. The tax of 20.00 is D0 07, and the 100.00 without tax is 10 27.
    const std::string package =
        sale(line("Чай", 120, "20", "VATAmount=\"20\"") + line("Сахар", 100, "none"), 220, "",
             correctionData);
    EXPECT_THAT(process(package, true), HasSubstr("PrintError=\"false\""));
    EXPECT_THAT(
        sent({"FF 35", "FF 0C", "FF 4A"}),
        ElementsAre("FF 35 1E 00 00 00", "FF 0C 1E 00 00 00 99 04 03 00 80 AA E2",
                    "FF 0C 1E 00 00 00 9B 04 02 00 31 37",
                    "FF 0C 1E 00 00 00 9A 04 04 00 80 74 41 60",
                    "FF 4A 1E 00 00 00 00 01 F0 55 00 00 00 F0 55 00 00 00" + zeros(20) +
                        " D0 07 00 00 00" + zeros(10) + " 10 27 00 00 00" + zeros(10) + " 01"));
    // Now the closing fails twice in different ways. After 2F the correction is made all the same,
    // after 33 it is refused, so two documents exist at the end, counting the first.
    device.restartInto([](emulator::Line& line) { line.cut(); });
    device.answer("FF 4A", "FF 4A 2F", 1);
    EXPECT_THAT(process(package, true), StartsWith("<?xml"));
    device.answer("FF 4A", "FF 4A 33", 1);
    EXPECT_THAT(process(package, true), StartsWith("51 "));
    EXPECT_EQ(made().size(), 2u);
    EXPECT_EQ(device.executed("8D"), 0);
    device.takeCommands();
    // The rate is checked before anything begins: no FF 35 was sent, hence nothing has to be
    // cancelled.
    EXPECT_EQ(process(sale(line("Чай", 1, "22"), 1, "", correctionData), true), "Invalid Tax type");
    EXPECT_THAT(sent({"FF 35"}), IsEmpty());
    expectNothingOpen();
}

TEST_F(Receipts3, CorrectLineByLineSinceFormat11) {
    // 1179 is 049B, the last tag in the list below. The register refuses it and the correction
    // must still succeed. Tag 0499 carries the number 17 here, and not the description as in the
    // test above.
    till.refuseTag(1179);
    EXPECT_THAT(process(sale(tea, 20, "", correctionData), true), StartsWith("<?xml"));
    EXPECT_THAT(
        sent({"8D", "FF 0C"}),
        ElementsAre("8D 1E 00 00 00 80", "FF 0C 1E 00 00 00 99 04 02 00 31 37",
                    "FF 0C 1E 00 00 00 95 04 01 00 00", "FF 0C 1E 00 00 00 9A 04 04 00 80 74 41 60",
                    "FF 0C 1E 00 00 00 9B 04 02 00 31 37"));
    ASSERT_EQ(made().size(), 1u);
    EXPECT_EQ(made()[0].form, Form::Correction);
}

TEST_F(Receipts3, AreFoundAmongStrictForms) {
    // With this value the register makes strict forms instead of receipts. The closing is carried
    // out but the line is cut, so the answer has to be gathered from a document of that other
    // form.
    till.set(18, 1, 6, "16");
    const std::pair<const char*, const char*> closings[] = {{"4", "FF 78"}, {"2", "FF 4A"}};
    for (const auto& [format, closing] : closings) {
        till.set(17, 1, 17, format);
        const std::size_t before = till.documents().size();
        device.misbehave(closing, emulator::Fault::Cut);
        const std::string answer = process(sale(tea, 20, "", correctionData), true);
        const auto documents = till.documents();
        ASSERT_EQ(documents.size(), before + 1);
        EXPECT_EQ(documents.back().form, Form::StrictFormCorrection);
        EXPECT_THAT(answer, HasSubstr(fmt::format("FiscalSign=\"{}\"", documents.back().sign)));
        // 1970 would be the date of a document whose time was never read.
        EXPECT_THAT(answer, Not(HasSubstr("DateTime=\"1970")));
    }
}

TEST_F(Receipts3, WaitForAPrinterThatIsSlow) {
    driver.set(&ITalvex49::Set_WaitForPrintingDelay, 1);
    till.printingTakes(3);
    const std::string package = sale(
        "<TextString Text=\"Добро пожаловать\"/><Barcode Type=\"EAN13\" Value=\"460123456789\"/>" +
            tea + "<TextString Text=\"Спасибо\"/>",
        20, "AdditionalAttribute=\"A\"", "<UserAttribute Name=\"Скидка\" Value=\"1\"/>");
    EXPECT_THAT(process(package), StartsWith("<?xml"));
    ASSERT_EQ(made().size(), 1u);
    // One attribute only: waiting for the printer must not send it twice.
    EXPECT_EQ(made()[0].content.part(1084).all(1085).size(), 1u);

    till.printingTakes(0);
    driver.set(&ITalvex49::Set_CommandRetryCount, 1);
    device.answer("FF 4D", "FF 4D 50");  // for good, behind an item that is sold
    // Taken before the thread starts, which compares with tags to notice the first FF 4D of this
    // sale.
    const int before = device.executed("FF 46"), tags = device.executed("FF 4D");
    // Ends its loop also when the jthread is destroyed, because the destructor asks it to stop; a
    // sale that failed early would otherwise leave it spinning.
    const std::jthread hanging([&](const std::stop_token& stop) {
        while (device.executed("FF 4D") == tags && !stop.stop_requested())
            std::this_thread::yield();
        device.answer("10", "10 50", 1);  // it does not even tell that it prints: nobody waits on
    });
    EXPECT_THAT(process(sale(line("Чай", 1, "none", "MeasureOfQuantity=\"10\""), 5)),
                StartsWith("80 Ошибка FNOperation: "));
    // The item was accepted before its tag was refused. Repeating the tag must not sell it again.
    EXPECT_EQ(device.executed("FF 46") - before, 1);
}

TEST_F(Receipts3, AreMadeAfterThePaperRanOutInOneThatFailed) {
    // 30 is the 1E at the head of the commands above. The driver is used directly, so the receipt
    // is left open without the operations of 1C knowing of it.
    driver.set(&ITalvex49::Set_Password, 30);
    ASSERT_EQ(driver.run(&ITalvex49::OpenCheck), 0);
    till.runOutOfPaper();
    driver.run(&ITalvex49::PrintString);
    till.loadPaper();
    EXPECT_THAT(process(sale(tea, 20)), StartsWith("<?xml"));
    EXPECT_EQ(made().size(), 1u);
}

TEST_F(Receipts3, NeverLackWhatARestartHasLost) {
    const std::string package = sale(tea + tea, 40, "CustomerEmail=\"a@b.ru\"");
    std::size_t before = 0;
    // The receipt vanishes once behind a tag and once behind a line. Going on would make a receipt
    // without its beginning, so the sale must fail with nothing made; the next attempt has to hold
    // both lines and the e-mail.
    for (const char* lastAnswer : {"FF 0C 00", "FF 46 00"}) {
        loseReceiptBehind(lastAnswer);
        EXPECT_THAT(process(package), StartsWith("2000 ")) << lastAnswer;
        EXPECT_EQ(made().size(), before);
        EXPECT_THAT(process(package), StartsWith("<?xml"));
        ASSERT_EQ(made().size(), ++before);
        EXPECT_EQ(made().back().content.all(1059).size(), 2u);
        EXPECT_EQ(made().back().content.part(1008).text(), "a@b.ru");
    }
    device.onPiece(nullptr);
}

TEST_F(Receipts3, AreCopiedByNumber) {
    driver.set(&ITalvex49::Set_RegistryParamName, "DBPlugin\\EnabledDB");
    driver.set(&ITalvex49::Set_RegistryParamType, 3);
    driver.set(&ITalvex49::Set_RegistryParamValue, "true");
    EXPECT_EQ(driver.run(&ITalvex49::WriteRegistryParam), 0);
    object.Open3();
    const auto copy = [&](const std::string& number) {
        return failure([&] { PrintCheckCopy(object, number); });
    };
    process(sale(tea, 20));
    const std::string number = std::to_string(made()[0].number);
    device.takeCommands();
    // The last one is 2^32, one more than 32 bits can hold. All four are turned down before a
    // single command is sent, while 4294967295 below is a valid number that finds no document.
    for (const char* wrong : {"12a", "", "-1", "4294967296"})
        EXPECT_EQ(copy(wrong), "Некорректный формат номера документа") << wrong;
    EXPECT_THAT(device.takeCommands(), IsEmpty());
    till.clearTape();
    EXPECT_EQ(copy(number), "");
    EXPECT_THAT(till.tape(), HasSubstr("КАССОВЫЙ ЧЕК/ПРИХОД\nЧай"));
    EXPECT_NE(copy("4294967295"), "");

    object.Params.UseRepeatDocument = true;
    till.clearTape();
    // With UseRepeatDocument a number other than that of the sale is no error, yet nothing is
    // printed.
    EXPECT_EQ(copy("1"), "");
    EXPECT_EQ(till.tape(), "");
    EXPECT_EQ(copy(number), "");
    EXPECT_THAT(till.tape(), HasSubstr("Чай"));
}

TEST_F(Device1C, SellsThroughTheCloudByStandard3) {
    const TestCertificates certificates;
    openssl({"genrsa", "-out", certificates.file("sign.key"), "2048"});
    emulator::FiscalService service(certificates.server());
    // The date is one that no calendar has, and fp is larger than a signed 32-bit number can be.
    // The sale must succeed with both.
    service.receipt =
        R"({"id":"x","deviceSN":"1","deviceRN":"2","fsNumber":"3","ofdName":"o","ofdWebsite":"w",)"
        R"("ofdinn":"4","fnsWebsite":"nalog.gov.ru","companyINN":"5","companyName":"c",)"
        R"("documentNumber":12,"shiftNumber":3,"documentIndex":7,"content":{},"change":0,)"
        R"("processedAt":"2024-02-30T10:00:00","fp":4063516280})";
    // Shared by the whole program, hence emptied again at the end of the test.
    receipts::cloudHttps = certificates.client();
    object.Params.ODEnabled = true;
    object.Params.ODServerURL = service.server.url();
    object.Params.ODINN = "7701234567";
    object.Params.ODCertFileName = certificates.file("client.pem");
    object.Params.ODKeyFileName = certificates.file("client.key");
    object.Params.ODSignKeyFileName = certificates.file("sign.key");
    object.Params.ODRetryCount = 1;
    object.Params.ODFFDVersion = 4;
    std::string answer;
    ProcessCheck(object, false, sale(tea, 20), answer);
    EXPECT_THAT(answer, HasSubstr("CheckNumber=\"12\""));
    EXPECT_EQ(service.journal.size(), 1u);

    service.answers = {"201 Created", "202 Accepted"};  // and nobody knows what became of it
    const std::string package = sale(tea, 20, "", correctionData);
    EXPECT_NE(failure([&] { ProcessCorrectionCheck(object, false, package, answer); }), "");
    // The same correction again, after an outcome that nobody knew. The journal grows by one for
    // both calls together, so it was not handed in twice.
    ProcessCorrectionCheck(object, false, package, answer);
    EXPECT_EQ(service.journal.size(), 2u);

    // The service takes its time with a document that it has got.
    const char* const unknown = "404 Not Found";
    service.answers = {"",      unknown, unknown,       "429 Too Many Requests",
                       unknown, unknown, "409 Conflict"};
    // Cash of 30 instead of 20 makes this a different package from the first sale. Two calls fail
    // and the third succeeds, although the last answer is a conflict. The journal grows from 2 to
    // 5, and its first and last new entries are equal: what is sent again is the same document,
    // not a new one.
    const auto sell = [&] { ProcessCheck(object, false, sale(tea, 30), answer); };
    EXPECT_NE(failure(sell), "");
    EXPECT_NE(failure(sell), "");
    EXPECT_EQ(failure(sell), "");
    ASSERT_EQ(service.journal.size(), 5u);
    EXPECT_EQ(service.journal[2], service.journal[4]);

    object.Params.ODFFDVersion = 2;
    EXPECT_EQ(failure([&] { ProcessCorrectionCheck(object, false, package, answer); }),
              "Error XML CheckCorrectionPackage node ");

    object.Params.KgKKTEnabled = true;
    // A marker: with KgKKTEnabled the call must return without reading the empty package or
    // touching the answer.
    answer = "as it was";
    ProcessCheck(object, false, "", answer);
    EXPECT_EQ(answer, "as it was");
    receipts::cloudHttps = {};
}

}  // namespace
