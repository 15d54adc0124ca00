// A shop's 1C of standard 3.x finds the driver, sets it up and connects its registers.

#include "emulator/till/Till.h"
#include "foundation/CodePage.h"
#include "foundation/Xml.h"
#include "onec/Host1C.h"
#include "onec/Xmllint.h"
#include "platform/Files.h"

using namespace talvex;
using testing::Each;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// Names just the cashier; the VATIN is left out.
const std::string input =
    "<InputParameters><Parameters CashierName=\"Иванова\"/></InputParameters>";

// One emulated register ready to be connected. The order of the members matters: till works on
// device, and port is known once device listens.
struct Till {
    emulator::Register device;
    emulator::Till till{device};
    const int port = device.listen();
};

// A shop with nothing connected. Tests call connect(), which fills in the driver's own form by
// filled(), and then use the returned id. connect() and status() give either the result or the
// error text in one string, so a failed call shows its reason in the comparison.
class Shop3 : public testing::Test {
  protected:
    Shop3() {
        // The library has to be registered before an object can be made by its name. The object is
        // optional so that it can wait for this.
        EXPECT_EQ(callLibrary("DllRegisterServer"), S_OK);
        object.emplace("Addin.VXTalvex1C30");
    }

    // The form that 1C shows, filled in and sent back.
    std::string filled(const Till& to, int password = 30) {
        EXPECT_EQ(object->call("ПараметрыОборудования", {Variant("ККТ"), Variant()}), "True");
        const pugi::xml_document form = ParseXml(object->out[0]);
        const std::map<std::string, std::string> changed = {
            {"ConnectionType", "6"},
            {"ProtocolType", "0"},
            {"IPAddress", "127.0.0.1"},
            {"TCPPort", std::to_string(to.port)},
            {"Timeout", "1000"},
            {"AdminPassword", std::to_string(password)},
            {"LogFileName", logFile.string()}};
        pugi::xml_document settings;
        pugi::xml_node root = settings.append_child("Parameters");
        for (const auto& found : form.select_nodes("//Parameter")) {
            const std::string name = found.node().attribute("Name").value();
            pugi::xml_node parameter = root.append_child("Parameter");
            parameter.append_attribute("Name") = name.c_str();
            // A parameter without DefaultValue gives an empty string, not a null pointer.
            parameter.append_attribute("Value") =
                changed.contains(name) ? changed.at(name).c_str()
                                       : found.node().attribute("DefaultValue").value();
        }
        return XmlText(settings);
    }

    // Returns the new device's id, or the error text when the call fails.
    std::string connect(const Till& to, int password = 30) {
        const std::string done = object->call(
            "ПодключитьОборудование", {Variant(), Variant("ККТ"), Variant(filled(to, password))});
        return done == "True" ? object->out[0] : object->lastError();
    }

    std::string status(const std::string& id) {
        const std::string done =
            object->call("ПолучитьТекущееСостояние", {Variant(id), Variant(input), Variant()});
        return done == "True" ? object->out[0] : object->lastError();
    }

    // The object is declared last and so destroyed first, while the folder with its log is still
    // there.
    TestFolder folder;
    const Path logFile = folder.path() / "till.log";
    std::optional<Object1C> object;
};

TEST_F(Shop3, SetsUpItsRegisterByTheDriversOwnForm) {
    Till shop;
    EXPECT_EQ(object->call("ПолучитьПараметры", {Variant()}), "True");
    expectXml(object->out[0], folder);
    const pugi::xml_document form = ParseXml(object->out[0]);
    // Exact sizes, so a setting lost from the form or added to it is noticed.
    EXPECT_EQ(form.select_nodes("/Settings/Page").size(), 3u);
    EXPECT_EQ(form.select_nodes("//Parameter").size(), 21u);
    EXPECT_EQ(form.select_nodes("//Item").size(), 289u);

    // Tests the settings without connecting for good: the reply names the register's serial
    // number, and connect() afterwards still gets the first id.
    EXPECT_EQ(object->call("EquipmentTest",
                           {Variant("ККТ"), Variant(filled(shop)), Variant(), Variant()}),
              "True");
    EXPECT_THAT(object->out[0], HasSubstr("№ 345678"));
    EXPECT_EQ(connect(shop), "1");
    EXPECT_EQ(object->call("ОтключитьОборудование", {Variant("1")}), "True");
}

TEST_F(Shop3, LearnsWhatIsWrong) {
    Till shop;
    // No such id was given out. Its code is -9, written also as an unsigned 32-bit number,
    // FFFFFFF7h.
    EXPECT_EQ(object->call("Отключить", {Variant("99")}), "False");
    const std::string unknown = "-9: FFFFFFF7h, Устройство с таким ИДУстройства не подключено";
    EXPECT_EQ(object->lastError(), unknown);
    // An unknown kind of equipment is answered with the same error as an unknown id.
    EXPECT_EQ(object->call("ПараметрыОборудования", {Variant("Весы"), Variant()}), "False");
    EXPECT_EQ(object->lastError(), unknown);
    // The XML breaks off in the middle of a tag and is refused as a bad parameter, -8, before any
    // connection.
    EXPECT_EQ(object->call("ПодключитьОборудование",
                           {Variant(), Variant("ККТ"), Variant("<Parameters><Parameter")}),
              "False");
    EXPECT_THAT(object->lastError(), StartsWith("-8: FFFFFFF8h, "));
    EXPECT_EQ(object->call("УстановитьИнформациюПриложения", {Variant("<Parameters/>")}), "True");
    EXPECT_EQ(object->call("АвтонастройкаОборудования",
                           {Variant(), Variant(""), Variant(), Variant(false), Variant(LONG{0})}),
              "False");
    EXPECT_EQ(object->call("УстановитьЛокализацию", {Variant("en"), Variant("")}), "False");
    EXPECT_EQ(object->lastError(), "-12: FFFFFFF4h, Не поддерживается в данной версии драйвера");
    // The register expects 30, so the connection fails on the password after the link is made.
    EXPECT_THAT(connect(shop, 31), HasSubstr("Неверный пароль администратора"));
    // The failed attempts used up no id.
    EXPECT_EQ(connect(shop), "1") << "nothing is left of the failed ones";
    EXPECT_EQ(object->call("ПолучитьШиринуСтроки", {Variant("1"), Variant()}), "True");
    // A call that succeeds clears the error left by those before it.
    EXPECT_EQ(object->lastError(), "0: 00h, Ошибок нет");
}

TEST_F(Shop3, IsToldWhatDriverItHas) {
    EXPECT_EQ(object->call("ПолучитьРевизиюИнтерфейса"), "3002");
    // The revision follows the format version set on the object, which moves it from 3002 to 4007.
    object->set("sm_FormatVersion", Variant(LONG{34}));
    EXPECT_EQ(object->call("ПолучитьРевизиюИнтерфейса"), "4007");
    EXPECT_EQ(object->call("ПолучитьОписание", {Variant()}), "True");
    expectXml(object->out[0], folder);
    EXPECT_THAT(object->out[0],
                testing::AllOf(HasSubstr("Name=\"Veltaria / Kelmor: Talvex с передачей данных в "
                                         "ОФД 4.7 (Win32)\""),
                               HasSubstr("MainDriverInstalled=\"true\"")));
}

TEST_F(Shop3, SellsMarkedGoods) {
    Till shop;
    EXPECT_EQ(connect(shop), "1");
    // Both are used in every call below; an empty Variant stands for each output.
    const Variant id("1"), none;
    EXPECT_EQ(object->call("ОткрытьСмену", {id, Variant(input), none}), "True");
    EXPECT_EQ(object->call("ОткрытьСессиюРегистрацииКМ", {id}), "True");
    // The code is sent in Base64. The GUID ties this request to its confirmation further down.
    EXPECT_EQ(object->call("ЗапросКМ", {id,
                                        Variant("<RequestKM GUID=\"g\" "
                                                "MarkingCode=\"MDEyMzQ1Njc4OQ==\" "
                                                "PlannedStatus=\"1\"/>"),
                                        none}),
              "True");
    EXPECT_EQ(object->call("ПолучитьРезультатыЗапросаКМ", {id, none, none}), "True");
    EXPECT_EQ(object->out[1], "0");
    EXPECT_EQ(object->call("ПодтвердитьКМ", {id, Variant("g"), Variant(LONG{0})}), "True");
    EXPECT_EQ(object->call("ЗакрытьСессиюРегистрацииКМ", {id}), "True");
    // The receipt repeats the same marking code, which is how the item is matched with the one
    // checked in the session.
    const std::string package =
        "<CheckPackage><Parameters OperationType=\"1\" TaxationSystem=\"0\"/><Positions>"
        "<FiscalString Name=\"Чай\" Quantity=\"1\" PriceWithDiscount=\"10\" "
        "AmountWithDiscount=\"10\" VATRate=\"none\" MarkingCode=\"MDEyMzQ1Njc4OQ==\"/></Positions>"
        "<Payments Cash=\"10\" ElectronicPayment=\"0\" PrePayment=\"0\" PostPayment=\"0\" "
        "Barter=\"0\"/></CheckPackage>";
    EXPECT_EQ(object->call("СформироватьЧек", {id, Variant(false), Variant(package), none}), "True")
        << object->lastError();
    // Document 1 was there from the start and the opening is 2.
    EXPECT_THAT(object->out[0], HasSubstr("CheckNumber=\"3\""));
    EXPECT_EQ(object->call("СформироватьЧекКоррекции",
                           {id, Variant(false), Variant("<CheckPackage/>"), none}),
              "False");
    // The number of the document must be written in digits.
    EXPECT_EQ(object->call("НапечататьКопиюЧека", {id, Variant("третий")}), "False");
    // The till stored the code decoded, with the result of its check under it.
    EXPECT_THAT(shop.till.ledger(), HasSubstr("2000 0123456789\n    2106 15\n"));
}

// Each command goes to its own register with its own password, also when the other one is off.
TEST_F(Shop3, UsesTwoRegistersInTurns) {
    Till first, second;
    second.till.set(2, 30, 1, "31");
    EXPECT_EQ(connect(first, 30), "1");
    EXPECT_EQ(connect(second, 31), "2");
    // Money is kept in hundredths: 10'000 is reported as 100 and 20'000 as 200, which tells the
    // two registers apart.
    first.till.setMoney(241, 10'000);
    second.till.setMoney(241, 20'000);
    first.device.takeCommands(), second.device.takeCommands();
    for (int turn = 0; turn < 3; ++turn) {
        EXPECT_THAT(status("1"), HasSubstr("CashBalance=\"100\""));
        if (turn == 1) {
            // Silence comes first and then the cut, so that the driver cannot simply connect
            // again. In the next turn it has to find the register by itself.
            second.device.fallSilent(true);
            second.device.disconnectAll();
        }
        EXPECT_THAT(status("2"),
                    turn == 1 ? HasSubstr("Нет связи") : HasSubstr("CashBalance=\"200\""));
        second.device.fallSilent(false);
    }
    // FC and F7 are let through because they carry no password.
    const auto with = [](const char* password) {
        return testing::AnyOf(StartsWith("FC"), StartsWith("F7"), HasSubstr(password));
    };
    // 30 is 1E and 31 is 1F. A single command with the other's password fails the check.
    EXPECT_THAT(first.device.takeCommands(), Each(with("1E 00 00 00")));
    EXPECT_THAT(second.device.takeCommands(), Each(with("1F 00 00 00")));
}

// It has the settings of the register that was connected before it, and may ask that one.
TEST_F(Shop3, ConfusesNoRegistersOverADeviceInTheWeb) {
    Till first, second;
    // Mind the ids: the second register is "1" and the first is "2".
    EXPECT_EQ(connect(second), "1");
    EXPECT_EQ(connect(first), "2");
    second.till.setMoney(241, 20'000);
    for (const bool isUsed : {false, true}) {
        // Makes a different register the last one used in each round, as that is what a new device
        // might take over.
        EXPECT_THAT(status(isUsed ? "1" : "2"), HasSubstr("CashBalance"));
        second.device.takeCommands();
        object->call("УстановитьПараметр", {Variant("KgKKTEnabled"), Variant(true)});
        // Asserted, because the id is read from the outputs on the next line.
        ASSERT_EQ(object->call("Подключить", {Variant()}), "True");
        const Variant id(object->out[0]);
        if (isUsed) object->call("НапечататьКопиюЧека", {id, Variant("1")});
        // Neither connecting the web device nor printing through it sent anything to the second
        // register.
        EXPECT_THAT(second.device.takeCommands(), testing::IsEmpty());
        // Id "1" still leads to the register with 200 in cash.
        EXPECT_THAT(status("1"), HasSubstr("CashBalance=\"200\"")) << isUsed;
    }
}

TEST_F(Shop3, KeepsPasswordsOutOfTheLog) {
    Till shop;
    // Long enough not to turn up in the log by chance.
    shop.till.set(2, 30, 1, "87654321");
    EXPECT_EQ(connect(shop, 87654321), "1");
    // The password is also given a second way, as a single parameter.
    object->call("УстановитьПараметр", {Variant("AdminPassword"), Variant("87654321")});
    // Ends the object before its log is read.
    object.reset();
    const std::string log = decode(readFile(logFile), AnsiPage);
    // Proves that the connection was logged, without which the next check would mean nothing.
    EXPECT_THAT(log, HasSubstr("ConnectEquipment"));
    EXPECT_THAT(log, Not(HasSubstr("87654321")));
}

}  // namespace
