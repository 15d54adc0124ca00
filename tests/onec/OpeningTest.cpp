// A shop's 1C connects its register, tests it, and clears what was left open.

#include "emulator/till/Till.h"
#include "foundation/CodePage.h"
#include "onec/Host1C.h"
#include "platform/Files.h"
#include "platform/SettingsStore.h"

using namespace talvex;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace {

class Shop : public testing::Test {
  protected:
    Shop() {
        EXPECT_EQ(callLibrary("DllRegisterServer"), S_OK);
        for (const int index : {0, 6, 7, 8, 9}) array.elements[index] = Variant(LONG{1});
        array.elements[1] = Variant(LONG{115200});
        array.elements[2] = Variant("1");
        array.elements[3] = Variant("30");
        array.elements[4] = Variant(LONG{2000});
        array.elements[10] = array.elements[11] = Variant(false);
        array.elements[12] = Variant("КАРТА");
        array.elements[13] = Variant("БОНУС");
        array.elements[16] = Variant(LONG{6});
        array.elements[18] = Variant("127.0.0.1");
        array.elements[19] = Variant(LONG{port});
    }

    Variant settings() {
        Variant value;
        value.vt = VT_DISPATCH, value.pdispVal = &array;
        return value;
    }
    std::string open(Object1C& object) {
        const std::string done = object.call("Подключить", {settings(), Variant()});
        return done == "True" ? object.out[0] : object.lastError();
    }

    TestFolder folder;
    emulator::Register device;
    emulator::Till till{device};
    const int port = device.listen();
    ValuesArray array;
};

TEST_F(Shop, ConnectsItsRegister) {
    Object1C object("Addin.VXTalvex1C");
    EXPECT_EQ(object.lastError(), "0: 00h, Ошибок нет");
    EXPECT_EQ(open(object), "2");
    EXPECT_EQ(array.text(5), "345678");
    const auto commands = device.takeCommands();
    for (const std::string& command : commands)
        if (!command.starts_with("FC") && !command.starts_with("F7") && !command.starts_with("6B"))
            EXPECT_THAT(command.substr(command.starts_with("FF") ? 6 : 3),
                        StartsWith("1E 00 00 00"))
                << command;
    EXPECT_EQ(open(object), "3") << "beside the first";
    EXPECT_EQ(object.call("Отключить", {Variant("2")}), "True");
    EXPECT_EQ(open(object), "2");
}

TEST_F(Shop, WritesTheNamesOfItsPayTypesOnce) {
    Object1C object("Addin.VXTalvex1C");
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

    array.elements[12] = Variant("КАРТА");
    EXPECT_EQ(open(object), "3");
    EXPECT_THAT(device.takeCommands(), Each(Not(StartsWith("1E "))));

    // As much of it as the register can hold.
    array.elements[12] = Variant("ПОДАРОЧНОЙ КАРТОЙ МАГАЗИНА");
    EXPECT_EQ(open(object), "4");
    EXPECT_EQ(till.setting(5, 2, 1), "ПОДАРОЧНОЙ КАРТОЙ МАГАЗИ");
    device.takeCommands();
    EXPECT_EQ(open(object), "5");
    EXPECT_THAT(device.takeCommands(), Each(Not(StartsWith("1E "))));
}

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
        array.elements = good;
        array.elements[wrong.element] = wrong.value;
        if (wrong.value.vt == VT_EMPTY) array.elements.erase(wrong.element);
        EXPECT_EQ(open(object), std::string("-9: FFFFFFF7h, ") + wrong.error);
    }
    const auto other = createDriver();  // has no Get
    Variant null, wrongObject;
    null.vt = VT_NULL;
    wrongObject.vt = VT_DISPATCH, wrongObject.pdispVal = Ptr<ITalvex49>(other).release();
    const std::string missing =
        "-9: FFFFFFF7h, Не удается прочитать параметр из массива значений, \"Port\"";
    for (const Variant& noArray : {Variant(), null, wrongObject}) {
        EXPECT_EQ(object.call("Подключить", {noArray, Variant()}), "False");
        EXPECT_EQ(object.lastError(), missing);
    }
    EXPECT_THAT(device.takeCommands(), IsEmpty());

    EXPECT_EQ(object.call("Отключить", {Variant("abc")}), "False");
    EXPECT_EQ(object.lastError(), "-9: FFFFFFF7h, Некорректное значение параметра \"DeviceID\"");
    EXPECT_EQ(object.call("Отключить", {Variant("99")}), "False");
    EXPECT_EQ(object.lastError(),
              "-9: FFFFFFF7h, Устройство с таким ИДУстройства не подключено");

    array.elements = good;
    array.refusesToStore = true;
    EXPECT_EQ(open(object),
              "-8: FFFFFFF8h, Не удалось записать в \"МассивЗначений\" значение \"SerialNumber\"");
    array.refusesToStore = false;
    EXPECT_EQ(open(object), "2") << "no device is left of those that failed";
}

}  // namespace
