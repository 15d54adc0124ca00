// The operations that all standards share, on a device of its own.

#include "foundation/StorageRoot.h"
#include "onec/DeviceFixture.h"
#include "onec/device/CheckNumbers.h"
#include "onec/device/FieldChanges.h"
#include "onec/device/FiscalDocument.h"
#include "onec/documents/TaxSystems.h"
#include "onec/documents/Xml1C.h"
#include "onec/documents/XmlUtils.h"
#include "onec/receipts/Receipts1C.h"
#include "onec/standards/NamedSettings.h"

using testing::Contains;
using testing::StartsWith;

namespace {

// Runs the operations of TDevice1C against an emulated register, and beside them the helpers for
// XML, tax systems and document numbers. A device test prepares tables through till, scripts
// answers or faults through device and lets object work through driver. The outcome is read back
// from the till, from the commands counted, or from the text of failure, which is empty when
// nothing was thrown. An answer scripted without a count stays in force, one with a count gives
// way to what follows. takeCommands also empties its list, so it is called right before the step
// in question.
TEST_F(Device1C, WaitsUntilTheRegisterIsReady) {
    const auto inMode = [&](const char* mode, const char* submode = "00", int times = -1) {
        device.answer(
            "10",
            std::string("10 00 00 C3 03 ") + mode + " " + submode + " 00 A8 D8 00 00 00 00 00 00",
            times);
    };
    // The first two states never end by themselves, so Open2 has to give up with the time-out.
    // Modes 05 and 09 are reported by their own number and text instead.
    const struct {
        const char *mode, *submode, *failure;
    } cases[] = {
        {"0B", "00", "Таймаут ожидания готовности ФР"},
        {"04", "05", "Таймаут ожидания готовности ФР"},
        {"05", "00",
         "5 Принтер заблокирован после ввода неправильного пароля налогового инспектора"},
        {"09", "00", "9 Принтер находится в режиме технологического обнуления"},
        {"04", "02", ""},  // without paper it is ready too
    };
    for (const auto& expected : cases) {
        inMode(expected.mode, expected.submode);
        EXPECT_EQ(failure([&] { object.Open2(); }), expected.failure) << expected.mode;
    }
    device.answer("03", "03 00");
    device.answer("B0", "B0 00 1E");
    inMode("01", "00", 1);
    EXPECT_EQ(failure([&] { object.Open2(); }), "");
    inMode("04", "03", 1);
    // Drops the commands of the earlier openings, so that the B0 found below can only come from
    // this one, which met submode 03.
    device.takeCommands();
    EXPECT_EQ(failure([&] { object.Open2(); }), "");
    EXPECT_THAT(device.takeCommands(), Contains(StartsWith("B0 ")));
}

TEST_F(Device1C, RepeatsWhatABusyRegisterRefuses) {
    object.Open2();
    // Two refusals and then a success make three executions. The plain call below adds one refusal
    // and one success, which makes five.
    device.answer("13", "13 50", 2);
    device.takeCommands();
    object.PrintAndWait(&ITalvex49::Beep, true);
    EXPECT_EQ(device.executed("13"), 3);
    device.answer("13", "13 50", 1);
    object.PrintAndWait(&ITalvex49::Beep);
    EXPECT_EQ(device.executed("13"), 5);
    // Without a count the refusal never ends, so the repeating must have a limit. The error starts
    // with 80 because the refusal byte 50 is hexadecimal.
    device.answer("13", "13 50");
    EXPECT_THAT(failure([&] { object.PrintAndWait(&ITalvex49::Beep, true); }), StartsWith("80 "))
        << "it never gets ready";

    till.printingTakes(emulator::Till::forever);
    device.answer("13", "13 00 1E");
    object.PrintAndWait(&ITalvex49::Beep);  // ends all the same
}

TEST_F(Device1C, WaitsForPaperAsLongAsItTakes) {
    object.Open2();
    // Open2 takes this same state for ready, but WaitForPrinting must not. It has to outlast 25
    // such answers and ask at least once more.
    device.answer("10", "10 00 00 C3 03 04 02 00 A8 D8 00 00 00 00 00 00", 25);
    const auto start = std::chrono::steady_clock::now();
    object.WaitForPrinting();
    // The limit for printing must not cut the wait for paper short, so the wait has to last longer
    // than that limit.
    EXPECT_GT(std::chrono::steady_clock::now() - start, deviceWaits.printing);
    EXPECT_GT(device.executed("10"), 25);
}

TEST_F(Device1C, CancelsAReceiptThatIsOnlyText) {
    object.Open2();
    // The flag is set by hand and the register itself has no receipt open, so the two disagree
    // from the start.
    object.FIsOpenedCheck = true;  // and not fiscal
    // This refusal stays in force, and the cancelling must still reach its end and clear the flag.
    device.answer("25", "25 37");
    receipts::CancelCheck(object);
    EXPECT_FALSE(object.FIsOpenedCheck);
    EXPECT_THAT(till.tape(), testing::HasSubstr("Чек аннулирован"));
    EXPECT_EQ(device.executed("29"), 1);
    // Open3 sends 88 once when it ends an open sale. Here there is no sale in the register that it
    // could end.
    EXPECT_EQ(device.executed("88"), 0);
}

TEST_F(Device1C, KnowsHowLongALineIs) {
    // Only the first answer gives a length of its own. A zero in the place of 0C, or 08 00 in the
    // place of 40 02, leads to 40, so a useless answer never leaves a line without length.
    const std::pair<const char*, int> fonts[] = {
        {"26 00 40 02 0C 18 07", 48}, {"26 00 40 02 00 18 07", 40}, {"26 00 08 00 0C 18 07", 40}};
    for (const auto& [metrics, length] : fonts) {
        // The answer has to be in place before Open2, which sets FLineLength anew at each opening.
        device.answer("26", metrics);
        object.Open2();
        EXPECT_EQ(object.FLineLength, length);
    }
}

TEST_F(Device1C, BeginsCleanlyForTheNewerStandards) {
    till.set(7, 16, 1, "Хлеб");
    till.set(18, 1, 13, "nalog.ru");
    driver.set(&ITalvex49::Set_Password, 30);
    object.Open2();
    // The sale is begun through the driver, behind the object's back, and the flag is set to
    // match. Open3 must end that sale with a single 88 and clear the flag.
    driver.set(&ITalvex49::Set_Price, Currency{1'000'000});
    driver.set(&ITalvex49::Set_Quantity, 1);
    EXPECT_EQ(driver.run(&ITalvex49::Sale), 0);
    object.FIsOpenedCheck = true;
    object.Open3();
    EXPECT_FALSE(object.FIsOpenedCheck);
    EXPECT_EQ(device.executed("88"), 1);
    // The lists count from 0 and the table's rows from 1, so row 16 is found at index 15.
    EXPECT_EQ(object.FDepartments[15], "Хлеб");
    EXPECT_EQ(object.FTaxNames[9], "НДС 7/107");
    EXPECT_EQ(object.FAddressSiteInspections, "nalog.ru");
    EXPECT_EQ(object.GetFFDVersion(), "1.2");

    // Firmware from before 2025 knows six rates.
    for (const char* row : {"07", "08", "09", "0A"})
        device.answer(std::string("1F 1E 00 00 00 06 ") + row, "1F 5D");
    // A refused row is a rate that the register does not have, and no failure. Rows 07 to 0A are
    // indexes 6 to 9 and stay empty, while row 6 at index 5 is still read.
    EXPECT_EQ(failure([&] { object.Open3(); }), "");
    EXPECT_EQ(object.FTaxNames[5], "НДС 10/110");
    EXPECT_EQ(object.FTaxNames[6] + object.FTaxNames[9], "");
    // A cut line says nothing about whether the row exists. Taking it for a refusal would silently
    // lose a rate, so here Open3 must fail.
    device.misbehave("1F 1E 00 00 00 06 07", emulator::Fault::Cut);
    EXPECT_NE(failure([&] { object.Open3(); }), "") << "the line was lost";

    // From here on the list must stay empty: with ODEnabled neither Open3 nor DeviceTest2 may send
    // anything, and the test of the device still answers OK.
    device.takeCommands();
    object.Params.ODEnabled = true;
    std::string description;
    object.Open3();
    object.DeviceTest2(description);
    EXPECT_EQ(description, "OK");
    EXPECT_THAT(device.takeCommands(), testing::IsEmpty());
}

TEST_F(Device1C, KeepsTheRegistersTables) {
    object.Open2();
    object.WriteTableInt(5, 4, 1, 42);  // a text
    object.WriteTableInt(17, 1, 7, 2);
    object.SetCashierPassword("Иванова");
    // An empty name leaves the one before it in the table, as the check of row 30 shows.
    object.SetCashierPassword("");
    // An empty address or VATIN is not sent at all, so FF 0C is not counted even once.
    object.SetSenderEmail("");
    object.SetCashierVATIN("");
    EXPECT_EQ(till.setting(5, 4, 1), "42");
    EXPECT_EQ(object.ReadTableInt(17, 1, 7), 2);
    EXPECT_EQ(till.setting(2, 30, 2), "Иванова");
    EXPECT_EQ(device.executed("FF 0C"), 0);
    // The refusal byte 33 is hexadecimal, and the message gives it as 51 together with the tag
    // that was refused.
    device.answer("FF 0C", "FF 0C 33");
    EXPECT_THAT(failure([&] { object.SetSenderEmail("shop@example.com"); }),
                StartsWith("51 Ошибка передачи тега 1117: "));
}

TEST_F(Device1C, MakesADocumentOnce) {
    // The package tells one call from another. Exists asks whether the document of this call has
    // been made already, and Make runs only if it has not.
    const auto openShift = [&](const char* package) {
        FiscalDocument report(object, {{fiscal::ShiftOpening}}, "OpenShift", package);
        if (!report.Exists()) report.Make(&ITalvex49::OpenSession, "Смена");
        EXPECT_TRUE(report.Exists());
    };
    const auto reports = [&] { return till.documents().size(); };
    object.Open3();
    const auto before = reports();
    // Byte 4F is 79 in the message, and the title given to Make follows it. The ledger must not
    // have grown.
    device.answer("E0", "E0 4F", 1);
    EXPECT_THAT(failure([&] { openShift("а"); }), StartsWith("79 Смена: "));
    EXPECT_EQ(reports(), before);

    // The register makes the document and only its answer is lost. Make has to find it there and
    // not send E0 again: one refused and one successful command are two.
    device.misbehave("E0", emulator::Fault::Cut);
    openShift("б");
    EXPECT_EQ(reports(), before + 1);
    EXPECT_EQ(device.executed("E0"), 2);
}

TEST_F(Device1C, GetsTheDocumentOfALostCall) {
    object.Params.Timeout = 100;
    object.Open3();
    const auto before = till.documents().size();
    const auto pay = [&](TDevice1C& with) {
        FiscalDocument report(with, {{fiscal::ShiftOpening}}, "OpenShift", "а");
        if (!report.Exists()) report.Make(&ITalvex49::OpenSession);
        return report.Exists();
    };
    device.misbehave("E0", emulator::Fault::LoseAnswer);
    {
        // Waits until the register has executed E0 and then silences it, so that the object cannot
        // ask what became of its call. If E0 never arrived, this thread would never end.
        const std::jthread poweredOff([&] {
            while (device.executed("E0") == 0) std::this_thread::yield();
            device.fallSilent(true);
            device.disconnectAll();
        });
        EXPECT_NE(failure([&] { pay(object); }), "");
    }
    // The thread has been joined at the end of the block above. Otherwise it could silence the
    // register again after this line.
    device.fallSilent(false);
    object.Disconnect();

    // A new object on the same driver has none of the old one's fields, so it cannot know of the
    // lost call from them.
    TDevice1C again(driver, 2);  // as 1C does it after a failure
    again.Params = object.Params;
    again.Open3();
    // The same package is handed in twice, and both times the document already made must be found.
    // The ledger grows by one in all.
    for (const char* unheard : {"killed once", "killed twice"}) EXPECT_TRUE(pay(again)) << unheard;
    EXPECT_EQ(till.documents().size(), before + 1);
    // Once the told document is forgotten, the same package counts as new. Make then tries to open
    // a shift that is open already, and fails.
    FiscalDocument::ForgetTold(again);
    EXPECT_NE(failure([&] { pay(again); }), "") << "the next one is a call of its own";
}

TEST_F(Device1C, PutsFieldsBack) {
    object.Open3();
    till.set(17, 1, 7, "0");
    till.set(18, 1, 9, "Москва");
    {
        // The end of the block puts back the values that the fields had before Write.
        FieldChanges changes(object);
        changes.Write(17, 1, 7, 2);
        changes.Write(18, 1, 9, "Тула");
        EXPECT_EQ(till.setting(17, 1, 7) + till.setting(18, 1, 9), "2Тула");
    }
    EXPECT_EQ(till.setting(17, 1, 7) + till.setting(18, 1, 9), "0Москва");
    {
        FieldChanges changes(object);
        changes.Write(17, 1, 7, 2);
        // Refuses each write from now on, the one at the end of the block included. The value 2
        // stays in the register, and the failure must not escape from the destructor.
        device.answer("1E", "1E 33");
    }
    EXPECT_EQ(till.setting(17, 1, 7), "2");
    device.answer("1E", "1E 33", 1);  // the driver tries again
    // The former value outlives the FieldChanges that noted it, so a later call can still put it
    // back.
    PutBackFields(object);
    EXPECT_EQ(till.setting(17, 1, 7), "0");
}

// A disk that has become read-only, or another account's folder.
TEST_F(Device1C, SellsWhereItsFilesCannotBeOpened) {
    object.ApplyDeviceParams();
    const std::string log = driver.get(&ITalvex49::Get_ComLogFile);
    // Nothing can be created below /dev/null, so the driver keeps the log file that it had.
    object.Params.LogFileName = "/dev/null/talvex.log";
    object.ApplyDeviceParams();
    EXPECT_EQ(driver.get(&ITalvex49::Get_ComLogFile), log);
    const std::string own = folder.path() / "new" / "talvex.log";
    object.Params.LogFileName = own;
    object.ApplyDeviceParams();
    EXPECT_EQ(driver.get(&ITalvex49::Get_ComLogFile), own) << "its folder is made with it";
    const Path before = std::filesystem::current_path();
    // A bare file name belongs to the current folder. The test moves to its own folder for this
    // and goes back afterwards, so that the other tests are not affected.
    std::filesystem::current_path(folder.path());
    object.Params.LogFileName = "talvex.log";
    object.ApplyDeviceParams();
    EXPECT_EQ(driver.get(&ITalvex49::Get_ComLogFile), "talvex.log");
    EXPECT_TRUE(std::filesystem::exists("talvex.log"));
    std::filesystem::current_path(before);

    object.Open3();
    // A folder in the place of the lock file cannot be opened as a file. Its name contains the
    // serial number, hence Open3 before it. Fields must still be written and put back.
    std::filesystem::create_directories(
        settingsFolder() / ("Pinpad/receipt-" + object.FSerialNumber + ".json.fields.lock"));
    {
        FieldChanges changes(object);
        changes.Write(17, 1, 7, 2);
        EXPECT_EQ(till.setting(17, 1, 7), "2");
    }
    EXPECT_EQ(till.setting(17, 1, 7), "0");
}

TEST_F(Device1C, TakesParametersByName) {
    const auto set = [&](Standard1C standard, const char* name, const char* value) {
        SetParam(object, standard, name, Variant(value));
    };
    set(Standard11, "Port", "3");
    set(Standard11, "port", "4");
    set(Standard11, "EnableLog", "1");
    set(Standard11, "CloseSession", "1");
    set(Standard11, "PayName3", "СЕРТИФИКАТ");
    SetParam(object, Standard11, "Tax2", Variant(10.0));
    // A text that is no number is refused, and Timeout keeps its 2000, as the copy shows below.
    EXPECT_NE(failure([&] { set(Standard11, "Timeout", "долго"); }), "");
    TDevice1C copy(driver, 2);
    copy.Assign(object);
    // The later "port" with 4 had no effect, as names are matched by their case too.
    EXPECT_EQ(copy.Params.Port, 3);
    EXPECT_TRUE(copy.Params.LogEnabled);
    // Standard 1.1 does not know CloseSession and passes over it in silence. Under 2.2 the same
    // name is taken.
    EXPECT_FALSE(copy.Params.CloseSession);
    // The names count from 1 and the lists from 0: PayName3 is at index 2 and Tax2 at index 1.
    EXPECT_EQ(copy.Params.Paynames[2], "СЕРТИФИКАТ");
    EXPECT_EQ(copy.FTax[1], 10);
    EXPECT_EQ(copy.Params.Timeout, 2000);

    set(Standard17, "ODEnabled", "True");
    set(Standard22, "TimeZone", "3");
    // Each standard takes only its own names: 1.7 has no ODEnabled and 2.2 no TimeZone, and
    // neither is an error.
    EXPECT_FALSE(object.Params.ODEnabled);
    EXPECT_EQ(object.Params.TimeZone, 0);
    set(Standard22, "ODEnabled", "TRUE");
    set(Standard22, "CloseSession", "1");
    SetParam(object, Standard30, "CheckClock", Variant(true));
    EXPECT_TRUE(object.Params.ODEnabled && object.Params.CloseSession && object.Params.CheckClock);
}

TEST(Documents1C, HoldValuesAs1CWritesThem) {
    const auto cashier = ParseInputParameters(
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?><InputParameters>"
        "<Parameters CashierName=\"Иванова\" Other=\"1\"/></InputParameters>");
    EXPECT_EQ(cashier.CashierName, "Иванова");
    EXPECT_EQ(cashier.CashierVATIN, "");
    // The root without its Parameters, Parameters without the root, plain text and nothing at all
    // are refused alike.
    for (const char* wrong : {"<InputParameters/>", "<Parameters/>", "Иванова", ""})
        EXPECT_THROW(ParseInputParameters(wrong), std::runtime_error) << wrong;
    // The whole part counts days and the fraction is the time of day: 25,689 of 86,400 seconds are
    // 07:08:09. The fraction is not exact in binary, so cutting it off could lose a second.
    EXPECT_EQ(DateTimeToXML(45356 + (7 * 3600 + 8 * 60 + 9) / 86400.0), "2024-03-05T07:08:09");
}

TEST(Documents1C, KeepTheirTypes) {
    const auto document = ParseXml(
        "<a yes=\"Да\" no=\"FALSE\" n=\"12\" empty=\"\" price=\"1.5\" comma=\"1,5\" "
        "when=\"2021-03-05T14:07:09\" late=\"2021-13-05T14:07:09\" day=\"1990-02-03\" "
        "none=\"0001-01-01\" month=\"1990-02\" hour=\"1990-02-03T14\"/>");
    const auto a = document.first_child();
    EXPECT_TRUE(LoadBool(a, "yes", true));
    EXPECT_FALSE(LoadBool(a, "no", true) || LoadBool(a, "absent", false));
    // An empty number gives the default 4, and with the 12 of n the sum is 16.
    EXPECT_EQ(LoadIntegerDef(a, "empty", 4) + LoadInteger(a, "n", true), 16);
    // Currency counts ten-thousandths, so 1.5 is 15,000.
    EXPECT_EQ(LoadDecimal(a, "price", true), Currency{15'000});
    EXPECT_EQ(DateTimeToXML(LoadDateTime(a, "when", true)), "2021-03-05T14:07:09");
    EXPECT_EQ(DateTimeToXML(LoadDateTime(a, "day", true)), "1990-02-03T00:00:00");
    // The first day of year 1 stands for no date and is read as 0.
    EXPECT_EQ(LoadDateTime(a, "none", true), 0);
    // An empty attribute that is not required counts as 0. The same attribute is refused below,
    // where it is required.
    EXPECT_EQ(LoadDouble(a, "price", true) + LoadDouble(a, "empty", false), 1.5);
    const auto refused = [&](auto load, const char* attribute) -> std::string {
        try {
            load(a, attribute, true);
            return "";
        } catch (const std::runtime_error& error) {
            return error.what();
        }
    };
    EXPECT_EQ(refused(LoadDouble, "comma"), "Wrong Double XML Value comma: 1,5");
    EXPECT_EQ(refused(LoadDouble, "empty"), "Wrong Double XML Value empty: ");
    EXPECT_EQ(refused(LoadDecimal, "comma"), "Wrong Decimal XML Value comma: 1,5");
    EXPECT_EQ(refused(LoadDateTime, "late"), "Wrong format of DateTime late: 2021-13-05T14:07:09");
    EXPECT_EQ(refused(LoadDateTime, "month"), "Wrong format of DateTime month: 1990-02");
    EXPECT_EQ(refused(LoadDateTime, "hour"), "Wrong format of DateTime hour: 1990-02-03T14");
    EXPECT_EQ(refused(LoadBool, "absent"), "No XML attribute absent");
}

TEST(Documents1C, ListTaxSystems) {
    // Bit n stands for system n, so bits 0 and 2 give "0,2". An empty mask is written as system 0,
    // and bit 6 is beyond the list.
    EXPECT_EQ(GetTaxVariant(0b101), "0,2");
    EXPECT_EQ(GetTaxVariant(0), "0");
    EXPECT_EQ(GetTaxVariant(1 << 6), "");
    // Blanks, quotes and gaps are passed over, and a number beyond the list is dropped: 1 and 3
    // give 2 + 8 = 10, without the 9.
    const std::pair<const char*, int> lists[] = {
        {"0,2", 5}, {"", 0}, {"ОСН", 1}, {" 1 ,\"3\" 9", 10}, {"0,,1", 3}};
    for (const auto& [text, bits] : lists) EXPECT_EQ(ParseTaxSystem(text), bits) << text;
    EXPECT_EQ(LoadCodes("TaxVariant", "2,", 6), 4u);
    // LoadCodes is stricter than ParseTaxSystem: it accepts the trailing comma above, but not a
    // word.
    EXPECT_THROW(LoadCodes("TaxVariant", "2,ОСН", 6), std::runtime_error);
}

TEST_F(Device1C, CountsDocumentsOfEachRegister) {
    EXPECT_EQ(ReadCheckNumber("345678"), 1);
    WriteCheckNumber("345678", 17);
    // Another register's number does not touch the 17 of the first one. A number this high is not
    // given back, and the count starts at 1 again.
    WriteCheckNumber("..\\Param", 10'000);
    EXPECT_EQ(ReadCheckNumber("345678"), 17);
    EXPECT_EQ(ReadCheckNumber("..\\Param"), 1) << "beyond the last number";
}

}  // namespace
