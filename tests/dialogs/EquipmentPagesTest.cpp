// The pages about devices and services around the register.

#include <fstream>

#include "dialogs/ParamsHost.h"
#include "emulator/till/Till.h"
#include "foundation/StorageRoot.h"
#include "plugins/Scanner.h"
#include "plugins/pinpad/CardTerminal.h"
#include "plugins/pinpad/PinpadOrvikPlugin.h"
#include "plugins/receipt_copy/CopyParams.h"
#include "plugins/receipt_export/CashParams.h"

using namespace talvex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

std::string contentsBelow(const Path& folder) {
    std::string contents;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
        if (entry.is_regular_file()) contents += charactersOf(readFile(entry.path()));
    return contents;
}

class EquipmentPages : public ParamsHost {};

TEST_F(EquipmentPages, EachPortKeepsItsExport) {
    openPage("02. Cash Control");
    const auto ports = "COM порт:", separator = "Разделитель чеков:";
    person.chooses(ports, "COM5");
    person.chooses("Протокол:", "Pos Control");
    person.enters(separator, "---");
    person.pastes("Пароль ФР:", "12x");
    person.chooses(ports, "COM6");
    EXPECT_EQ(person.readsMessage(), "Неверное значение пароля");
    EXPECT_EQ(person.reads(separator), "---");
    person.enters("Пароль ФР:", "12");
    person.chooses(ports, "COM6");
    EXPECT_EQ(person.reads("Протокол:"), "Cash Control 1.31");
    person.chooses(ports, "COM5");
    EXPECT_EQ(person.reads(separator), "---");
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);

    TCashParams stored;
    stored.Read();
    EXPECT_EQ(stored.Items.at(5).PosControlReceiptSeparator, "---");
    EXPECT_EQ(stored.Items.at(5).Password, 12);
    openPage("02. Cash Control");
    EXPECT_EQ(person.reads(separator), "---");
    person.clicks("По умолчанию");
    EXPECT_EQ(person.reads("Протокол:"), "Cash Control 1.31");
    person.clicks("Отмена");
    closed();
}

// What cannot be read is not replaced by defaults, and is no reason to close the other pages.
TEST_F(EquipmentPages, DamagedExportSettingsStay) {
    const Path file = userDataFolder() / "CashControl.cfg";
    set("SaveSettingsType", 1);
    std::ofstream(file) << "damaged";
    openPage("02. Cash Control");
    EXPECT_FALSE(person.isOn("По умолчанию"));
    person.chooses(title, "03. Блокировка");
    person.enters("Таймаут блокировки порта, мс:", "77");
    person.clicks("Отмена");
    EXPECT_EQ(closed(), 0);
    EXPECT_EQ(charactersOf(readFile(file)), "damaged");
}

TEST_F(EquipmentPages, ReceiptsAreCopiedFromNowOn) {
    emulator::Till till(device);
    connectTo(device.listen());
    std::ofstream(folder.path() / "file") << "no folder";
    const Path copies = folder.path() / "new" / "copies";
    openPage("16. БД чеков");
    person.clicks("Записывать данные чеков в базу данных");
    person.enters("Путь к файлам базы данных:", (folder.path() / "file" / "copies").string());
    person.clicks("OK");
    EXPECT_THAT(person.readsMessage(), HasSubstr("Не удается создать файл для записи: "));
    person.sees(title);
    person.enters("Путь к файлам базы данных:", copies.string());
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    EXPECT_TRUE(std::filesystem::is_empty(copies));

    EXPECT_EQ(perform({Call("Connect"), Call("OpenSession"), Set("StringForPrinting", "Tea"),
                       Set("Quantity", 1.0), Set("Price", 5.0), Call("Sale"), Set("Summ1", 10.0),
                       Call("CloseCheck")},
                      *driver.get())
                  .text,
              "");
    EXPECT_THAT(contentsBelow(copies), HasSubstr("Tea"));
}

// The page has shown folders in root's home, where no cashier can write.
TEST_F(EquipmentPages, FoldersThatNobodyChoseMoveWithTheSettings) {
    const auto stored = [] {
        TDBReceiptFileParams params;
        params.Load();
        return std::vector<Path>{params.FilePathDB, params.FilePathTxt};
    };
    const Path common = commonDataFolder(), chosen = folder.path() / "chosen";
    openPage("09. Сохранение настроек");
    person.clicks("HKEY_LOCAL_MACHINE");
    person.chooses(title, "16. БД чеков");
    person.clicks("Записывать данные чеков в базу данных");
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    EXPECT_THAT(stored(), ElementsAre(common / copiesInDatabases, common / copiesAsText));

    openPage("16. БД чеков");
    person.enters("Путь к текстовым файлам:", chosen.string());
    person.chooses(title, "09. Сохранение настроек");
    person.clicks("HKEY_CURRENT_USER");
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    EXPECT_THAT(stored(), ElementsAre(userDataFolder() / copiesInDatabases, chosen));
    EXPECT_TRUE(is_directory(userDataFolder() / copiesInDatabases));
}

TEST_F(EquipmentPages, PinpadTellsWhetherItIsThere) {
    CardTerminal terminal;
    terminal.refuse("03 00 F0 01 00", "08 00 00 00 4F 72 76 69 6B 35");
    terminal.refuse("03 00 F0 02 00", "03 00 00 00 12");
    openPage("21. Пинпад Orvik");
    person.clicks("Использовать пинпад для безналичной оплаты");
    person.enters("Таймаут ожидания транзакции, сек:", "2147484");
    person.enters("IP адрес пинпада:", terminal.address());
    person.clicks("Проверка связи");
    EXPECT_EQ(person.reads("Результат проверки:"), "Orvik5, 1.2");
    person.clicks("OK");
    EXPECT_EQ(person.readsMessage(), "'2147484' is not a valid integer value");
    person.enters("Таймаут ожидания транзакции, сек:", "60");
    person.enters("IP адрес пинпада:", "127.0.0.0");
    person.clicks("Проверка связи");
    EXPECT_THAT(person.reads("Результат проверки:"), testing::StartsWith("Ошибка: "));
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    TPinpadOrvikParams stored;
    stored.Load();
    EXPECT_TRUE(stored.Enabled);
    EXPECT_EQ(stored.TransactionTimeout, 60'000);
}

// Also what the pages keep themselves is read from the chosen place, and then stored there.
TEST_F(EquipmentPages, SettingsOfPluginsMoveWithTheOthers) {
    constexpr int machine = 0, user = 1;
    const auto hostIn = [](int place) {
        const StorageTypeHere here(place);
        TPinpadOrvikParams params;
        params.Load();
        return params.Host;
    };
    for (const int place : {machine, user}) {
        const StorageTypeHere here(place);
        TPinpadOrvikParams params;
        params.Host = place == machine ? "10.0.0.1" : "10.0.0.2";
        params.Save();
    }
    set("SaveSettingsType", user);
    openPage("21. Пинпад Orvik");
    EXPECT_EQ(person.reads("IP адрес пинпада:"), "10.0.0.2");
    person.chooses(title, "09. Сохранение настроек");
    person.clicks("HKEY_LOCAL_MACHINE");
    person.clicks("Загрузить настройки из выбранного ключа реестра");
    person.chooses(title, "21. Пинпад Orvik");
    EXPECT_EQ(person.reads("IP адрес пинпада:"), "10.0.0.1");
    person.enters("IP адрес пинпада:", "10.0.0.3");
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    EXPECT_EQ(hostIn(machine), "10.0.0.3");
    EXPECT_EQ(hostIn(user), "10.0.0.2");
}

TEST_F(EquipmentPages, SbpPasswordIsNowhereInClear) {
    set("LogOn", true);
    openPage("25. СБП");
    person.enters("Login:", "shop");
    person.enters("Password:", "topsecret");
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    openPage("25. СБП");
    EXPECT_EQ(person.reads("Login:"), "shop");
    EXPECT_EQ(person.reads("Password:"), "●●●●●●●●●");
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    set("LogOn", false);
    const std::string contents = contentsBelow(folder.path());
    EXPECT_THAT(contents, HasSubstr("shop"));
    EXPECT_THAT(contents, Not(HasSubstr("topsecret")));

    set("BrisvanParamName", "sbp.Password");
    EXPECT_EQ(perform({Call("BrisvanReadParam")}, *driver.get()).code, 0);
    EXPECT_EQ(property<std::string>("BrisvanParamValue"), "topsecret");
}

TEST_F(EquipmentPages, ScannerIsFoundAndPaired) {
    hideSystemPorts();
    Scanner scanner("COM12");
    scanner.answer(Scanner::askForDevice, Scanner::ironScanPlus);
    device.answer("FE 0C", "FE 00 28");
    device.answer("DE", "DE 00 1E");
    device.answer("29", "29 00 1E");
    connectTo(device.listen());
    set("BarcodeDataLength", 5);
    set("StringQuantity", 3);
    openPage("24. Знак ID");
    person.clicks("Найти сканер");
    EXPECT_EQ(person.reads("COM порт сканера:"), "COM12");
    EXPECT_EQ(person.reads("Состояние сканера:"),
              "Найден: ironscan_plus (c9); Fw ver: 0x0102; Hw ver: 0x0003");

    scanner.answer(Scanner::askForKey, Scanner::key);
    device.takeCommands();
    person.clicks("Распечатать QR код для согласования со сканером");
    EXPECT_EQ(person.readsMessage(),
              "QR код распечатан на ККТ.\r\nОтсканируйте его сканером\r\nдля согласования "
              "сканера и ККТ");
    EXPECT_THAT(device.takeCommands(),
                testing::IsSupersetOf({"FE 0C 01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10",
                                       "DE 1E 00 00 00 03 28 00 00 00 00 08 00 01 00",
                                       "29 1E 00 00 00 03 0E"}));
    person.clicks("Отмена");
    closed();
    EXPECT_EQ(property<int>("BarcodeDataLength"), 5);
    EXPECT_EQ(property<int>("StringQuantity"), 3);
}

}  // namespace
