// The window in which a person sets up a register.

#include <fstream>

#include "dialogs/WindowHost.h"
#include "emulator/till/Till.h"
#include "foundation/Version.h"
#include "platform/Machine.h"

using namespace talvex;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class PropertyPage : public WindowHost {
  protected:
    // Hides the open() of the base, and returns once the window with the expected title is seen,
    // so that a test can use its fields at once.
    void open() {
        WindowHost::open(&ITalvex::ShowProperties);
        person.sees(title);
    }
    // Fills in the fields but saves nothing; the test still has to choose between "ОК" and
    // "Отмена".
    void enterSocket(int port) {
        person.chooses("Подключение:", "TCP сокет");
        person.enters("Адрес:", "127.0.0.1");
        person.enters("Порт TCP:", std::to_string(port));
    }
    // Type, COM port and TCP port of a logical device as a new process finds them.
    std::vector<int> storedDevice(int index) {
        // A driver made afresh knows only what has been stored, not what the driver of the test
        // holds in memory. Answers are counted by Get alone: number 0 is LDConnectionType,
        // although a Set and a Call come before it.
        const auto answer = perform({Set("LDIndex", index), Call("EnumLD"), Get("LDConnectionType"),
                                     Get("LDComNumber"), Get("LDTCPPort")},
                                    *createDriver().get());
        return {answer.value<int>(0), answer.value<int>(1), answer.value<int>(2)};
    }
    // Device 1 on COM 1 is active; device 2 is a socket, and the host has looked at it last.
    void keepTwoDevices() {
        // The order matters. The active device is loaded, changed to type 0 on COM 1 and made
        // active again before the type and port of the second one are set and added. The last
        // EnumLD comes after SaveParams and loads device 2, so the LD properties say 6 while
        // device 1 is still the active one.
        run({Call("GetActiveLD"), Call("GetParamLD"), Set("LDConnectionType", 0),
             Set("LDComNumber", 1), Call("SetParamLD"), Call("SetActiveLD"),
             Set("LDConnectionType", 6), Set("LDTCPPort", 7000), Call("AddLD"), Set("LDIndex", 0),
             Call("EnumLD"), Call("SaveParams"), Set("LDIndex", 1), Call("EnumLD")});
    }

    // Built from the running version, so that a new release does not break the tests that wait for
    // this window.
    const std::string title = "Talvex v" + GetFileVersionInfoStr() + " (64-bit)";
};

TEST_F(PropertyPage, ConnectsARegister) {
    emulator::Till till(device);
    // Row 1, field 1 of table 18 holds the serial number that the connection test shows below.
    till.set(18, 1, 1, "0000000000001234");
    open();
    enterSocket(device.listen());
    // An address is often copied with spaces around it; the connection test must succeed all the
    // same.
    person.pastes("Адрес:", " 127.0.0.1 ");
    person.clicks("Проверка связи");
    EXPECT_THAT(person.reads("Код ошибки:"), testing::EndsWith(" № 0000000000001234"));
    person.clicks("ОК");
    EXPECT_EQ(closed(), 0);

    driver = createDriver();  // as a new process would
    EXPECT_EQ(call(&ITalvex::Beep), 0);
}

TEST_F(PropertyPage, LeadsToTheRegisterThatTheProgramHasChosen) {
    emulator::Till till(device);
    connectTo(device.listen());
    const std::string nowhere = "192.0.2.1", here = "127.0.0.1";
    const std::pair<std::string, std::string> cases[] = {
        {here, nowhere}, {"", here}, {GetCompName(), here},  // as every new device has it
    };
    for (const auto& [name, address] : cases) {
        SCOPED_TRACE(name);
        run({Set("ComputerName", name), Set("IPAddress", address), Set("UseIPAddress", false)});
        open();
        EXPECT_EQ(person.reads("Адрес:"), here);
        person.clicks("Отмена");
        EXPECT_EQ(closed(), 0);
        // Opening and cancelling must leave the driver with a connection that works.
        EXPECT_EQ(call(&ITalvex::Beep), 0);
    }
}

// As a cashier uses the machine's settings.
TEST_F(PropertyPage, TestsTheConnectionOfWhoMaySaveNothing) {
    emulator::Till till(device);
    connectTo(device.listen());
    // A plain file in place of the folder keeps anything from being created below it. This stops
    // root too, whom permissions would not.
    std::filesystem::remove_all(folder.path() / "user");
    std::ofstream(folder.path() / "user") << "no folder";
    open();
    person.clicks("Проверка связи");
    EXPECT_THAT(person.reads("Код ошибки:"), HasSubstr(" № "));
    // With no field changed, "ОК" closes with 0. After changes the same obstacle brings a message,
    // as TakesBackWhatCouldNotBeStored shows.
    person.clicks("ОК");
    EXPECT_EQ(closed(), 0);
}

TEST_F(PropertyPage, SavesWhatTheProgramHasSet) {
    emulator::Till till(device);
    connectTo(device.listen());
    open();
    person.clicks("Проверка связи");
    person.clicks("ОК");
    EXPECT_EQ(closed(), 0);
    // The person has typed nothing; the new driver can reach the register only if "ОК" has stored
    // what the program had set by properties.
    driver = createDriver();
    EXPECT_EQ(call(&ITalvex::Beep), 0);
}

TEST_F(PropertyPage, SaysWhatIsWrongWithTheConnection) {
    open();
    enterSocket(1);  // nobody listens there
    person.clicks("Проверка связи");
    // A failure shows its negative code here, where a success shows the model and the number after
    // "№".
    EXPECT_THAT(person.reads("Код ошибки:"), testing::StartsWith("-"));
    EXPECT_TRUE(person.isOn("Проверка связи"));
    // 65536 is one more than the highest port, so the last digit is refused as it is typed and
    // 6553 remains.
    person.enters("Порт TCP:", "65536");
    EXPECT_EQ(person.reads("Порт TCP:"), "6553") << "there is no such port";
}

TEST_F(PropertyPage, RefusesAPasswordThatIsNone) {
    set("Password", 30);
    open();
    person.pastes("Пароль:", "3a");
    person.clicks("Применить");
    // The message quotes the text as it was entered, and the window stays open with the focus in
    // the wrong field, ready for a correction.
    EXPECT_EQ(person.readsMessage(),
              "Неверное значение поля 'Пароль'.\r\n\"3a\" не является целым числом.");
    EXPECT_EQ(person.hasFocus(), "Пароль:");
    person.clicks("Отмена");
    EXPECT_EQ(closed(), 0);
    EXPECT_EQ(property<int>("Password"), 30);
}

TEST_F(PropertyPage, OpensWithTheActiveDeviceAndLeavesTheOthersAlone) {
    keepTwoDevices();
    open();
    // "Локально" is type 0 of device 1. Type 6 here would mean that the window had followed the
    // host's last look at device 2.
    EXPECT_EQ(person.reads("Подключение:"), "Локально");
    person.clicks("Отмена");
    EXPECT_EQ(closed(), 0);
    // The placeholders stand for values that keepTwoDevices does not set: the TCP port of device 1
    // and the COM port of device 2.
    EXPECT_THAT(storedDevice(0), ElementsAre(0, 1, testing::_));
    EXPECT_THAT(storedDevice(1), ElementsAre(6, testing::_, 7000));
}

TEST_F(PropertyPage, ChangesBetweenDevices) {
    keepTwoDevices();
    open();
    const auto devices = person.readsList("Логические устройства");
    // Has to stop the test on failure, since devices[1] is read below.
    ASSERT_EQ(devices.size(), 2);
    const std::string password = "Пароль сист. администратора:";
    // An empty password is no number. The fields of a device are checked before another one is
    // shown, so the change fails and the list goes back to the first device.
    person.enters(password, "");
    person.chooses("Логические устройства", devices[1]);
    EXPECT_EQ(person.readsMessage(), "'' is not a valid integer value");
    EXPECT_EQ(person.reads("Логические устройства"), devices[0]);

    person.enters(password, "30");
    person.chooses("Логические устройства", devices[1]);
    EXPECT_EQ(person.reads("Порт TCP:"), "7000");
    person.clicks("Отмена");
    EXPECT_EQ(closed(), 0);
    // Cancelling does not undo the choice of the device: the driver now holds type 6 of device 2,
    // while the stored device 1 keeps its type and port.
    EXPECT_EQ(property<int>("ConnectionType"), 6);
    EXPECT_THAT(storedDevice(0), ElementsAre(0, 1, testing::_));
}

TEST_F(PropertyPage, LeavesFieldsAloneThatAreOnlyScrolledPast) {
    keepTwoDevices();
    open();
    const std::string devices = "Логические устройства", speed = "Скорость:";
    // This name hides the emulated register of the fixture; here it is the entry shown in the list
    // of devices.
    const std::string device = person.reads(devices), before = person.reads(speed);
    person.clicks("Пароль:");
    // The wheel turns over a field without the focus, as when a person scrolls the page. Neither
    // the value nor the focus may move.
    person.turnsTheWheel(speed);
    EXPECT_EQ(person.reads(speed), before);
    EXPECT_EQ(person.hasFocus(), "Пароль:");
    // Choosing the same value again changes nothing but the focus, and with the focus the wheel
    // does work on the field.
    person.chooses(speed, before);
    person.turnsTheWheel(speed);
    EXPECT_NE(person.reads(speed), before);

    // The list of devices ignores the wheel even after it has been used, since another entry would
    // mean another device.
    person.chooses(devices, device);
    person.turnsTheWheel(devices);
    EXPECT_EQ(person.reads(devices), device);
    person.clicks("Отмена");
    closed();
    // Type 0 belongs to device 1; had the wheel reached device 2, this would be 6.
    EXPECT_EQ(property<int>("ConnectionType"), 0);
}

TEST_F(PropertyPage, LeadsTheTabKeyFromTopToBottom) {
    keepTwoDevices();
    open();
    person.clicks("Пароль:");
    std::vector<std::string> way;
    // The ring has 22 stops, counted from the one after "Пароль:". The 23rd step must come back to
    // the first of them, which proves that the ring is closed.
    for (int i = 0; i < 23; ++i) {
        person.types("\t");
        way.push_back(person.hasFocus());
    }
    EXPECT_THAT(
        way, ElementsAre("Логические устройства", "Изменить список устройств",
                         "Пароль сист. администратора:", "Протокол обмена:", "Подключение:",
                         "COM порт:", "Скорость:", "Таймаут:",
                         "Уст. час. зону перед открытием смены.", "Час. зона", "Уст. часовую зону",
                         "Проверка связи", "Поиск оборудования...", "Параметры обмена...",
                         "Таблицы...", "Сервис...", "Дополнит. параметры...", "О драйвере...",
                         "Код ошибки:", "ОК", "Отмена", "Пароль:", "Логические устройства"));
    person.clicks("Отмена");
    closed();
}

TEST_F(PropertyPage, WorksWithoutADevice) {
    open();
    person.clicks("Изменить список устройств");
    person.sees("Логические устройства");
    person.clicks("Удалить");
    EXPECT_THAT(person.readsList("Список устройств:"), ElementsAre());
    person.clicks("Закрыть");
    person.sees(title);
    // After the last device is deleted the fields come on again with some delay, so enterSocket
    // has to wait for them.
    person.waitsFor([&] { return person.isOn("Подключение:"); });
    enterSocket(device.listen());
    person.clicks("ОК");
    EXPECT_EQ(closed(), 0);
    // Proves that "ОК" has stored a usable device although the list was empty.
    driver = createDriver();
    EXPECT_EQ(call(&ITalvex::Beep), 0);
}

// The next connection must not go where "Отмена" left it.
TEST_F(PropertyPage, TakesBackWhatIsCancelled) {
    set("ConnectionType", 0);
    open();
    const int port = property<int>("TCPPort");
    enterSocket(9);
    // Going back to a local connection does not by itself take back the port 9 that was typed for
    // the socket; "Отмена" must do so.
    person.chooses("Подключение:", "Локально");
    person.clicks("Отмена");
    EXPECT_EQ(closed(), 0);
    EXPECT_EQ(property<int>("TCPPort"), port);
    EXPECT_EQ(property<int>("ConnectionType"), 0);
}

TEST_F(PropertyPage, TakesBackWhatCouldNotBeStored) {
    set("Password", 30);
    const int port = property<int>("TCPPort");
    open();
    enterSocket(9);
    person.enters("Пароль:", "7");
    const auto user = folder.path() / "user", aside = folder.path() / "aside";
    // The folder is moved aside and not deleted, because it is needed again below, when saving has
    // to succeed.
    std::filesystem::rename(user, aside);
    std::ofstream(user) << "no folder";
    person.clicks("ОК");
    // The message names the path, so that the person learns which place cannot be written.
    EXPECT_THAT(person.readsMessage(), HasSubstr(user.string()));
    EXPECT_EQ(person.reads("Порт TCP:"), "9");  // to be tried again
    person.clicks("Отмена");
    EXPECT_EQ(closed(), 0);
    std::filesystem::remove(user);
    std::filesystem::rename(aside, user);
    EXPECT_EQ(property<int>("Password"), 30);
    EXPECT_EQ(property<int>("TCPPort"), port);
    // Saving now would store whatever the failed "ОК" had left in the driver. Port 9 in the new
    // process would betray it.
    run({Call("SaveParams")});
    EXPECT_THAT(storedDevice(0), ElementsAre(0, testing::_, port));
}

TEST_F(PropertyPage, SetsTheTimeZoneInTheAdministratorsName) {
    emulator::Till till(device);
    connectTo(device.listen());
    set("Password", 1);
    set("SysAdminPassword", 30);
    open();
    person.chooses("Час. зона", "3 - МСК+1 (Астрахань, Самара, Саратов)");
    person.clicks("Уст. часовую зону");
    EXPECT_EQ(person.readsMessage(),
              "Установлена часовая зона: МСК+1 (Астрахань, Самара, Саратов)");
    person.clicks("ОК");
    EXPECT_EQ(closed(), 0);
    // The order reads: write a table, password 30 (1E 00 00 00), table 17 (11), row 1 (01 00),
    // field 63 (3F), value 3 from the chosen entry. It carries the administrator's password
    // although the driver's own is 1.
    EXPECT_THAT(device.takeCommands(), testing::Contains("1E 1E 00 00 00 11 01 00 3F 03"));
    EXPECT_EQ(call(&ITalvex::Beep), 0);
    // The beep goes out with password 1 again, so the administrator's was borrowed for one order.
    EXPECT_THAT(device.takeCommands(), testing::Contains("13 01 00 00 00"));
}

}  // namespace
