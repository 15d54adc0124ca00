// The list of registers, and what each of their interfaces speaks.

#include "dialogs/WindowHost.h"
#include "emulator/till/Till.h"

using namespace talvex;
using testing::Contains;
using testing::ElementsAre;

namespace {

class Devices : public WindowHost {};

TEST_F(Devices, AreAddedNamedAndDeleted) {
    open("Devices");
    const std::string list = "Список устройств:";
    person.sees("Логические устройства");
    const auto before = person.readsList(list);
    person.clicks("Добавить");
    ASSERT_EQ(person.readsList(list).size(), before.size() + 1);
    const int number = static_cast<int>(before.size()) + 1;
    EXPECT_EQ(person.reads("Название устройства:"), "Устройство №" + std::to_string(number));
    person.enters("Название устройства:", "Касса");
    EXPECT_EQ(person.readsList(list).back(), "№ " + std::to_string(number) + " Касса");
    EXPECT_EQ(property<std::string>("LDName"), "Касса");
    EXPECT_EQ(property<int>("LDBaudrate"), 1);
    person.clicks("Удалить");
    EXPECT_EQ(person.readsList(list), before);
    person.clicks("Закрыть");
    closed();
}

class Exchange : public WindowHost {
  protected:
    Exchange() {
        connectTo(device.listen());
        set("Password", 30);
        device.answer("14", "14 00");
    }
    void openWindow() {
        open("ExchangeParams");
        person.sees("Установка параметров обмена");
        person.chooses("Интерфейс:", "RS-232");
    }
    void sets(std::string_view speed) {
        person.chooses("Скорость:", speed);
        person.enters("Таймаут:", "1000");
        device.takeCommands();
        person.clicks("Установить параметры обмена");
    }

    emulator::Till till{device};
};

TEST_F(Exchange, ChangesTheRegister) {
    openWindow();
    sets("115200");
    EXPECT_THAT(device.takeCommands(), Contains("14 1E 00 00 00 00 06 9C"));
    EXPECT_EQ(person.reads("Результат"), "Результат: Успешно");
    EXPECT_EQ(property<int>("BaudRate"), 6);

    device.answer("14", "14 4F");
    sets("9600");
    EXPECT_THAT(person.reads("Результат"), testing::StartsWith("Результат: Ошибка (79, "));
    EXPECT_EQ(person.reads("Скорость:"), "115200");
    EXPECT_EQ(property<int>("BaudRate"), 6) << "the register still has it";

    device.answer("14", "14 00");
    device.misbehave("14", emulator::Fault::Cut);
    sets("57600");
    EXPECT_EQ(property<int>("BaudRate"), 5) << "taken, though the answer is lost";

    person.enters("Таймаут:", "999");
    person.clicks("Установить параметры обмена");
    EXPECT_EQ(person.readsMessage(), "Некорректное значение таймаута (<1000)");
    person.clicks("Закрыть");
    closed();
    EXPECT_EQ(call(&ITalvex::Beep), 0);
}

TEST_F(Exchange, ReadsWithoutTouchingTheConnection) {
    const int port = property<int>("TCPPort"), timeout = property<int>("Timeout");
    device.answer("15", "15 00 03 9C");
    device.answer("15 1E 00 00 00 80", "15 00 18 00");
    openWindow();
    person.clicks("Прочитать параметры обмена");
    EXPECT_EQ(person.reads("Скорость:"), "19200");
    EXPECT_EQ(person.reads("Таймаут:"), "1050");
    person.chooses("Интерфейс:", "TCP");
    EXPECT_FALSE(person.isOn("Скорость:"));
    person.clicks("Прочитать параметры обмена");
    EXPECT_EQ(person.reads("Порт TCP (код):"), "4152");
    person.enters("Порт TCP (код):", "5000");
    person.clicks("Установить параметры обмена");
    EXPECT_EQ(person.readsMessage(), "ККТ не может использовать этот порт TCP");
    person.clicks("Закрыть");
    closed();
    EXPECT_EQ(property<int>("TCPPort"), port);
    EXPECT_EQ(property<int>("Timeout"), timeout);
}

}  // namespace
