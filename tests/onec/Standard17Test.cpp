// A shop's 1C hands over whole documents by standard 1.7.

#include <atomic>
#include <fstream>
#include <regex>
#include <sstream>
#include <thread>

#include "foundation/Text.h"
#include "onec/DocumentShop.h"
#include "onec/Xmllint.h"

using testing::Contains;
using testing::ContainsRegex;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

using emulator::Form;

// Drives the 1.7 add-in against an emulated register. Each empty Variant passed to run() is an out
// parameter that comes back in object.out in the same order, without the filled ones: openShift()
// passes two, so out holds the shift and document numbers. run() returns an empty string on
// success, otherwise the error text. Most tests therefore look at the text, at object.out and at
// what device and till recorded.
class Standard17 : public DocumentShop {
  protected:
    Standard17() : DocumentShop("Addin.VXTalvex1C17") {}

    // The cashier's name is a plain parameter in this standard, not part of an XML document.
    std::string openShift() {
        return run("ОткрытьСмену", {Variant("Иванова"), Variant(), Variant()});
    }
    // Sells one piece for 10 and pays exactly that in cash, so the receipt balances. The ware goes
    // into the XML unescaped and must hold no quote, ampersand or angle bracket. The id picks the
    // register; "1" is the first one connected.
    std::string sell(const std::string& ware, const char* id = "1") {
        const std::string xml = fmt::format(
            "<CheckPackage><Parameters PaymentType=\"1\" TaxVariant=\"0\"/><Positions>"
            "<FiscalString Name=\"{}\" Quantity=\"1\" Price=\"10\" Amount=\"10\" "
            "Department=\"1\" Tax=\"20\"/></Positions><Payments Cash=\"10\"/></CheckPackage>",
            ware);
        return run("СформироватьЧек",
                   {Variant("Иванова"), Variant(false), Variant(xml.c_str()), Variant(), Variant(),
                    Variant(), Variant()},
                   id);
    }
};

TEST_F(Standard17, OpensAndClosesShifts) {
    // The cashier's name as the register gets it, one byte a letter: seven letters, seven bytes,
    // with the pair E2 E0 standing for both syllables "ва".
    const std::string name = "C8 E2 E0 ED EE E2 E0";
    EXPECT_EQ(openShift(), "");
    EXPECT_THAT(object.out, ElementsAre("1", last()));
    const auto commands = device.takeCommands();
    // Looks for the write to table 2, row 30 (1E 00), field 2. Field 1 of that row holds the
    // password, as other tests set it.
    const auto named = std::ranges::find_if(commands, [&](const std::string& command) {
        return command.starts_with("1E 1E 00 00 00 02 1E 00 02 " + name + " 00");
    });
    ASSERT_NE(named, commands.end());
    // The search begins at the write of the name, so it also proves the order: a name written
    // after E0 would come too late for the report.
    EXPECT_NE(std::find(named, commands.end(), "E0 1E 00 00 00"), commands.end());
    // A second opening reaches the register and its refusal is passed on, the code first in
    // decimal and then in hex: 115 is 73h.
    EXPECT_THAT(openShift(), StartsWith("115: 73h, "));
    EXPECT_EQ(run("ЗакрытьСмену", {Variant("Иванова"), Variant(), Variant()}), "");
    EXPECT_THAT(object.out, ElementsAre("1", last()));

    // The report is there, whatever the register says afterwards.
    device.misbehave("E0", emulator::Fault::Cut);
    EXPECT_EQ(openShift(), "");
    EXPECT_THAT(object.out, ElementsAre("2", last()));
    // With the state unreadable the closing still succeeds. The shift number falls back to 0,
    // though it was 2, while the document number stays right.
    device.answer("11", "11 7F");
    EXPECT_EQ(run("ЗакрытьСмену", {Variant("Иванова"), Variant(), Variant()}), "");
    EXPECT_THAT(object.out, ElementsAre("0", last()));
    // Two openings and two closings. The refused opening left no document, and the one whose
    // answer was lost counts once.
    EXPECT_EQ(count(Form::ShiftOpening) + count(Form::ShiftClosing), 4u);
}

TEST_F(Standard17, TellsTheStateOfTheRegister) {
    // All four parameters are outputs. The third is the state of the shift: 1 before it is opened,
    // 2 while it is open, 3 once it has run too long.
    const auto status = [&] {
        EXPECT_EQ(run("ПолучитьТекущееСостояние", std::vector<Variant>(4)), "");
        return object.out;
    };
    EXPECT_EQ(status()[2], "1");
    // The clock is set before the shift is opened, because the time of that opening is expected
    // below as 2024-05-20T07:08:00.
    till.setClock(std::chrono::sys_days(std::chrono::year(2024) / 5 / 20) + std::chrono::hours(7) +
                  std::chrono::minutes(8));
    openShift();
    EXPECT_EQ(run("ОтчетОТекущемСостоянииРасчетов"), "");
    EXPECT_EQ(count(Form::Settlements), 1u);
    EXPECT_EQ(status()[2], "2");
    // One hour more than the 24 that a shift may last, which turns the state from 2 to 3 without
    // any command.
    till.passTime(std::chrono::hours(25));
    const auto values = status();
    EXPECT_EQ(values[0] + " " + values[1] + " " + values[2], "3 1 3");
    // Document 1 was there before the test and is not in the backlog. The opening is number 2 and
    // the settlement report number 3, so two are waiting and the first of them is 2.
    EXPECT_EQ(values[3],
              "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<StatusParameters>\r\n  <Parameters "
              "BacklogDocumentsCounter=\"2\" BacklogDocumentFirstNumber=\"2\" "
              "BacklogDocumentFirstDateTime=\"2024-05-20T07:08:00\" />\r\n</StatusParameters>\r\n");
    expectXml(values[3], folder);
}

// Adds the operations on the fiscal storage. parameters() makes the XML and operate() sends it;
// fields() then reads the tables straight from the emulator, while data() asks through the driver,
// so that writing and reading are tested apart.
class Registration17 : public Standard17 {
  protected:
    // Both arguments go in unescaped. "tax" is a comma-separated list of numbers, and "more" is a
    // run of whole attributes set before the closing slash.
    std::string parameters(const char* tax, const char* more = "") {
        return fmt::format(
            "<?xml version=\"1.0\" encoding=\"UTF-8\"?><Parameters VATIN=\"7701234567\" "
            "KKTNumber=\"0000000001012345\" TaxVariant=\"{}\" AddressSettle=\"Тула\" "
            "OFDOrganizationName=\"Оператор\" OrganizationName=\"Магазин\" "
            "OFDVATIN=\"7709876543\" OfflineMode=\"true\" ReasonCode=\"4\" {}/>",
            tax, more);
    }
    // Type 1 registers, 2 registers again and 3 closes the storage, as the documents counted in
    // the tests show.
    std::string operate(LONG type, const std::string& xml) {
        return run("ОперацияФН", {Variant(type), Variant("Иванова"), Variant(xml.c_str())});
    }
    // The fields come in the order address, data operator's name, its VATIN, organisation. A
    // semicolon follows each, the last one too.
    std::string fields() const {
        std::string text;
        for (const int field : {9, 10, 12, 7}) text += till.setting(18, 1, field) + ";";
        return text;
    }
    std::string data() {
        EXPECT_EQ(run("ПолучитьПараметрыККТ", {Variant()}), "");
        return object.out[0];
    }
};

TEST_F(Registration17, IsMadeWithWhat1CSays) {
    till.replaceStorage();
    // Drops what connecting sent, so that only the registration is searched.
    device.takeCommands();
    EXPECT_EQ(operate(1, parameters("0,2")), "");
    const auto commands = device.takeCommands();
    // VATIN is filled up with spaces from 10 to 12 characters and the register's number from 16 to
    // 20. Tax variants 0 and 2 become bits 0 and 2, 1 + 4 = 05. The last byte, 02, is the offline
    // mode.
    EXPECT_THAT(commands, Contains("FF 06 1E 00 00 00 37 37 30 31 32 33 34 35 36 37 20 20 "
                                   "30 30 30 30 30 30 30 30 30 31 30 31 32 33 34 35 20 20 20 20 "
                                   "05 02"));
    EXPECT_EQ(fields(), "Тула;Оператор;7709876543;Магазин;");
    EXPECT_EQ(operate(2, parameters("0", "AutomaticMode=\"1\" AutomaticNumber=\"17\"")), "");
    // Tax variant 0 is bit 0, so 01. The automatic mode adds 04 to the offline 02, which gives 06.
    // The final 04 is ReasonCode.
    EXPECT_THAT(device.takeCommands(), Contains(ContainsRegex("^FF 34 .* 01 06 04$")));
    EXPECT_EQ(till.setting(24, 1, 1), "17");
    EXPECT_EQ(operate(4, parameters("0")), "");
    EXPECT_EQ(operate(3, parameters("0")), "");
    EXPECT_EQ(count(Form::Closing), 1u);
}

TEST_F(Registration17, IsRefusedWhole) {
    // An address unlike the one in parameters(), so that a table left half written would show in
    // fields().
    till.set(18, 1, 9, "Москва");
    const std::string before = fields();
    const auto documents = till.documents().size();
    EXPECT_EQ(operate(1, parameters("ОСН")),
              "-8: FFFFFFF8h, Wrong Integer XML Value TaxVariant: ОСН");
    EXPECT_EQ(operate(3, "<Parameters KKTNumber=\"1\"/>"), "-8: FFFFFFF8h, No XML attribute VATIN");
    EXPECT_EQ(operate(2, "<Other/>"), "-8: FFFFFFF8h, Wrong XML parameters Table");
    // The XML is checked in full before anything is written. No table write (1E) was sent and no
    // cancel (FF 08) was needed.
    EXPECT_THAT(device.takeCommands(),
                Each(Not(testing::AnyOf(StartsWith("1E"), StartsWith("FF 08")))));

    // The first error is the one that counts.
    device.answer("FF 34", "FF 34 33", 1);
    device.answer("FF 08", "FF 08 02", 1);
    EXPECT_THAT(operate(2, parameters("0")), StartsWith("51: 33h, "));
    EXPECT_EQ(device.executed("FF 08"), 1);
    // The tables are back as they were, so the register does not carry details that no document
    // confirms.
    EXPECT_EQ(fields(), before);
    device.answer("FF 3E", "FF 3E 33", 1);
    EXPECT_THAT(operate(3, parameters("0")), StartsWith("51: 33h, "));
    EXPECT_EQ(device.executed("FF 08"), 2);
    EXPECT_EQ(till.documents().size(), documents);
}

// When the answer is lost the driver finds that the document was made and reports success.
// Cancelling or putting the old fields back would leave the tables at odds with the storage.
TEST_F(Registration17, IsMadeOnceWhenItsAnswerIsLost) {
    device.misbehave("FF 34", emulator::Fault::Cut);
    EXPECT_EQ(operate(2, parameters("0")), "");
    EXPECT_EQ(count(Form::Reregistration), 1u);
    EXPECT_EQ(device.executed("FF 08"), 0);
    EXPECT_THAT(fields(), StartsWith("Тула;"));
}

TEST_F(Registration17, IsReadAsOneDocument) {
    // 33 is 1 + 32, bits 0 and 5, so TaxVariant reads "0,5". Below it, 6 is 2 + 4: offline and
    // automatic are true, the other two signs false.
    till.set(18, 1, 5, "33");
    till.set(18, 1, 6, "6");
    till.set(18, 1, 9, "Тула, \"Центр\"");
    till.set(24, 1, 1, "17");
    const std::string xml = data();
    expectXml(xml, folder);
    EXPECT_THAT(xml, HasSubstr("AddressSettle=\"Тула, &quot;Центр&quot;\" TaxVariant=\"0,5\""));
    EXPECT_THAT(xml, HasSubstr("AutomaticNumber=\"17\" OfflineMode=\"true\" AutomaticMode=\"true\" "
                               "ServiceSign=\"false\" BSOSign=\"false\""));
    EXPECT_THAT(xml, HasSubstr("DocumentNumber=\"1\" DateTime=\"25.12.2026 12:00:00\""));
    std::string names;
    const std::regex attribute("(\\w+)=\"[^\"]*\"");
    // Starting at the element leaves out the attributes of the XML declaration. The copy has a
    // name because the iterators point into it and must not outlive it.
    const std::string element = xml.substr(xml.find("<Parameters"));
    for (std::sregex_iterator i(element.begin(), element.end(), attribute), end; i != end; ++i)
        names += (*i)[1].str() + " ";
    // Compares the whole list at once, so a missing, added or moved attribute fails.
    EXPECT_EQ(names,
              "KKTNumber KKTSerialNumber Fiscal DocumentNumber DateTime FNSerialNumber "
              "OrganizationName VATIN AddressSettle TaxVariant FFDVersionFN FFDVersionKKT "
              "AutomaticNumber OfflineMode AutomaticMode ServiceSign BSOSign OFDOrganizationName "
              "OFDVATIN ");

    // A storage that cannot tell of its last document does not fail the call: the number becomes 0
    // and the date empty.
    device.answer("FF 09", "FF 09 02");
    EXPECT_THAT(data(), HasSubstr("DocumentNumber=\"0\" DateTime=\"\""));
}

TEST_F(Standard17, MakesCorrections) {
    // Takes the whole Payments element, so that a test can also leave it out.
    const auto correct = [&](const char* payments) {
        const std::string xml = fmt::format(
            "<CheckCorrectionPackage><Parameters PaymentType=\"1\" TaxVariant=\"0\"/>{}"
            "</CheckCorrectionPackage>",
            payments);
        return run("СформироватьЧекКоррекции", {Variant("Иванова"), Variant(xml.c_str()), Variant(),
                                                Variant(), Variant(), Variant()});
    };
    openShift();
    device.takeCommands();
    EXPECT_EQ(correct("<Payments Cash=\"100\" CashLessType2=\"20\"/>"), "");
    std::string zeros;
    for (int i = 0; i < 45; ++i) zeros += " 00";
    // Amounts are five bytes, lowest first, in hundredths: E0 2E is 12000, the total of 120.00,
    // though the XML gives just its parts, 10 27 for 100.00 and D0 07 for 20.00. The 45 zeros are
    // nine more amounts, all empty.
    EXPECT_THAT(device.takeCommands(),
                Contains("FF 4A 1E 00 00 00 00 01 E0 2E 00 00 00 10 27 00 00 00 D0 07 00 00 00" +
                         zeros + " 01"));
    EXPECT_THAT(object.out,
                ElementsAre(last(), "1", std::to_string(till.documents().back().sign), ""));
    EXPECT_EQ(correct(""), "-8: FFFFFFF8h, Error XML Payments node ");

    device.misbehave("FF 4A", emulator::Fault::Cut);
    EXPECT_EQ(correct("<Payments Cash=\"50\"/>"), "");
    EXPECT_EQ(object.out[0], last());
    EXPECT_EQ(count(Form::Correction), 2u);
}

TEST_F(Standard17, SellsOnceThoughTheStorageFallsSilent) {
    // In "made" the receipt is stored before the error comes. In "not made" it is still open after
    // the restart, and in "gone" the restart has lost it.
    const struct {
        const char* name;
        bool isMade, staysOpen;
    } cases[] = {{"made", true, false}, {"not made", false, true}, {"gone", false, false}};
    // Far longer than the 100 ms for which the register is away below.
    deviceWaits.connecting = std::chrono::seconds(10);
    openShift();
    for (const auto& [name, isMade, staysOpen] : cases) {
        // Set by the callback and read here, hence atomic. The callback holds a reference to it,
        // so the wait further down must end before this round's variable goes out of scope.
        std::atomic<bool> isBack = false;
        device.restartInto([this, keeps = staysOpen, &isBack](emulator::Line& line) {
            if (!keeps) till.loseReceipt();
            std::this_thread::sleep_for(std::chrono::milliseconds(15));
            device.fallSilent(true);
            line.cut();
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            device.fallSilent(false);
            isBack = true;
        });
        // answerAfterwards() lets the receipt be made and then spoils the answer; answer() replies
        // in place of the command, which is not carried out.
        if (isMade) {
            device.answerAfterwards("FF 45", "FF 45 2F");
        } else {
            device.answer("FF 45", "FF 45 2F", 1);
        }
        const auto before = count(Form::Receipt);
        EXPECT_EQ(sell(name), "") << name;
        EXPECT_THAT(object.out,
                    ElementsAre(last(), "1", std::to_string(till.documents().back().sign), ""));
        EXPECT_EQ(count(Form::Receipt), before + 1) << name;
        while (!isBack) std::this_thread::yield();  // where it took its time
        // A report can be printed, so no receipt is left open for the next round.
        EXPECT_EQ(run("НапечататьОтчетБезГашения"), "") << name;
    }
    EXPECT_EQ(device.executed("FE F3"), 3);
    // Once for "made", and twice each for "not made" and "gone", where the first try made nothing:
    // 1 + 2 + 2.
    EXPECT_EQ(device.executed("FF 45"), 5);
}

// 1C has no call to cancel it.
TEST_F(Standard17, IsNotBlockedByAReceiptThatCannotBeClosed) {
    openShift();
    device.answer("FF 45", "FF 45 45", 1);
    EXPECT_THAT(sell("Чай"), StartsWith("69: 45h, "));
    // Paying in and closing the shift both work, so the driver has cancelled the receipt itself.
    EXPECT_EQ(run("НапечататьЧекВнесенияВыемки", {Variant(100.0)}), "");
    EXPECT_EQ(run("ЗакрытьСмену", {Variant("Иванова"), Variant(), Variant()}), "");
    EXPECT_EQ(count(Form::Receipt), 0u);
}

TEST_F(Standard17, KeepsPasswordsOutOfItsLog) {
    const std::string file = folder.path() / "log.txt";
    object.call("УстановитьПараметр", {Variant("LogFileName"), Variant(file.c_str())});
    // A long password is easy to find in the log; 30 could turn up there for other reasons.
    till.set(2, 30, 1, "7654321");
    open(object, port, "7654321");
    EXPECT_EQ(run("ОткрытьСмену", {Variant("Иванова"), Variant(), Variant()}, "2"), "");
    EXPECT_EQ(sell("Чай", "2"), "");
    std::stringstream log;
    log << std::ifstream(file).rdbuf();
    // Shows that the log was written at all. The two checks after it would pass on an empty file.
    EXPECT_THAT(log.str(), HasSubstr("ProcessCheck"));
    EXPECT_THAT(log.str(), Not(HasSubstr("7654321")));
    // The same password as it travels in commands: 7654321 is 74CBB1h, lowest byte first.
    EXPECT_THAT(log.str(), Not(HasSubstr("B1 CB 74")));
}

TEST_F(Standard17, ServesTwoRegistersInTurns) {
    emulator::Register second;
    emulator::Till secondTill(second);
    // Gives the second register a serial number of its own.
    secondTill.set(18, 1, 1, "0000000000000777");
    open(object, second.listen());
    for (const char* id : {"1", "2"})
        EXPECT_EQ(run("ОткрытьСмену", {Variant("Иванова"), Variant(), Variant()}, id), "");
    // The order has both a change of register and the same one twice running. Register 1 sells
    // twice and register 2 three times; the 2 added below is the document there from the start and
    // the opening.
    for (const char* id : {"1", "2", "2", "1", "2"}) EXPECT_EQ(sell("Чай", id), "");
    EXPECT_EQ(till.documents().size(), 2u + 2u);
    EXPECT_EQ(secondTill.documents().size(), 2u + 3u);
}

TEST_F(Standard17, PrintsTexts) {
    const auto print = [&](const char* lines) {
        const std::string xml = fmt::format(
            "<Document><Positions><TextString Text=\"Добрый день\"/>{}</Positions></Document>",
            lines);
        return run("НапечататьТекстовыйДокумент", {Variant(xml.c_str())});
    };
    openShift();
    EXPECT_EQ(print("<Barcode BarcodeType=\"EAN13\" Barcode=\"4601234567893\"/>"), "");
    EXPECT_THAT(till.tape(), HasSubstr("Добрый день"));
    EXPECT_EQ(device.executed("C2"), 1);
    device.takeCommands();
    // The first line is good, yet nothing is printed: the whole document is checked before its
    // first line is sent.
    EXPECT_EQ(print("<TextString/>"), "-8: FFFFFFF8h, No XML attribute Text");
    EXPECT_THAT(device.takeCommands(), Each(Not(StartsWith("2F"))));

    device.answer("2F", "2F 33", 1);
    EXPECT_THAT(print(""), StartsWith("51: 33h, "));
    EXPECT_EQ(run("НапечататьОтчетБезГашения"), "") << "nothing is left open";
}

TEST_F(Standard17, OffersItsSettingsAndReports) {
    // Hides the fixture's count(). The space that ends each pattern keeps "<Parameter " from
    // matching "<Parameters".
    const auto count = [](const std::string& text, std::string_view part) {
        int found = 0;
        for (std::size_t at = 0; (at = text.find(part, at)) != std::string::npos; ++at) ++found;
        return found;
    };
    Object1C newer("Addin.VXTalvex1C22");
    EXPECT_EQ(object.call("ПолучитьПараметры", {Variant()}), "True");
    const std::string older = object.out[0];
    EXPECT_EQ(newer.call("ПолучитьПараметры", {Variant()}), "True");
    const std::string settings = newer.out[0];
    EXPECT_EQ(count(older, "<Page "), 4);
    EXPECT_EQ(count(older, "<Parameter "), 16);
    EXPECT_EQ(count(settings, "<Page "), 6);
    EXPECT_EQ(count(settings, "<Parameter "), 35);
    expectXml(settings, folder);
    EXPECT_EQ(newer.call("ПолучитьОписание", std::vector<Variant>(7)), "True");
    EXPECT_EQ(newer.out[2] + newer.out[3], "ККТ2002");

    device.answer("43", "43 4F", 1);
    EXPECT_EQ(object.call("ВыполнитьДополнительноеДействие", {Variant("TaxReport")}), "False");
    EXPECT_EQ(object.lastError(), "79: 4Fh, Неверный пароль администратора");
    // The name of the action is taken in any case of letters. The call before it got as far as the
    // register too, which refused it once with 4Fh.
    EXPECT_EQ(object.call("ВыполнитьДополнительноеДействие", {Variant("taxreport")}), "True");
    EXPECT_EQ(object.call("Подключить", {Variant()}), "True");
    EXPECT_EQ(object.out[0], "2");
}

}  // namespace
