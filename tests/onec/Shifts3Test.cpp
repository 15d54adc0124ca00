// Shifts, reports, cash and texts of standards 3.x, on a device of its own.

#include "onec/DeviceFixture.h"
#include "onec/Xmllint.h"
#include "onec/documents/Documents3.h"
#include "onec/shifts/Shifts3.h"
#include "platform/Machine.h"

using namespace talvex::standard3;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

// The tax number has 10 digits while its field in the register takes 12, so it is sent with two
// spaces after it.
const std::string input =
    "<InputParameters><Parameters CashierName=\"Иванова\" CashierINN=\"7701234567\"/>"
    "</InputParameters>";

// Runs the functions of standard 3 on object and looks at the results from two sides: the XML that
// 1C gets, and the commands and documents on the emulated device. driver reaches the same register
// directly, to bring it into states that these functions would not leave behind.
class Shifts3 : public Device1C {
  protected:
    Shifts3() { object.Open3(); }

    // Picks the commands that begin with one of the starts, in the order they were sent. It
    // empties the device's list, so the others are lost as well, and a command that fits two
    // starts would be listed twice.
    std::vector<std::string> sent(const std::vector<const char*>& starts) {
        std::vector<std::string> found;
        for (const std::string& command : device.takeCommands())
            for (const char* start : starts)
                if (command.starts_with(start)) found.push_back(command);
        return found;
    }
    std::string status() {
        // This local hides the member of the same name, so a state kept from OpenShift or
        // CloseShift is not changed. The XML is checked by expectXml before any test looks into
        // it.
        std::string state;
        GetCurrentStatus(object, input, state);
        expectXml(state, folder);
        return state;
    }
    // Sells one piece and pays exactly its price. The receipt is not opened separately. The
    // password is set each time, since tests change it on the same driver.
    void sell() {
        driver.set(&ITalvex49::Set_Password, 30);
        driver.set(&ITalvex49::Set_Price, Currency{500'000});
        driver.set(&ITalvex49::Set_Quantity, 1);
        driver.set(&ITalvex49::Set_Summ1, Currency{500'000});
        EXPECT_EQ(driver.run(&ITalvex49::Sale), 0);
        EXPECT_EQ(driver.run(&ITalvex49::CloseCheck), 0);
    }

    std::string state;
    // The start of a write to table 17 (0x11), row 1, field 7, the same place as till.set(17, 1,
    // 7, ...). The value follows as the last byte.
    const char* const printSetting = "1E 1E 00 00 00 11 01 00 07";
};

// Every number is made different, so that a mix-up of two fields shows. Six shifts are closed
// first, which makes the open one number 7.
TEST_F(Shifts3, TellTheWholeState) {
    using namespace std::chrono;
    const auto day = sys_days(year(2024) / 3 / 5);
    const auto documents = [&] { return till.documents().size(); };
    for (int shift = 1; shift < 7; ++shift) {
        OpenShift(object, input, state);
        CloseShift(object, input, state);
    }
    driver.set(&ITalvex49::Set_Password, 30);
    while (documents() < 38) driver.run(&ITalvex49::FNBuildCalculationStateReport);
    OpenShift(object, input, state);
    sell();
    till.sendDocuments();
    till.setClock(day + 13h + 59min);
    sell();
    till.setClock(day + 14h + 7min);
    sell();
    till.setMoney(241, 150'050);
    // 19 01 01 is 25, 1, 1: the validity date 2025-01-01 expected below.
    device.answer("FF 03", "FF 03 00 19 01 01 1E 00");
    device.takeCommands();
    EXPECT_THAT(status(),
                HasSubstr("<Parameters ShiftNumber=\"7\" CheckNumber=\"42\" "
                          "ShiftClosingCheckNumber=\"3\" DateTime=\"2024-03-05T14:07:00\" "
                          "ShiftState=\"2\" CashBalance=\"1500.5\" "
                          "BacklogDocumentsCounter=\"2\" BacklogDocumentFirstNumber=\"41\" "
                          "BacklogDocumentFirstDateTime=\"2024-03-05T13:59:00\" "
                          "FNError=\"false\" FNOverflow=\"false\" FNFail=\"false\" "
                          "FNValidityDate=\"2025-01-01T00:00:00\""));
    // The exact list, so one request too many fails as well. 2A is 42, the last document, and F1
    // is 241, the register of cash set above.
    EXPECT_THAT(device.takeCommands(),
                ElementsAre("11 1E 00 00 00", "FF 40 1E 00 00 00", "FF 01 1E 00 00 00",
                            "FF 0A 1E 00 00 00 2A 00 00 00", "FF 39 1E 00 00 00",
                            "FF 03 1E 00 00 00", "1A 1E 00 00 00 F1"));
    till.sendDocuments();
    // With nothing left to send, the first number is 0 and its time the start of 1970.
    EXPECT_THAT(status(), HasSubstr("BacklogDocumentFirstNumber=\"0\" "
                                    "BacklogDocumentFirstDateTime=\"1970-01-01T00:00:00\""));
    // With this version the same empty backlog is told with 14:07, the time of the last receipt,
    // instead of 1970.
    till.setVersion("B3", 1);
    EXPECT_THAT(status(), HasSubstr("BacklogDocumentFirstDateTime=\"2024-03-05T14:07:00\""));
}

// Printing is switched off just around the command that prints, and the field then gets back the
// value it had. A value left behind would change what later documents do.
TEST_F(Shifts3, CloseWithoutPaperWhereTheShopSparesIt) {
    OpenShift(object, input, state);
    object.Params.DisablePrintReports = true;
    device.takeCommands();
    CloseShift(object, input, state);
    const std::string setting = printSetting;
    // The cashier's number goes after FF 42 has begun the report: B3 04 is tag 1203 and 0C 00 its
    // length of 12. Then come 01, the report 41, and 00 again.
    EXPECT_THAT(sent({"FF 42", "FF 0C", "41", printSetting}),
                ElementsAre("FF 42 1E 00 00 00",
                            "FF 0C 1E 00 00 00 B3 04 0C 00 37 37 30 31 32 33 34 35 36 37 20 20",
                            setting + " 01", "41 1E 00 00 00", setting + " 00"));
    EXPECT_THAT(state, HasSubstr("ShiftState=\"1\""));

    // 1C may want the paper all the same.
    till.set(17, 1, 7, "2");
    OpenShift(object,
              "<InputParameters><Parameters CashierName=\"\" PrintRequired=\"true\"/>"
              "</InputParameters>",
              state);
    // PrintRequired wins over DisablePrintReports, so 00 is written before E0. The 02 afterwards
    // is the value found there, not a fixed one.
    EXPECT_THAT(sent({"E0", printSetting}),
                ElementsAre(setting + " 00", "E0 1E 00 00 00", setting + " 02"));
}

TEST_F(Shifts3, LeaveRegistersWithoutThatSettingAlone) {
    device.setModel(27);
    // The driver has to connect anew to learn the model that was just changed.
    driver.run(&ITalvex49::Disconnect);
    object.Open3();
    ASSERT_EQ(object.GetModelID(), 27);
    object.Params.DisablePrintReports = true;
    device.takeCommands();
    OpenShift(object, input, state);
    // 1E writes and 1F reads table 17; for this model neither may happen.
    EXPECT_THAT(sent({"1E 1E 00 00 00 11", "1F 1E 00 00 00 11"}), IsEmpty());
}

// Lost answers must neither repeat an opening or closing nor make it fail. Two more documents are
// therefore expected, with no FF 08 to cancel one.
TEST_F(Shifts3, AreDoneOnceWhateverHappensToTheAnswer) {
    const auto before = till.documents().size();
    device.misbehave("E0", emulator::Fault::Cut);
    OpenShift(object, input, state);
    EXPECT_THAT(state, HasSubstr("ShiftState=\"2\""));
    device.answer("FF 39", "FF 39 33");  // nor does it tell everything afterwards
    device.misbehave("41", emulator::Fault::Cut);
    CloseShift(object, input, state);
    EXPECT_EQ(till.documents().size(), before + 2);
    EXPECT_EQ(device.executed("FF 08"), 0);
    // What the register still tells is passed on, while the backlog, for which FF 39 now fails, is
    // told as 0.
    EXPECT_THAT(state, HasSubstr("CheckNumber=\"3\" "));
    EXPECT_THAT(state, HasSubstr("BacklogDocumentsCounter=\"0\""));

    // A refusal is not a lost answer: 33 is 51, and it has to reach 1C as an error.
    device.answer("E0", "E0 33", 1);
    EXPECT_THAT(failure([&] { OpenShift(object, input, state); }), StartsWith("51 "));
}

// Something left open would block the shift's own document: a receipt is cancelled with 88, a
// document begun in the fiscal storage with FF 08.
TEST_F(Shifts3, BeginWhenNothingIsLeftOpen) {
    OpenShift(object, input, state);
    driver.set(&ITalvex49::Set_Password, 1);  // of a device that was used before
    driver.run(&ITalvex49::OpenCheck);
    device.takeCommands();
    CloseShift(object, input, state);
    // 1E is password 30, though the driver was last used with password 1: the cancelling must not
    // take over what was set before.
    EXPECT_THAT(sent({"11", "88"}), Contains("88 1E 00 00 00"));
    FiscalDocument::ForgetTold(object);  // so that it looks for no document of its own
    driver.run(&ITalvex49::FNBeginCloseFiscalMode);
    OpenShift(object, input, state);
    EXPECT_EQ(device.executed("FF 08"), 1);
}

// The clock is set when it is off by at least a minute and by less than a day. At 59 seconds or at
// 86400 it is left alone, while 60 and 86399 are corrected; a clock that is slow counts just like
// one that is fast.
TEST_F(Shifts3, BeginAtTheRightTime) {
    using namespace std::chrono;
    const DateTime now = {2021, 2, 28, 14, 5, 9};
    const auto computer = sys_days(year(2021) / 2 / 28) + 14h + 5min + 9s;
    const std::pair<seconds, bool> differences[] = {
        {59s, false}, {60s, true}, {86399s, true}, {86400s, false}, {-10min, true}};
    for (const auto& [difference, isSet] : differences) {
        till.setClock(computer + difference);
        device.takeCommands();
        CheckClock(object, now);
        const auto commands = sent({"21", "22", "23"});
        if (isSet) {
            // Date, its confirmation and then the time, in this order: 1C 02 15 is 28.02.21 and 0E
            // 05 09 is 14:05:09.
            EXPECT_THAT(commands, ElementsAre("22 1E 00 00 00 1C 02 15", "23 1E 00 00 00 1C 02 15",
                                              "21 1E 00 00 00 0E 05 09"))
                << difference.count();
        } else {
            EXPECT_THAT(commands, IsEmpty()) << difference.count();
        }
    }
}

TEST_F(Shifts3, OpenThoughTheClockWasSetByHalf) {
    const auto now = talvex::localNow().time;
    till.setClock(std::chrono::sys_days(std::chrono::year(now.year) / now.month / now.day));
    // Puts the till at 03:00 of today when it is afternoon, else at 20:00. Whatever time the test
    // runs, the clock is then more than 8 hours off but less than a day, so it does get corrected.
    till.passTime(std::chrono::hours(now.hour >= 12 ? 3 : 20));
    object.Params.CheckClock = true;
    // The answer to the date is lost before the confirmation, and the first opening fails. After
    // the settings are applied again, the next one must get through.
    device.misbehave("22", emulator::Fault::Cut);
    EXPECT_NE(failure([&] { OpenShift(object, input, state); }), "");
    object.ApplyDeviceParams();
    EXPECT_EQ(failure([&] { OpenShift(object, input, state); }), "");
    EXPECT_EQ(till.documents().back().form, emulator::Form::ShiftOpening);
}

// Once the cash is taken, a later failure must not be told as a failure of the operation, or 1C
// would take the cash again.
TEST_F(Shifts3, TakeCashWhateverComesAfterwards) {
    OpenShift(object, input, state);
    till.setMoney(241, 100'000);
    object.Params.DisablePrintReports = true;
    device.takeCommands();
    // Ends in the value 00, so just the write that restores the setting is refused; the one that
    // sets 01 goes through.
    const std::string putBack = std::string(printSetting) + " 00";
    device.answer(putBack, "1E 33");
    CashInOutcome(object, input, -250.5);
    EXPECT_EQ(till.money(241), 100'000 - 25'050);
    EXPECT_THAT(sent({"51"}), ElementsAre("51 1E 00 00 00 DA 61 00 00 00"));
    // The field is still 1, as putting it back failed. The driver remembers that, and
    // PutBackFields() finishes it, even past one more refusal.
    EXPECT_EQ(till.setting(17, 1, 7), "1");
    device.answer(putBack, "1E 33", 1);  // the driver tries again
    PutBackFields(object);
    EXPECT_EQ(till.setting(17, 1, 7), "0");

    device.misbehave("50", emulator::Fault::Cut);
    CashInOutcome(object, input, 10);
    // 10.00 was added once although the answer to 50 was lost; a repeat would have added 2000
    // hundredths.
    EXPECT_EQ(till.money(241), 100'000 - 25'050 + 1'000);
}

TEST_F(Shifts3, PrintTexts) {
    OpenShift(object, input, state);
    const std::string document =
        "<Document><Positions><TextString Text=\"Добро пожаловать\"/>"
        "<Barcode Type=\"QR\" ValueBase64=\"MTIz\"/></Positions></Document>";
    PrintTextDocument(object, document);
    EXPECT_THAT(till.tape(), HasSubstr("Добро пожаловать"));
    // A refused text line is an error for 1C, but it must not keep the next operation from
    // working: the 1.00 paid in afterwards arrives.
    device.answer("2F", "2F 33", 1);
    EXPECT_THAT(failure([&] { PrintTextDocument(object, document); }), StartsWith("51 "));
    CashInOutcome(object, input, 1);
    EXPECT_EQ(till.money(241), 100);
}

// With ODEnabled the state is made without any register: even an empty input will do, and no
// command is sent. The validity date is then the first of this month a year from now.
TEST_F(Shifts3, NeedNoRegisterInTheCloud) {
    object.Params.ODEnabled = true;
    device.takeCommands();
    OpenShift(object, "", state);
    const DateTime now = localNow().time;
    EXPECT_THAT(state, HasSubstr("ShiftNumber=\"1\""));
    EXPECT_THAT(state, HasSubstr(fmt::format("FNValidityDate=\"{}-{:02}-01T00:00:00\"",
                                             now.year + 1, now.month)));
    EXPECT_THAT(device.takeCommands(), IsEmpty());
    // A shift number that is no number becomes 0, and the time is kept as written: +03:00 is
    // dropped without converting the hours.
    EXPECT_THAT(DocStatusToDocumentOutputParameters({.fnsWebsite = "nalog.ru",
                                                     .documentNumber = "17",
                                                     .shiftNumber = "?",
                                                     .processedAt = "2023-05-06T07:08:09+03:00",
                                                     .fp = "3000000000"},
                                                    object.Logger()),
                HasSubstr("ShiftNumber=\"0\" CheckNumber=\"17\" ShiftClosingCheckNumber=\"0\" "
                          "AddressSiteInspections=\"nalog.ru\" FiscalSign=\"3000000000\" "
                          "DateTime=\"2023-05-06T07:08:09\" PrintError=\"false\""));
}

// What was read of a document is remembered, so it can be told again when the register no longer
// answers.
TEST_F(Shifts3, KnowTheDocumentThatWasMade) {
    OpenShift(object, input, state);
    sell();
    const auto receipt = till.documents().back();
    driver.set(&ITalvex49::Set_DocumentNumber, static_cast<LONG>(receipt.number));
    driver.run(&ITalvex49::FNFindDocument);
    const auto found = ReadDocumentOutputParameters(object, true);
    EXPECT_EQ(found.FiscalSign, std::to_string(receipt.sign));
    EXPECT_EQ(found.ShiftClosingCheckNumber, 1);
    device.fallSilent(true);
    // Shortens the waiting for a device that will say nothing; the value takes effect with
    // ApplyDeviceParams().
    object.Params.Timeout = 100;
    object.ApplyDeviceParams();
    const auto known = ReadDocumentOutputParameters(object, true);
    EXPECT_EQ(known.CheckNumber, found.CheckNumber);
    EXPECT_EQ(known.FiscalSign, found.FiscalSign);
    // The number and the sign come from memory, while the shift would have to be asked for and so
    // is 0.
    EXPECT_EQ(known.ShiftNumber, 0);
    // The shift state is the 2 passed in, and what the silent register cannot tell gets its empty
    // value: 1970 and 0.
    EXPECT_THAT(OutputParametersToXML(LearnOutputParameters(object, 2)),
                HasSubstr("DateTime=\"1970-01-01T00:00:00\" ShiftState=\"2\" CashBalance=\"0\""));
}

}  // namespace
