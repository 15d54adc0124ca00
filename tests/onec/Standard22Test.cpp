// Shifts, registration and corrections as 1C hands them over by standard 2.2.

#include <regex>

#include "commands/firmware/FirmwareUpdateParams.h"
#include "emulator/Firmware.h"
#include "emulator/HttpsServer.h"
#include "onec/DocumentShop.h"
#include "onec/Xmllint.h"
#include "platform/SettingsStore.h"
#include "plugins/pinpad/CardTerminal.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Password 30 as four bytes, lowest first. The leading space lets it follow a command's code
// directly.
const std::string password = " 1E 00 00 00";

// Drives the 2.2 add-in, which takes the cashier inside an XML document rather than as a
// parameter. The helpers return the error text of run(), empty on success, and leave the outputs
// in object.out; sent() then shows which commands made or cancelled documents, and in what order.
class Standard22 : public DocumentShop {
  protected:
    Standard22() : DocumentShop("Addin.VXTalvex1C22") {}

    static Variant input(const char* inn = "7701234567") {
        return Variant(fmt::format("<InputParameters><Parameters CashierName=\"Иванова\" "
                                   "CashierVATIN=\"{}\"/></InputParameters>",
                                   inn)
                           .c_str());
    }
    std::string openShift(const char* id = "1") {
        return run("ОткрытьСмену", {input(), Variant(), Variant(), Variant()}, id);
    }
    std::string closeShift() {
        return run("ЗакрытьСмену", {input(), Variant(), Variant(), Variant()});
    }
    // The payments, 100 in cash and 20 electronic, add up to Sum. The argument adds attributes to
    // Parameters, such as the grounds for the correction.
    std::string correct(const char* parameters) {
        const std::string xml = fmt::format(
            "<CheckCorrectionPackage><Parameters CashierName=\"Иванова\" CorrectionType=\"0\" "
            "PaymentType=\"1\" TaxVariant=\"0\" Sum=\"120\" SumTAX20=\"20\" SumTAX110=\"1.10\" {}/>"
            "<Payments Cash=\"100\" ElectronicPayment=\"20\" AdvancePayment=\"0\" Credit=\"0\" "
            "CashProvision=\"0\"/></CheckCorrectionPackage>",
            parameters);
        return run("СформироватьЧекКоррекции",
                   {Variant(xml.c_str()), Variant(), Variant(), Variant(), Variant()});
    }

    // What makes documents, since the last call.
    std::vector<std::string> sent() {
        std::vector<std::string> commands = device.takeCommands();
        const std::regex making("^(E0|41|FF (05|06|08|0C|34|35|38|3D|3E|41|42|4A)) .*");
        std::erase_if(commands, [&](const auto& c) { return !std::regex_match(c, making); });
        return commands;
    }
};

// Which ends before the new firmware takes the register away.
TEST_F(Standard22, HearsOfItsClosedShift) {
    setenv("LD_LIBRARY_PATH", TALVEX_TEST_LIBUSB, 1);  // for the program that writes it
    // Stands in for the register's program memory, which the update writes.
    emulator::Firmware memory(device);
    till.set(23, 1, 11, "1234");  // keys
    std::string url;
    // Any address but /new gets the description of the update, and /new gets the file itself. The
    // handler reads url by reference because the server's address is known only once it runs; it
    // is filled in before the driver can ask.
    emulator::HttpsServer server({}, [&](const emulator::HttpRequest& request) {
        if (request.target == "/new") return "200 OK\n\n" + std::string(3000, '\1');
        return "200 OK\n\n{\"update_available\": true, \"description\": \"\", \"version\": 71, "
               "\"critical\": false, \"url_old_frs\": \"\", \"url\": \"" +
               url + "new\"}";
    });
    url = server.url();
    // Short pauses keep the test quick. These and the update parameters are set before the new
    // object is made, so it starts with them.
    changeSettings(SettingsRoot::User, [](SettingsKey& root) {
        auto& values = root.make("SOFTWARE\\Veltaria\\Talvex\\Param").values;
        for (const char* pause :
             {"FWUpdDelayBeforeWrite", "FWUpdDelayBeforeSearch", "FWUpdDelayAfterReboot"})
            values[pause] = 50;
    });
    TFirmwareUpdateParams::Change([&](TFirmwareUpdateParams& params) {
        params.Enabled = true;
        params.ServerUrl = url;
    });
    object = Object1C("Addin.VXTalvex1C22");
    open(object, port);

    // The first days may be over before the file is found.
    std::string failure = openShift();
    // Works through up to 100 shifts until an opening is refused. Every closing before that must
    // succeed and name its own report, even if the update starts right after it.
    for (int day = 0; failure.empty() && day < 100; ++day) {
        EXPECT_EQ(closeShift(), "");
        EXPECT_EQ(object.out.back(), last()) << "the number of the report";
        failure = openShift();
    }
    // If no update ever starts, failure is still empty and this fails too.
    EXPECT_THAT(failure, HasSubstr("Идет обновление прошивки"));
}

TEST_F(Standard22, OpensShifts) {
    EXPECT_EQ(openShift(), "");
    // The shift is begun, gets the cashier's VATIN and is then opened; the attribute has to come
    // in between to be part of the report. B3 04 is its tag, 0C 00 its length of 12, so the ten
    // digits are followed by two spaces.
    EXPECT_THAT(sent(), ElementsAre("FF 41" + password,
                                    "FF 0C" + password +
                                        " B3 04 0C 00 37 37 30 31 32 33 34 35 36 "
                                        "37 20 20",
                                    "E0" + password));
    EXPECT_THAT(object.out,
                ElementsAre("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<OutputParameters>\r\n  "
                            "<Parameters OFDtimeout=\"false\" />\r\n</OutputParameters>\r\n",
                            "1", last()));
    // The driver itself refuses a second opening, with its own code -8 in place of the register's.
    EXPECT_EQ(openShift(), "-8: FFFFFFF8h, Смена уже открыта");
    EXPECT_EQ(closeShift(), "");

    device.answer("E0", "E0 33", 1);
    EXPECT_THAT(openShift(), StartsWith("51: 33h, "));
    // What FF 41 began is cancelled after the refusal, or the storage would be left with an
    // unfinished document.
    EXPECT_EQ(sent().back(), "FF 08" + password);
    device.answer("E0", "E0 33", 1);
    // Here the cancel is refused as well. 1C still hears the first error, and the next opening has
    // to manage with a document already begun.
    device.answer("FF 08", "FF 08 33", 1);
    EXPECT_THAT(openShift(), StartsWith("51: 33h, ")) << "and stays begun";
    device.misbehave("E0", emulator::Fault::Cut);
    EXPECT_EQ(openShift(), "");
    // The first opening and the last; the two refused ones made no document.
    EXPECT_EQ(count(Form::ShiftOpening), 2u);
    EXPECT_EQ(closeShift(), "");

    // Now the register cannot be asked either.
    device.misbehave("E0", emulator::Fault::Cut);
    device.misbehave("FF 01", emulator::Fault::Cut, 0, 2);
    EXPECT_NE(openShift(), "");
    // Connecting again gives the register a second id, "2".
    object.call("Подключить", {Variant()});
    EXPECT_EQ(openShift("2"), "");
    // The driver reports shift 3 as opened and does not refuse it as already open. Two calls asked
    // for it, and it has one report.
    EXPECT_THAT(std::vector(object.out.begin() + 1, object.out.end()), ElementsAre("3", last()));
    EXPECT_EQ(count(Form::ShiftOpening), 3u);
}

// Whatever makes the driver sell it again, within one call or in the next.
TEST_F(Standard22, ChargesACardOnceForOneReceipt) {
    const CardTerminal terminal;
    // Settings of the card terminal, written before the new object is made so that it starts with
    // them.
    changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
        root.make("SOFTWARE\\Veltaria\\Talvex\\PinpadOrvikPlugin").values = {
            {"Enabled", 1}, {"Host", terminal.address()}, {"TransactionTimeout", 2000}};
    });
    // Frees the register held by the old object before the new one connects to it.
    object.call("Отключить", {Variant("1")});
    object = Object1C("Addin.VXTalvex1C22");
    open(object, port);
    openShift();
    // The restart loses the open receipt, so the driver has to sell everything again.
    device.restartInto([this](emulator::Line& line) {
        till.loseReceipt();
        line.cut();
    });
    // Nothing in cash and 10 electronic, so the whole sum goes to the card.
    const auto sell = [&](const char* name) {
        const std::string xml = fmt::format(
            "<CheckPackage><Parameters PaymentType=\"1\" TaxVariant=\"0\" CashierName=\"Иванова\"/>"
            "<Positions><FiscalString Name=\"{}\" Quantity=\"1\" PriceWithDiscount=\"10\" "
            "SumWithDiscount=\"10\" Tax=\"20\"/></Positions><Payments Cash=\"0\" "
            "ElectronicPayment=\"10\" AdvancePayment=\"0\" Credit=\"0\" CashProvision=\"0\"/>"
            "</CheckPackage>",
            name);
        return run("СформироватьЧек", {Variant(false), Variant(xml.c_str()), Variant(), Variant(),
                                       Variant(), Variant()});
    };
    device.answer("FF 45", "FF 45 2F", 1);
    EXPECT_EQ(sell("The storage falls silent"), "");
    // The receipt was sold twice within one call, but the card was charged once.
    EXPECT_EQ(terminal.ledger().size(), 1u);
    device.answer("FF 45", "FF 45 6B", 1);
    // The call fails after the card has paid, so its message tells the cashier about the 10.00
    // already taken.
    EXPECT_THAT(sell("The paper has run out"), HasSubstr("Картой оплачено 10.00"));
    // The same receipt again uses the payment that was kept, and the ledger grows by nothing: 2
    // covers this call and the failed one.
    EXPECT_EQ(sell("The paper has run out"), "");
    EXPECT_EQ(terminal.ledger().size(), 2u);
    // The kept payment was used up by the receipt before, so this sale is charged anew and the
    // ledger reaches 3.
    EXPECT_EQ(sell("The paper has run out"), "") << "a customer who buys the same";
    EXPECT_EQ(terminal.ledger().size(), 3u);
    EXPECT_EQ(count(Form::Receipt), 3u);
}

TEST_F(Standard22, TellsOfTheShiftThatItCloses) {
    till.setClock(std::chrono::sys_days(std::chrono::year(2024) / 3 / 5) + std::chrono::hours(14) +
                  std::chrono::minutes(7));
    openShift();
    for (int i = 0; i < 5; ++i) {
        // Sends everything up to document 5: one from before, the opening as 2 and three
        // corrections. Numbers 6 and 7 then wait, hence a backlog of 2 that starts at 6.
        if (i == 3) till.sendDocuments();
        EXPECT_EQ(correct(""), "");
    }
    EXPECT_EQ(run("ОтчетОТекущемСостоянииРасчетов", {input(), Variant()}), "");
    const std::string parameters = object.out[0];
    // Six documents are the opening and five corrections. The settlement report itself is not in
    // these figures.
    EXPECT_THAT(parameters,
                HasSubstr("<Parameters NumberOfChecks=\"5\" NumberOfDocuments=\"6\" "
                          "BacklogDocumentsCounter=\"2\" BacklogDocumentFirstNumber=\"6\" "
                          "BacklogDocumentFirstDateTime=\"2024-03-05T14:07:00\" "
                          "OFDtimeout=\"false\" />"));
    expectXml(parameters, folder);

    till.sendDocuments();
    device.takeCommands();
    device.misbehave("41", emulator::Fault::Cut);
    EXPECT_EQ(closeShift(), "");
    // With nothing waiting, the number is 0 and the date is the start of Unix time. The closing
    // report is not counted, though it has not been sent yet.
    EXPECT_THAT(object.out[0], HasSubstr("BacklogDocumentsCounter=\"0\" "
                                         "BacklogDocumentFirstNumber=\"0\" "
                                         "BacklogDocumentFirstDateTime=\"1970-01-01T00:00:00\""));
    EXPECT_THAT(std::vector(object.out.begin() + 1, object.out.end()), ElementsAre("1", last()));
    EXPECT_THAT(sent()[0], "FF 42" + password);
    // The answer to 41 was lost, but the shift was closed once and the call succeeded.
    EXPECT_EQ(count(Form::ShiftClosing), 1u);
}

TEST_F(Standard22, KeepsThePasswordsOfTwoRegistersApart) {
    emulator::Register second;
    emulator::Till secondTill(second);
    secondTill.set(18, 1, 1, "0000000000000777");
    // The second register expects 31 where the first has 30, so a mixed-up password would be
    // refused.
    secondTill.set(2, 30, 1, "31");
    open(object, second.listen(), "31");
    device.takeCommands(), second.takeCommands();
    EXPECT_EQ(openShift("1"), "");
    EXPECT_EQ(openShift("2"), "");
    // E0 carries 30 as 1E to the first register and 31 as 1F to the second.
    EXPECT_THAT(device.takeCommands(), Contains("E0 1E 00 00 00"));
    EXPECT_THAT(second.takeCommands(), Contains("E0 1F 00 00 00"));
    // Nor did either one get a status question with the other's password, while connecting
    // included.
    EXPECT_EQ(device.executed("10 1F") + second.executed("10 1E"), 0);
}

TEST_F(Standard22, MakesCorrections) {
    openShift();
    device.takeCommands();
    EXPECT_EQ(correct("CorrectionBaseName=\"Акт\" CorrectionBaseNumber=\"17\" "
                      "CorrectionBaseDate=\"2021-03-05T14:07:09\""),
              "");
    // After the tag and length come the values: three bytes for "Акт", 31 37 for "17", and the
    // date as seconds since 1970, lowest byte first. 60417480h is midnight of 5 March 2021, so the
    // time 14:07:09 is dropped. In the last command 6E is 110, the 1.10 of SumTAX110.
    EXPECT_THAT(sent(),
                ElementsAre("FF 35" + password, "FF 0C" + password + " 99 04 03 00 80 AA E2",
                            "FF 0C" + password + " 9B 04 02 00 31 37",
                            "FF 0C" + password + " 9A 04 04 00 80 74 41 60",
                            "FF 4A" + password +
                                " 00 01 E0 2E 00 00 00 10 27 00 00 00 D0 07 00 00 00"
                                " 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 D0 07 00 00 00"
                                " 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00"
                                " 6E 00 00 00 00 01"));
    EXPECT_THAT(object.out,
                ElementsAre(last(), "1", std::to_string(till.documents().back().sign), testing::_));

    // The first day of year 1 is 1C's empty date. It is left out, so only the beginning and the
    // correction itself are sent.
    EXPECT_EQ(correct("CorrectionBaseDate=\"0001-01-01T00:00:00\""), "");
    EXPECT_EQ(sent().size(), 2u);
    // A date that cannot be given in seconds since 1970 is refused before the correction is begun.
    EXPECT_THAT(correct("CorrectionBaseDate=\"1021-03-05T00:00:00\""), StartsWith("-9: "));
    EXPECT_THAT(sent(), ElementsAre());

    device.answer("FF 4A", "FF 4A 33", 1);
    EXPECT_THAT(correct(""), StartsWith("51: 33h, "));
    EXPECT_EQ(sent().back(), "FF 08" + password);
    // The two that succeeded; the refused one was cancelled.
    EXPECT_EQ(count(Form::Correction), 2u);
}

// Registration by 2.2: operate() passes one XML document and data() reads the register's details
// back through the driver.
class Registration22 : public Standard22 {
  protected:
    // The last two arguments enter the XML in the opposite order: agents is the value of
    // SignOfAgent, and more is whole attributes at the end.
    std::string operate(LONG type, const std::string& tax, const char* more = "",
                        const char* agents = "") {
        const std::string xml = fmt::format(
            "<Parameters CashierName=\"Иванова\" CashierVATIN=\"\" KKTNumber=\"0000000001012345\" "
            "OFDOrganizationName=\"Оператор\" VATIN=\"7701234567\" AddressSettle=\"Тула\" "
            "PlaceSettle=\"Киоск\" TaxVariant=\"{}\" SignOfAgent=\"{}\" "
            "OrganizationName=\"Магазин\" "
            "OFDVATIN=\"7709876543\" {}/>",
            tax, agents, more);
        return run("ОперацияФН", {Variant(type), Variant(xml.c_str())});
    }
    std::string data() {
        EXPECT_EQ(run("ПолучитьПараметрыККТ", {Variant()}), "");
        return object.out[0];
    }
};

TEST_F(Registration22, IsMadeAndReadBack) {
    till.replaceStorage();
    // The new registration names no e-mail, so this old one must be gone when the data is read
    // back.
    till.set(18, 1, 15, "old@shop.example");
    device.takeCommands();
    // The answer is lost after the registration is made, so the driver must find the document
    // instead of making another.
    device.misbehave("FF 06", emulator::Fault::Cut);
    EXPECT_EQ(
        operate(1, "0,2", "DataEncryption=\"true\" BSOSing=\"1\" SaleExcisableGoods=\"1\"", "0,6"),
        "");
    // The sale of excisable goods travels as an attribute of one byte, 01. In the last command tax
    // variants 0 and 2 give 05, and 11 holds one bit each for encryption and BSO.
    EXPECT_THAT(sent(),
                ElementsAre("FF 05" + password + " 00", "FF 0C" + password + " B7 04 01 00 01",
                            "FF 06" + password +
                                " 37 37 30 31 32 33 34 35 36 37 20 20 30 30 30 30 30 30 30 30 30 "
                                "31 30 31 32 33 34 35 20 20 20 20 05 11"));
    EXPECT_EQ(count(Form::Registration), 1u);

    const std::string xml = data();
    expectXml(xml, folder);
    EXPECT_THAT(xml, HasSubstr("VATIN=\"7701234567\" AddressSettle=\"Тула\" TaxVariant=\"0,2\""));
    EXPECT_THAT(xml, HasSubstr("OfflineMode=\"false\" AutomaticMode=\"false\" "
                               "ServiceSign=\"false\" BSOSign=\"true\" DataEncryption=\"true\" "
                               "CalcOnlineSign=\"false\" OFDOrganizationName=\"Оператор\" "
                               "OFDVATIN=\"7709876543\" FNSWebSite=\"\" SenderEmail=\"\" "
                               "PlaceSettle=\"Киоск\" SignOfAgent=\"0,6\" />"));
}

TEST_F(Registration22, LeavesTheRegisterReadyWhenItFails) {
    till.set(18, 1, 9, "Москва");
    // One bad item spoils the list, and nothing is begun.
    EXPECT_EQ(operate(2, "0", "", "0,агент"),
              "-8: FFFFFFF8h, Wrong Integer XML Value SignOfAgent: 0,агент");
    EXPECT_THAT(sent(), ElementsAre());
    device.answer("FF 34", "FF 34 33", 1);
    EXPECT_THAT(operate(2, "0"), StartsWith("51: 33h, "));
    // The address is put back after the refusal.
    EXPECT_EQ(till.setting(18, 1, 9), "Москва");
    device.answer("FF 3E", "FF 3E 33", 1);
    EXPECT_THAT(operate(3, "0"), StartsWith("51: 33h, "));
    // A shift could not be opened over an unfinished document, so this shows that the refused
    // closing was cancelled.
    EXPECT_EQ(openShift(), "") << "nothing is left begun";
    EXPECT_EQ(closeShift(), "");
    EXPECT_EQ(operate(3, "0"), "");
    EXPECT_EQ(count(Form::Closing), 1u);
}

TEST_F(Standard22, CorrectsOnceOnStrictForms) {
    openShift();
    device.misbehave("FF 4A", emulator::Fault::Cut);
    // With the answer to FF 4A lost, the driver asks the storage about the document. This reply
    // describes it: number 03, sign 44 33 22 11, lowest byte first, and the sum E0 2E, the same
    // 120.00 that was sent.
    device.answer("FF 0A",
                  "FF 0A 00 29 00 18 03 05 0E 07 03 00 00 00 44 33 22 11 01 E0 2E 00 00 00", 1);
    EXPECT_EQ(correct(""), "");
    // The number and the sign come from that reply: 11223344h is 287454020.
    EXPECT_THAT(object.out, ElementsAre("3", "1", "287454020", testing::_));
}

TEST_F(Standard22, SpeaksEnglishToThePerson) {
    // Changes the language of captions and errors; the end of the test sets it back to 0.
    object.call("SetLang", {Variant(LONG{1})});
    EXPECT_EQ(object.call("ПолучитьПараметры", {Variant()}), "True");
    EXPECT_THAT(object.out[0], HasSubstr("Caption=\"Administrator password\""));
    EXPECT_THAT(object.out[0], HasSubstr("\"ПЛАТ.КАРТОЙ\"")) << "it is printed";
    EXPECT_EQ(openShift("9"), "-9: FFFFFFF7h, No device with this DeviceID is connected");
    // This text is the driver's own for the register's code 4Eh, so it follows the language too.
    device.answer("FF 41", "FF 41 4E");
    EXPECT_EQ(openShift(), "78: 4Eh, The shift is longer than 24 hours");
    object.call("SetLang", {Variant(LONG{0})});
}

TEST_F(Standard22, AnswersForTheCloudService) {
    // The next device to be connected is the cloud service. It gets an id of its own, while the
    // register stays connected.
    EXPECT_EQ(object.call("УстановитьПараметр", {Variant("ODEnabled"), Variant(true)}), "True");
    EXPECT_EQ(object.call("Подключить", {Variant()}), "True") << object.lastError();
    const std::string id = object.out[0];
    device.takeCommands();
    EXPECT_EQ(openShift(id.c_str()), "");
    EXPECT_THAT(object.out, ElementsAre(HasSubstr("OFDtimeout=\"false\""), "1", "1"));
    EXPECT_EQ(run("ЗакрытьСмену", {input(), Variant(), Variant(), Variant()}, id.c_str()), "");
    // The empty date here is the zero of Automation dates, not the 1970 that a register gives.
    EXPECT_THAT(object.out, ElementsAre(HasSubstr("=\"1899-12-30T00:00:00\""), "1", "1"));
    EXPECT_EQ(run("ПолучитьПараметрыККТ", {Variant()}, id.c_str()), "");
    EXPECT_THAT(object.out[0], HasSubstr("Fiscal=\"true\" DocumentNumber=\"1\" DateTime=\"2"));
    // The whole day was served without one command to the register.
    EXPECT_THAT(device.takeCommands(), ElementsAre());
}

}  // namespace
