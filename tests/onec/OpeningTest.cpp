// A shop's 1C connects its register, tests it, and clears what was left open.

#include <talvex/talvex1c.h>

#include "foundation/CodePage.h"
#include "foundation/DriverError.h"
#include "onec/Shop.h"
#include "onec/device/ValuesArray.h"
#include "platform/Files.h"
#include "platform/SettingsStore.h"

using namespace talvex;
using testing::Contains;
using testing::Each;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace {

// The numbers of devices begin at 2. While the first is connected a second opening gets 3, and a
// number that was given back is handed out again.
TEST_F(Shop, ConnectsItsRegister) {
    Object1C object("Addin.VXTalvex1C");
    EXPECT_EQ(object.lastError(), "0: 00h, Ошибок нет");
    EXPECT_EQ(open(object), "2");
    EXPECT_GT(connections(), 0);
    EXPECT_EQ(array.text(5), "345678");
    // Commands FC and F7 carry no password. Any other must have 30 right after its code, as 1E 00
    // 00 00 with the low byte first; the optional FF in the pattern allows for codes of two bytes.
    const auto hasNoPassword = testing::AnyOf(StartsWith("FC"), StartsWith("F7"));
    const auto isAdministrators = testing::ContainsRegex("^(FF )?.. 1E 00 00 00");
    EXPECT_THAT(device.takeCommands(), Each(testing::AnyOf(hasNoPassword, isAdministrators)));
    EXPECT_EQ(open(object), "3") << "beside the first";
    EXPECT_EQ(object.call("Отключить", {Variant("2")}), "True");
    EXPECT_EQ(open(object), "2");
}

// Names are compared with what the register holds and written only where they differ, so
// connecting again does not rewrite the table.
TEST_F(Shop, WritesTheNamesOfItsPayTypesOnce) {
    Object1C object("Addin.VXTalvex1C");
    // The field has 24 bytes: the five letters of each name below are filled up with 19 zeros.
    const std::string zeros = [] {
        std::string text;
        for (int i = 0; i < 19; ++i) text += " 00";
        return text;
    }();
    EXPECT_EQ(open(object), "2");
    const auto commands = device.takeCommands();
    EXPECT_THAT(commands, Contains("1E 1E 00 00 00 05 02 00 01 CA C0 D0 D2 C0" + zeros));
    EXPECT_THAT(commands, Contains("1E 1E 00 00 00 05 03 00 01 C1 CE CD D3 D1" + zeros));
    EXPECT_THAT(commands, Each(Not(HasSubstr(" 00 05 04 00 01"))));

    // The register already has this name from the first opening, so no write may follow.
    array.elements[12] = Variant("КАРТА");
    EXPECT_EQ(open(object), "3");
    EXPECT_THAT(device.takeCommands(), Each(Not(StartsWith("1E "))));

    // As much of it as the register can hold.
    array.elements[12] = Variant("ПОДАРОЧНОЙ КАРТОЙ МАГАЗИНА");
    EXPECT_EQ(open(object), "4");
    // The first 24 characters of 26.
    EXPECT_EQ(till.setting(5, 2, 1), "ПОДАРОЧНОЙ КАРТОЙ МАГАЗИ");
    device.takeCommands();
    // The comparison has to use the shortened name. With the full one, every opening would find a
    // difference and write again.
    EXPECT_EQ(open(object), "5");
    EXPECT_THAT(device.takeCommands(), Each(Not(StartsWith("1E "))));
}

// Each case spoils one element of a good array and expects the message that names it. The checks
// come before any talk with the register, as the empty list of commands shows at the end.
TEST_F(Shop, LearnsWhatIsWrongWithItsSettings) {
    const struct {
        int element;
        Variant value;  // empty: the element is missing
        const char* error;
    } cases[] = {
        {0, {}, "Не удается прочитать параметр из массива значений, \"Port\""},
        {3, {}, "Не удается прочитать параметр из массива значений, \"AdminPassword)\""},
        {1, Variant(LONG{14400}), "Некорректное значение параметра \"Speed\" = 14400"},
        {3, Variant("3O"), "Некорректное значение в свойстве \"AdminPassword\""},
        {16, Variant(LONG{8}), "Некорректное значение параметра \"ConnectionType\""},
        {19, Variant(LONG{-1}), "Некорректное значение параметра \"TCPPort\""},
        {14, Variant(true), "Недопустимое значение размера логотипа"},
    };
    Object1C object("Addin.VXTalvex1C");
    const auto good = array.elements;
    for (const auto& wrong : cases) {
        // Starts from the good array again, so that an error can't come from the case before.
        array.elements = good;
        array.elements[wrong.element] = wrong.value;
        // An empty value in the table stands for an element that isn't there, so the one just
        // stored is removed.
        if (wrong.value.vt == VT_EMPTY) array.elements.erase(wrong.element);
        // The code -9 is also shown as 32 bits in hexadecimal, FFFFFFF7h.
        EXPECT_EQ(open(object), std::string("-9: FFFFFFF7h, ") + wrong.error);
    }
    const auto other = createDriver();  // has no Get
    Variant null, wrongObject;
    null.vt = VT_NULL;
    wrongObject.vt = VT_DISPATCH, wrongObject.pdispVal = Ptr<ITalvex49>(other).release();
    const std::string missing =
        "-9: FFFFFFF7h, Не удается прочитать параметр из массива значений, \"Port\"";
    // Nothing at all, a null and an object of the wrong kind are reported like an array without
    // its first element.
    for (const Variant& noArray : {Variant(), null, wrongObject}) {
        EXPECT_EQ(object.call("Подключить", {noArray, Variant()}), "False");
        EXPECT_EQ(object.lastError(), missing);
    }
    EXPECT_THAT(device.takeCommands(), IsEmpty());

    // A text that is no number and a number that belongs to no device get different messages.
    EXPECT_EQ(object.call("Отключить", {Variant("abc")}), "False");
    EXPECT_EQ(object.lastError(), "-9: FFFFFFF7h, Некорректное значение параметра \"DeviceID\"");
    EXPECT_EQ(object.call("Отключить", {Variant("99")}), "False");
    EXPECT_EQ(object.lastError(), "-9: FFFFFFF7h, Устройство с таким ИДУстройства не подключено");

    array.elements = good;
    // Storing the serial number fails here, and the opening as a whole fails with it. The device
    // must not stay behind, or the next opening would get 3 instead of 2.
    array.refusesToStore = true;
    EXPECT_EQ(open(object),
              "-8: FFFFFFF8h, Не удалось записать в \"МассивЗначений\" значение \"SerialNumber\"");
    array.refusesToStore = false;
    EXPECT_EQ(open(object), "2") << "no device is left of those that failed";
}

// The layout decides which elements are read. A missing time-out is an error, text is accepted for
// a number such as the speed, and the TCP port, which the array lacks, keeps its default of 211.
TEST_F(Shop, ReadsTheSettingsOfALogo) {
    const TValuesArray settings(&array);
    array.elements = {{0, Variant(LONG{3})}, {1, Variant("9600")}, {2, Variant("1234567")}};
    EXPECT_THROW(settings.Read(ArrayLayout::Logo), EDriverError) << "no time-out";
    array.elements[3] = Variant(LONG{500});
    const T1CDriverParams params = settings.Read(ArrayLayout::Logo);
    EXPECT_EQ(params.Speed, 9600);
    EXPECT_EQ(params.Timeout, 500);
    EXPECT_EQ(params.TCPPort, 211);
    // Elements without a value are shown as question marks and the password as asterisks. The
    // backslash between the question marks keeps them from forming a trigraph with the bracket.
    EXPECT_EQ(settings.ToStr(false, ArrayLayout::Logo),
              "Port: 3; Speed: 9600; Userpassword: ***; Timeout: 500; ConnectionType: <?\?>; "
              "ComputerName: <?\?>; IPAddress: <?\?>; TCPPort: <?\?>");
}

// The register has one error, 79, for both passwords. The text depends on the call: opening blames
// the user's password, cancelling the administrator's.
TEST_F(Shop, TellsTheCashierWhichPasswordIsWrong) {
    Object1C object("Addin.VXTalvex1C");
    till.set(2, 30, 1, "31");
    EXPECT_EQ(open(object), "79: 4Fh, Неверный пароль пользователя");
    till.set(2, 30, 1, "30");
    EXPECT_EQ(open(object), "2");
    // Changed only after the opening succeeded, so that the refusal falls on the cancelling.
    till.set(2, 30, 1, "31");
    EXPECT_EQ(object.call("ОтменитьЧек", {Variant("2")}), "False");
    EXPECT_EQ(object.lastError(), "79: 4Fh, Неверный пароль администратора");
}

// Another program starts a sale and disconnects without closing it. The object then has to find
// that receipt in the register, since it knows nothing of it from its own calls.
TEST_F(Shop, ClearsAReceiptThatWasLeftOpen) {
    const auto other = createDriver();
    other->Set_ConnectionType(6);
    other->Set_IPAddress(String("127.0.0.1").get());
    other->Set_TCPPort(port);
    other->Set_Password(30);
    other->Set_Price({1'000'000});
    other->Set_Quantity(1);
    // Starts at -1, so that the 0 below must have come from the call.
    LONG code = -1;
    other->Sale(&code);
    EXPECT_EQ(code, 0);
    other->Disconnect(&code);

    Object1C object("Addin.VXTalvex1C");
    EXPECT_EQ(open(object), "2");
    device.takeCommands();
    EXPECT_EQ(object.call("ОтменитьЧек", {Variant("2")}), "True");
    const auto commands = device.takeCommands();
    EXPECT_THAT(commands, Contains("88 1E 00 00 00"));
    EXPECT_THAT(commands, Each(Not("FC"))) << "the connection of the opening serves";
    // Succeeds without sending 88, so the state of the register decides whether there is something
    // to cancel.
    EXPECT_EQ(object.call("ОтменитьЧек", {Variant("2")}), "True") << "nothing is open now";
    EXPECT_THAT(device.takeCommands(), Each(Not(StartsWith("88"))));
}

// A test connects, describes the register, stores its serial number in the array and disconnects
// again, so no connection may remain.
TEST_F(Shop, TestsARegisterAndLetsItGo) {
    // The name arrives with spaces around it; the description below shows them trimmed.
    device.answer("FC", "FC 00 00 00 01 0E FA 00 20 20 CA E0 F1 F1 E0 20");
    Object1C object("Addin.VXTalvex1C");
    EXPECT_EQ(object.call("ТестУстройства", {settings(), Variant()}), "True");
    EXPECT_EQ(object.out[0], "Касса № 345678");
    EXPECT_EQ(array.text(5), "345678");
    EXPECT_EQ(connections(), 0);

    // Another port makes the connection fail. The description then holds the code of the error, a
    // small negative number in hexadecimal, and the same code stands in the last error.
    array.elements[19] = Variant(LONG{1});
    EXPECT_EQ(object.call("ТестУстройства", {settings(), Variant()}), "False");
    EXPECT_THAT(object.out[0], StartsWith("FFFFFFF"));
    EXPECT_THAT(object.lastError(), HasSubstr(object.out[0]));
}

// Settings are shared with other programs. The object may not write back old values from its
// memory, neither over a name of others nor over its own time-out while it has nothing to store.
TEST_F(Shop, KeepsWhatOthersStore) {
    constexpr std::string_view key = "SOFTWARE\\Veltaria\\Talvex\\Param";
    // Reads the store afresh at each call and gives an empty text when the key or the value is
    // missing.
    const auto storedServer = [&] {
        const SettingsKey store = readSettings(SettingsRoot::User);
        const SettingsKey* values = store.find(key);
        return values ? values->get<std::string>("OFDServer").value_or("") : "";
    };
    Object1C object("Addin.VXTalvex1C");
    EXPECT_EQ(open(object), "2");
    changeSettings(SettingsRoot::User, [&](SettingsKey& store) {
        store.make(key).values["OFDServer"] = std::string("ofd.example");
        store.make(key).values["Timeout"] = 1234;
    });
    EXPECT_EQ(object.call("ОтменитьЧек", {Variant("2")}), "True");
    EXPECT_EQ(storedServer(), "ofd.example");
    EXPECT_EQ(readSettings(SettingsRoot::User).find(key)->get<std::int32_t>("Timeout"), 1234)
        << "nothing was stored";
    array.elements[4] = Variant(LONG{3000});  // this has to be stored
    // The new time-out forces a write, which must leave the server stored by the other program in
    // place.
    EXPECT_EQ(open(object), "3");
    EXPECT_EQ(storedServer(), "ofd.example");
}

// Passwords may reach the log as settings, as parameters of a call or inside raw commands. Calls
// of every kind are made here, and the log is then searched for the passwords in all the forms
// they take on the way.
TEST_F(Shop, LogsItsCallsWithoutPasswords) {
    till.set(2, 30, 1, "29876543");
    array.elements[2] = Variant("7654321");
    array.elements[3] = Variant("29876543");
    const Path file = folder.path() / "1c.log";
    const auto other = createDriver();
    other->Set_ComLogFile(String(file.string()).get());
    LONG code = 0;
    // The path goes into the stored settings, from which the objects created below learn where to
    // log.
    other->SaveParams(&code);

    Object1C object("Addin.VXTalvex1C");
    EXPECT_EQ(open(object), "2");
    object.call("ОтменитьЧек", {Variant("2")});
    // The four bytes after 1B are the administrator's password: 29876543 is 01C7E13Fh, sent low
    // byte first as 3F E1 C7 01. The next call sends the same bytes as characters.
    object.call("УправлениеУстройствомHEX", {Variant("2"), Variant("1B 3FE1C701 98"), Variant()});
    object.call("УправлениеУстройством", {Variant("2"), Variant("\u001B?бЗ\u0001"), Variant()});
    object.call("Отключить", {Variant("2")});
    // Name and value come as separate arguments here, so the value can be recognised as secret
    // only by the name before it.
    Object1C("Addin.VXTalvex1C11")
        .call("УстановитьПараметр", {Variant("AdminPassword"), Variant("29876543")});
    other->Set_LogOn(VARIANT_FALSE);
    // The log is written in the ANSI code page. Without decoding, the Cyrillic form of the
    // password could never match, and its check would pass for nothing.
    const std::string log = decode(readFile(file), AnsiPage);
    EXPECT_THAT(log, HasSubstr("TVXTalvex1C Open(ValuesArray: (Port: 1; Speed: 115200; "
                               "Userpassword: ***; AdminPassword: ***; Timeout: 2000; Tax1: 1.00"));
    EXPECT_THAT(log, HasSubstr("SerialNumber: 345678); DeviceID: 2): True"));
    EXPECT_THAT(log, HasSubstr("TVXTalvex1C CancelCheck(DeviceID: 2)"));
    EXPECT_THAT(log, HasSubstr("TVXTalvex1C CancelCheck: True"));
    // Both passwords as digits and as bytes in the order they are sent, and the administrator's
    // also without spaces and as characters.
    for (const char* secret :
         {"7654321", "29876543", "B1 CB 74 00", "3F E1 C7 01", "3FE1C701", "?бЗ"})
        EXPECT_THAT(log, Not(HasSubstr(secret)));
}

// Discount and payment belong to one object: the second one still has 0 after the first was
// changed.
TEST_F(Shop, SetsWhatReceiptsUse) {
    Ptr<ITalvex1C> object = create<ITalvex1C>("Addin.VXTalvex1C", IID_ITalvex1C);
    const Ptr<ITalvex1C> second = create<ITalvex1C>("Addin.VXTalvex1C", IID_ITalvex1C);
    EXPECT_EQ(object->Set_DiscountOnCheck(7.5), S_OK);
    EXPECT_EQ(object->Set_PayType4(100), S_OK);
    // Starts at -1, so that the 0 expected below has to be written by the getter.
    double discount = 0, payment = 0, others = -1;
    object->Get_DiscountOnCheck(&discount);
    object->Get_PayType4(&payment);
    second->Get_DiscountOnCheck(&others);
    EXPECT_EQ(discount, 7.5);
    EXPECT_EQ(payment, 100);
    EXPECT_EQ(others, 0);

    String version;
    EXPECT_EQ(object->GetVersion(version.receive()), S_OK);
    EXPECT_EQ(version.utf8(), "5.26.1.23");
    EXPECT_EQ(object->GetVersion(nullptr), E_POINTER);
}

// Each standard has an object, and every member of it a place in the add-in protocol.
TEST_F(Shop, FindsAnObjectForEachStandard) {
    // The numbers are those of the add-in protocol, so a member added to one of the objects has to
    // be counted here too. The name serves twice: behind "Addin." to create the object, and as the
    // name under which it registers itself.
    const struct {
        const char* name;
        int methods, properties;
    } objects[] = {{"VXTalvex1C", 20, 2},
                   {"VXTalvex1C11", 27, 0},
                   {"VXTalvex1C17", 24, 0},
                   {"VXTalvex1C22", 24, 0},
                   {"VXTalvex1C30", 38, 1}};
    for (const auto& expected : objects) {
        const auto object =
            create<ILanguageExtender>(std::string("Addin.") + expected.name, IID_ILanguageExtender);
        String name;
        LONG methods = 0, properties = 0;
        object->RegisterExtensionAs(name.receive());
        object->GetNMethods(&methods);
        object->GetNProps(&properties);
        EXPECT_EQ(name.utf8(), expected.name);
        EXPECT_EQ(methods, expected.methods) << expected.name;
        EXPECT_EQ(properties, expected.properties) << expected.name;
    }
}

}  // namespace
