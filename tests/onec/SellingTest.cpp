// A shop's 1C sells call by call: standards 1.0 and 1.1.

#include "foundation/Xml.h"
#include "onec/Shop.h"
#include "onec/device/CheckNumbers.h"
#include "platform/Files.h"

using namespace talvex;
using emulator::zeros;
using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

// Keeps one register connected under the id "2" with its shift open, so that a test can start at
// the receipt. begin(), sell() and close() go through run() and return its text, so "" means
// success. Their defaults make one sale: 3 pieces at 10, sold for 27 and paid with 20 in cash and
// 7 by card.
class Sales : public Shop {
  protected:
    Sales() {
        // Elements 6 to 9 hold the tax rates, and a line's rate is sent as its place among them:
        // 18 stands third, so sell() leads to the tax byte 03. A rate that is not in the list is
        // refused before anything is sent.
        array.elements[4] = Variant(LONG{200});
        array.elements[6] = Variant(20.0);
        array.elements[7] = Variant(10.0);
        array.elements[8] = Variant(18.0);
        array.elements[9] = Variant(0.0);
        // run() always passes "2", so nothing below would work with another id.
        EXPECT_EQ(open(object), "2");
        run("ОткрытьСессию", {});
        // takeCommands() hands over the commands so far and empties the list. Without this call
        // the tests would also see those of connecting and of opening the shift.
        device.takeCommands();
    }

    // "" or what 1C shows.
    std::string run(const char* name, std::vector<Variant> arguments) {
        // The id of the connection comes first in these calls, so callers of run() leave it out.
        arguments.insert(arguments.begin(), Variant("2"));
        const std::string result = object.call(name, arguments);
        // The out values are saved before lastError() and put back after it, so a caller finds
        // those of the named call even when that call has failed.
        const std::vector<std::string> out = object.out;
        const std::string text = result == "True" ? "" : object.lastError();
        object.out = out;
        return text;
    }
    // The two empty arguments at the end are places for the numbers that come back in object.out.
    std::string begin(bool isFiscal = true, bool isReturn = false) {
        return run("ОткрытьЧек",
                   {Variant(isFiscal), Variant(isReturn), Variant(true), Variant(), Variant()});
    }
    std::string sell(double quantity = 3, double price = 10, double amount = 27, double tax = 18) {
        return run("НапечататьФискСтроку", {Variant("Чай"), Variant(quantity), Variant(price),
                                            Variant(amount), Variant(LONG{1}), Variant(tax)});
    }
    std::string close(double cash = 20, double card = 7) {
        return run("ЗакрытьЧек", {Variant(cash), Variant(card), Variant(0.0)});
    }
    // Counts what the emulated till has really made, whatever 1C was told; that is how a receipt
    // made twice or not at all shows.
    std::size_t receipts() const {
        std::size_t count = 0;
        for (const auto& document : till.documents())
            count += document.form == emulator::Form::Receipt;
        return count;
    }

    Object1C object{"Addin.VXTalvex1C"};
};

// With 41 as the last number, the new receipt is told to be 42. The last byte of 8D is the kind of
// receipt: 00 for a sale, 02 for a return, whose lines then go out as 82 instead of 80.
TEST_F(Sales, AreOpenedWithTheNumbersThatFollow) {
    till.setOperations(152, 41);
    EXPECT_EQ(begin(), "");
    EXPECT_THAT(object.out, testing::ElementsAre("42", "1"));
    EXPECT_THAT(device.takeCommands(), Contains("8D 1E 00 00 00 00"));
    // The first receipt is still open here, and opening the next one has to succeed all the same.
    EXPECT_EQ(begin(true, true), "");
    EXPECT_THAT(device.takeCommands(), Contains("8D 1E 00 00 00 02"));
    EXPECT_EQ(sell(), "");
    EXPECT_THAT(device.takeCommands(), Contains(StartsWith("82 ")));
    // The return begun above was not closed, so the report is refused. The code stands in the text
    // twice: 7D1h is 2001.
    EXPECT_EQ(run("НапечататьОтчетБезГашения", {}), "2001: 7D1h, Чек открыт - операция невозможна");
}

// The register multiplies quantity by price itself, while 1C sends an amount of its own. The
// difference goes out as a second command, 86 for a discount or 87 for a surcharge, so that the
// receipt comes to what 1C has computed.
TEST_F(Sales, RegisterTheSumThat1CHasComputed) {
    begin();
    device.takeCommands();
    EXPECT_EQ(sell(), "");
    const auto commands = device.takeCommands();
    // Numbers go lowest byte first: B8 0B is 3000, the quantity 3 in thousandths, and E8 03 is
    // 1000, the price 10.00 in hundredths. Then come department 01 and tax 03. The name takes 3
    // bytes of its field of 40, hence 37 zeros.
    EXPECT_THAT(commands, Contains("80 1E 00 00 00 B8 0B 00 00 00 E8 03 00 00 00 01 03 00 00 00 "
                                   "D7 E0 E9" +
                                   zeros(37)));
    // 3 x 10 is 30 and 1C wants 27, so 2C 01 is 300, a discount of 3.00, with the same tax 03 as
    // the line.
    EXPECT_THAT(commands, Contains("86 1E 00 00 00 2C 01 00 00 00 03 00 00 00" + zeros(40)));
    // The amount 33 is 3 above the product and needs a surcharge. 0.3333 x 0.03 is about 0.01 once
    // rounded to hundredths, so nothing is left to adjust. With -1 and -5 the product is 5 and the
    // amount -5, yet the sign must not be taken for a difference of 10.
    const struct {
        double quantity, price, amount;
        const char* adjustment;
    } cases[] = {{3, 10, 30, ""}, {3, 10, 33, "87 "}, {0.3333, 0.03, 0.01, ""}, {-1, -5, -5, ""}};
    for (const auto& line : cases) {
        EXPECT_EQ(sell(line.quantity, line.price, line.amount), "");
        std::string adjustment;
        for (const std::string& command : device.takeCommands())
            if (command.starts_with("86") || command.starts_with("87"))
                adjustment = command.substr(0, 3);
        // The name keeps its trailing space from substr(0, 3), as "87 " in the table does; it
        // stays "" when neither command was sent.
        EXPECT_EQ(adjustment, line.adjustment) << line.amount;
    }
}

// Bad values are refused before they reach the register: NaN, an unknown tax rate, and sums too
// big to be sent. The error names the parameter at fault.
TEST_F(Sales, RefuseWhatIsNoSale) {
    begin();
    device.takeCommands();
    const std::string wrong = "-9: FFFFFFF7h, Некорректное значение параметра ";
    EXPECT_EQ(sell(3, 10, 27, 12.5), "-9: FFFFFFF7h, Неверная налоговая ставка (12.50%)");
    EXPECT_EQ(sell(3, 10, std::nan("")), wrong + "\"Amount\"");
    EXPECT_EQ(sell(3, 1e300), wrong + "\"Price\"");
    EXPECT_EQ(close(1e18), wrong + "\"Cash\"");
    EXPECT_EQ(run("НапечататьЧекВнесенияВыемки", {Variant(std::nan(""))}), wrong + "\"Amount\"");
    // One check for all the refusals above: not a single command went out, so the open receipt is
    // as it was and can still be cancelled.
    EXPECT_THAT(device.takeCommands(), IsEmpty());
    EXPECT_EQ(run("ОтменитьЧек", {}), "");
    // After the cancelling there is no receipt to close, and a goods line does not fit into a
    // receipt opened as text. Both are told with the driver's own codes, 2000 and 2001.
    EXPECT_EQ(close(), "2000: 7D0h, Чек закрыт - операция невозможна");
    EXPECT_EQ(begin(false), "");
    EXPECT_EQ(sell(), "2001: 7D1h, Открыт нефискальный чек - операция невозможна");
}

// A lost answer leaves it open whether the receipt was made. Closing has to find that out: a blind
// repeat could make a second receipt, and a plain failure would make 1C try again.
TEST_F(Sales, AreClosedOnce) {
    object.set("СкидкаНаЧек", Variant(5.0));
    begin();
    sell();
    device.takeCommands();
    device.misbehave("85", emulator::Fault::Cut);
    EXPECT_EQ(close(), "") << "only the answer was lost";
    // D0 07 is 2000, the 20.00 in cash, and BC 02 is 700, the 7.00 by card. Ten zeros stand for
    // two more sums of five bytes, and F4 01 is 500, the 5.00% set as the discount on the receipt.
    EXPECT_THAT(device.takeCommands(), Contains("85 1E 00 00 00 D0 07 00 00 00 BC 02 00 00 00" +
                                                zeros(10) + " F4 01" + zeros(44)));
    EXPECT_EQ(receipts(), 1u);

    begin();
    sell();
    // Here the command itself has no effect, so close() must report a failure and the count must
    // stay at 1.
    for (int attempt = 0; attempt < 3; ++attempt) device.misbehave("85", emulator::Fault::Deaf);
    EXPECT_NE(close(), "");
    EXPECT_EQ(receipts(), 1u);
    // Repeating close() as 1C would must end in one receipt more. The loop stops as soon as the
    // count reaches 2, and the limit of five keeps a broken driver from hanging the test.
    for (int i = 0; i < 5 && receipts() < 2; ++i) close();
    EXPECT_EQ(receipts(), 2u);

    begin();
    sell();
    // The refusal is given once: 6B is 107. close() stops there without making a receipt, and the
    // next call, with 89 answered again, finishes the same one.
    device.answer("89", "89 6B", 1);
    EXPECT_THAT(close(), StartsWith("107: ")) << "whose receipt it is cannot be told yet";
    EXPECT_EQ(receipts(), 2u);
    EXPECT_EQ(close(), "");
    EXPECT_EQ(receipts(), 3u);
}

// Documents without goods get numbers from the driver's own count, which has to outlive the object
// and starts again at 1 after 9999.
TEST_F(Sales, CanBeText) {
    WriteCheckNumber("345678", 9998);
    // The connection is closed and opened again after the number was written, so that the driver
    // starts from 9998. The id "2" is free again by then.
    EXPECT_EQ(run("Отключить", {}), "");
    EXPECT_EQ(open(object), "2");
    const std::string title =
        "18 1E 00 00 00 CD E5 F4 E8 F1 EA E0 EB FC ED FB E9 20 E4 EE EA F3 EC E5 ED F2" + zeros(9);
    device.takeCommands();
    EXPECT_EQ(begin(false), "");
    // 0E 27 is 0x270E, or 9998, the number written above.
    EXPECT_THAT(device.takeCommands(), Contains(title + " 0E 27"));
    EXPECT_EQ(run("НапечататьНефискСтроку", {Variant(std::string(70, '-'))}), "");
    std::vector<std::string> lines;
    for (const std::string& command : device.takeCommands())
        if (command.starts_with("2F")) lines.push_back(command);
    // 70 dashes are split into lines of 32: two full ones and a rest of 6. The text field still
    // has its 40 bytes, so the last command ends in 34 zeros.
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_EQ(lines[2], "2F 1E 00 00 00 03 01 2D 2D 2D 2D 2D 2D" + zeros(34));
    EXPECT_EQ(close(0, 0), "");
    // A text document ends with 53 rather than with the 85 that closes a sale.
    EXPECT_THAT(device.takeCommands(), Contains("53 1E 00 00 00 00"));

    // A new object counts its ids from "2" again, though the first is still connected, but it goes
    // on with the stored number: 0F 27 is 9999, and the document after that is 01 00.
    Object1C restarted("Addin.VXTalvex1C");
    EXPECT_EQ(open(restarted), "2");
    device.takeCommands();
    const auto text = [&] {
        restarted.call("ОткрытьЧек", {Variant("2"), Variant(false), Variant(false), Variant(true),
                                      Variant(), Variant()});
        restarted.call("ЗакрытьЧек", {Variant("2"), Variant(0.0), Variant(0.0), Variant(0.0)});
        return device.takeCommands();
    };
    EXPECT_THAT(text(), Contains(title + " 0F 27"));
    EXPECT_THAT(text(), Contains(title + " 01 00"));
}

// A text line that starts with &discount; is not printed but carried out. 5.00 becomes F4 01, or
// 500, the 1 after it becomes the tax byte, and the last part becomes the text of the discount.
TEST_F(Sales, HaveDiscountsAmongTheirTexts) {
    begin();
    sell();
    device.takeCommands();
    EXPECT_EQ(run("НапечататьНефискСтроку", {Variant("&discount;5.00;1;0;0;0;Скидка")}), "");
    EXPECT_THAT(device.takeCommands(), Contains("86 1E 00 00 00 F4 01 00 00 00 01 00 00 00 "
                                                "D1 EA E8 E4 EA E0" +
                                                zeros(34)));
}

// 1000.00 goes in and 250.50 comes out, so 74950 hundredths must remain. DA 61 is 25050: a
// negative sum is sent as 51 without its sign. A repeat after the lost answer would leave 49900.
TEST_F(Sales, MoveCashOnce) {
    EXPECT_EQ(run("НапечататьЧекВнесенияВыемки", {Variant(1000.0)}), "");
    device.takeCommands();
    device.misbehave("51", emulator::Fault::Cut);
    EXPECT_EQ(run("НапечататьЧекВнесенияВыемки", {Variant(-250.5)}), "");
    EXPECT_THAT(device.takeCommands(), Contains("51 1E 00 00 00 DA 61 00 00 00"));
    EXPECT_EQ(till.money(241), 74950);
}

TEST_F(Sales, EndWithTheDaysReport) {
    till.runOutOfPaper();
    // Feeding paper after it has run out comes before the report, which must then fail with 107 at
    // once instead of waiting for a new roll.
    device.execute(emulator::fromHex("29 1E 00 00 00 02 01"));
    EXPECT_THAT(run("НапечататьОтчетСГашением", {}), StartsWith("107: ")) << "no customer waits";
    till.loadPaper();
    device.execute(emulator::fromHex("B0 1E 00 00 00"));
    // The report is made but its answer is lost. The driver must notice that the shift was closed
    // and report success.
    device.misbehave("41", emulator::Fault::Cut);
    EXPECT_EQ(run("НапечататьОтчетСГашением", {}), "");
    EXPECT_EQ(till.documents().back().form, emulator::Form::ShiftClosing);
    device.answer("40", "40 73");
    EXPECT_EQ(run("НапечататьОтчетБезГашения", {}),
              "115: 73h, Команда не поддерживается в данном режиме (Закрытая смена)");
    EXPECT_EQ(run("ОткрытьДенежныйЯщик", {Variant(LONG{1})}), "");
    EXPECT_THAT(device.takeCommands(), Contains("28 1E 00 00 00 01"));
    // The drawer call succeeded, yet the last error is still that of the refused report, so 1C can
    // read it after opening the drawer.
    EXPECT_THAT(object.lastError(), StartsWith("115: ")) << "the drawer leaves it alone";
}

// The seventh byte of the status answer is the submode. 01 and 02 mean that paper is missing; 03
// has the same code 107 but another text, since the last document is merely unfinished.
TEST_F(Sales, WaitForPaper) {
    const struct {
        const char *submode, *failure;
    } cases[] = {{"00", ""},
                 {"01", "107: 6Bh, Нет бумаги"},
                 {"02", "107: 6Bh, Нет бумаги"},
                 {"03", "107: 6Bh, Печать предыдущего документа не завершена"},
                 {"05", ""}};
    for (const auto& [submode, failure] : cases) {
        const std::string status = "10 00 1E C3 03 02 " + std::string(submode) + zeros(9);
        // Each scripted answer serves one request, so the status is set again before the second
        // call.
        device.answer("10", status, 1);
        EXPECT_EQ(run("ПроверитьСостояниеПечати", {}), failure) << submode;
        device.answer("10", status, 1);
        EXPECT_EQ(run("ПродолжитьПечать", {}), "");
    }
    // ПродолжитьПечать was called five times and reported success each time, but B0 went out for
    // just one of the submodes.
    EXPECT_EQ(device.executed("B0"), 1);
}

TEST_F(Sales, LeaveTheRegisterOpenToCommandsOf1C) {
    // The bytes may be grouped in any of these ways: the spaces in the text do not have to part
    // them one by one.
    EXPECT_EQ(run("УправлениеУстройствомHEX", {Variant("1B 1E000000 98"), Variant()}), "");
    EXPECT_THAT(object.out[0], StartsWith("1B 00 1E"));
}

TEST_F(Sales, BeginWithALogo) {
    // The picture is 16 dots wide and 24 high in a single colour. Its height comes back in out[0]
    // and is then given to the driver as element 15.
    const Path picture = folder.path() / "Логотип.xpm";
    std::string rows;
    for (int i = 0; i < 24; ++i) rows += ",\n\"################\"";
    replaceFile(picture, bytesOf("/* XPM */\nstatic char* logo[] = {\n\"16 24 1 1\",\n"
                                 "\"# c #000000\"" +
                                 rows + "};\n"));
    // This array is numbered differently from the one in Shop: the password is element 2 instead
    // of 3, and the port is 7 instead of 19.
    ValuesArray logo;
    logo.elements = {{0, Variant(LONG{1})},   {1, Variant(LONG{115200})},
                     {2, Variant("30")},      {3, Variant(LONG{2000})},
                     {4, Variant(LONG{6})},   {6, Variant("127.0.0.1")},
                     {7, Variant(LONG{port})}};
    const auto load = [&](const Path& file) {
        Variant settings;
        // The Variant merely points at logo, which therefore has to live as long as load() is
        // used.
        settings.vt = VT_DISPATCH, settings.pdispVal = &logo;
        return object.call("ЗагрузитьЛоготип",
                           {settings, Variant(file.string()), Variant(true), Variant(), Variant()});
    };
    EXPECT_EQ(load(picture), "True") << object.lastError();
    EXPECT_THAT(object.out, testing::ElementsAre("24", "Загрузка выполнена успешно"));
    EXPECT_EQ(load(folder.path() / "none.bmp"), "False");
    // The description in out[1] is also part of the last error, so 1C can show either.
    EXPECT_THAT(object.lastError(), HasSubstr(object.out[1]));

    array.elements[14] = Variant(true);
    array.elements[15] = Variant(LONG{24});
    // The first connection is still open, so this one gets the next id. Calls that are to use the
    // logo settings must pass "3", which is why run() cannot be used here.
    EXPECT_EQ(open(object), "3");
    device.takeCommands();
    object.call("ОткрытьЧек",
                {Variant("3"), Variant(true), Variant(false), Variant(true), Variant(), Variant()});
    EXPECT_THAT(device.takeCommands(), Contains("C3 1E 00 00 00 01 00 18 00"));
}

// One object holds two connections, each with its own port and password, and both documents are
// open at once. The calls alternate, so settings or state kept per object instead of per id would
// get mixed up.
TEST_F(Shop, PrintsOnTwoRegistersInTurns) {
    emulator::Register second;
    emulator::Till secondTill(second);
    // Gives the second register the password 31, which element 3 has to match before the second
    // open().
    secondTill.set(2, 30, 1, "31");
    Object1C object("Addin.VXTalvex1C");
    std::vector<std::string> ids = {open(object)};
    array.elements[3] = Variant("31");
    array.elements[19] = Variant(LONG{second.listen()});
    ids.push_back(open(object));
    for (const std::string& id : ids)
        EXPECT_EQ(object.call("ОткрытьЧек", {Variant(id.c_str()), Variant(false), Variant(false),
                                             Variant(true), Variant(), Variant()}),
                  "True");
    for (const std::string& id : ids)
        EXPECT_EQ(object.call("НапечататьНефискСтроку", {Variant(id.c_str()), Variant("Чай")}),
                  "True")
            << object.lastError();
}

// 1C sends back what the settings document says, with the address of its register.
TEST_F(Shop, SellsByStandard11ForDays) {
    Object1C object("Addin.VXTalvex1C11");
    const auto ask = [&](const char* name, std::vector<Variant> arguments) {
        EXPECT_EQ(object.call(name, arguments), "True") << name << " " << object.lastError();
        return object.out;
    };
    // The nodes in parameters point into settings, so the document must stay alive through all ten
    // days.
    const auto settings = ParseXml(ask("ПолучитьПараметры", {Variant()})[0]);
    EXPECT_EQ(settings.select_nodes("/Settings/Page").size(), 4u);
    const auto parameters = settings.select_nodes("/Settings/Page/Group/Parameter");
    EXPECT_EQ(parameters.size(), 22u);
    EXPECT_EQ(settings.select_nodes("//Parameter[@Name='Port']/ChoiceList/Item").size(), 256u);
    EXPECT_STREQ(settings.select_node("//Item[@Value='6']").node().child_value(), "TCP socket");

    for (int day = 0; day < 10; ++day) {
        // Defaults go first. In the other order they would overwrite the connection settings that
        // follow.
        for (const auto& parameter : parameters)
            ask("УстановитьПараметр",
                {Variant(parameter.node().attribute("Name").value()),
                 Variant(parameter.node().attribute("DefaultValue").value())});
        ask("УстановитьПараметр", {Variant("ConnectionType"), Variant("6")});
        ask("УстановитьПараметр", {Variant("IPAddress"), Variant("127.0.0.1")});
        ask("УстановитьПараметр", {Variant("TCPPort"), Variant(LONG{port})});
        const Variant id = Variant(ask("Подключить", {Variant()})[0]);
        // Getting "2" on each of ten days shows that Отключить gives the id back.
        EXPECT_EQ(id.utf8(), "2");
        ask("ОткрытьСмену", {id});
        ask("ОткрытьЧек", {id, Variant(true), Variant(false), Variant(true), Variant(), Variant()});
        ask("НапечататьФискСтроку2",
            {id, Variant("Чай"), Variant(1.0), Variant(10.0), Variant(10.0), Variant(LONG{1}),
             Variant(LONG{1}), Variant(LONG{0}), Variant(LONG{0}), Variant(LONG{0})});
        ask("НапечататьШтрихКод", {id, Variant("EAN13"), Variant("460123456789")});
        // The kind of barcode is matched with its case: "EAN13" is printed, while "ean13" leaves
        // an error text on the tape. The call succeeds both times, so the receipt goes on.
        ask("НапечататьШтрихКод", {id, Variant("ean13"), Variant("460123456789")});
        ask("ЗакрытьЧек", {id, Variant(0.0), Variant(0.0), Variant(0.0), Variant(10.0)});
        EXPECT_EQ(ask("ПолучитьШиринуСтроки", {id, Variant()})[0], "32");
        ask("НапечататьОтчетСГашением", {id});
        ask("Отключить", {id});
    }
    EXPECT_THAT(till.tape(), HasSubstr("EAN-13 460123456789"));
    EXPECT_THAT(till.tape(), HasSubstr("Ошибка печати штрихкода"));
}

TEST_F(Shop, IntroducesItselfByStandard11) {
    Object1C object("Addin.VXTalvex1C11");
    EXPECT_EQ(object.call("ПолучитьОписание", std::vector<Variant>(7)), "True");
    EXPECT_EQ(object.out[2], "ФискальныйРегистратор");
    EXPECT_EQ(object.out[3], "1005");
    EXPECT_EQ(object.call("ПолучитьДополнительныеДействия", {Variant()}), "True");
    EXPECT_THAT(object.out[0], HasSubstr("<Actions />"));
    // The list of actions is empty, yet an action asked for by name succeeds.
    EXPECT_EQ(object.call("ВыполнитьДополнительноеДействие", {Variant("TaxReport")}), "True");
    // A timeout must be a number, so this word is refused.
    EXPECT_EQ(object.call("УстановитьПараметр", {Variant("Timeout"), Variant("долго")}), "False");
    // No address of a register was given in this test, so the device check has to fail, and its
    // description must be found in the last error.
    EXPECT_EQ(object.call("ТестУстройства", {Variant(), Variant()}), "False");
    EXPECT_THAT(object.lastError(), HasSubstr(object.out[0]));
}

}  // namespace
