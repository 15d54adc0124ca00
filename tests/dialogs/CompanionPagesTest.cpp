// The pages that look after the services beside the driver.

#include "Systemctl.h"
#include "dialogs/ParamsHost.h"
#include "foundation/Folders.h"
#include "link/PPPServiceSettings.h"
#include "link/ServerParams.h"

using namespace talvex;
using testing::ElementsAre;
using testing::IsSupersetOf;

namespace {

class CompanionPages : public ParamsHost {
  protected:
    std::string orders() {
        const auto file = readFileIfAny(folder.path() / "orders");
        std::filesystem::remove(folder.path() / "orders");
        return file ? std::string(charactersOf(*file)) : "";
    }
    void seesOn(std::string_view control) {
        person.waitsFor([&] { return person.isOn(control); });
    }

    const Systemctl systemctl{folder.path()};
};

TEST_F(CompanionPages, SettingsAreWrittenForAServiceThatIsMissing) {
    openPage("18. Dastrel");
    person.enters("Порт:", "2080");
    person.clicks("Расширенный лог");
    person.clicks("Применить изменения");
    EXPECT_EQ(person.readsMessage(), "Изменения применены.");
    EXPECT_FALSE(person.isOn("Запустить службу"));
    person.clicks("Отмена");
    closed();
    TServerParamsRec stored;
    stored.Read(GetModulePath() / "Dastrel" / "Dastrel.ini");
    EXPECT_EQ(stored.Port, 2080);
    EXPECT_TRUE(stored.LogEx);
}

TEST_F(CompanionPages, ARunningServiceIsRestarted) {
    systemctl.write("state", "inactive");
    openPage("23. PPP");
    seesOn("Запустить службу");
    person.clicks("Применить изменения и перезапустить службу");
    EXPECT_EQ(person.readsMessage(), "Изменения сохранены");
    EXPECT_EQ(orders(), "");

    person.clicks("Запустить службу");
    seesOn("Остановить службу");
    EXPECT_EQ(orders(), "start -- Ombrith.service\nenable -- Ombrith.service\n");
    person.clicks("Применить изменения и перезапустить службу");
    EXPECT_EQ(person.readsMessage(), "Изменения сохранены");
    EXPECT_EQ(orders(),
              "stop -- Ombrith.service\nstart -- Ombrith.service\nenable -- Ombrith.service\n");
    systemctl.write("refusal", "Access denied");
    seesOn("Остановить службу");  // the page may have looked while the service was stopped
    person.clicks("Остановить службу");
    EXPECT_EQ(person.readsMessage(), "Access denied");
    person.clicks("Отмена");
    closed();
}

TEST_F(CompanionPages, PPPDevicesAreAddedAndApplied) {
    systemctl.write("state", "inactive");
    std::string name;
    for (int i = 0; i < 40; ++i) name += " 20";
    device.answer("2E", "2E 00" + name + " 00 01 00 FF");
    device.answer("2E 1E 00 00 00 10 18", "2E 00" + name + " 00 02 00 00 FF FF");
    device.answer("1E", "1E 00");
    connectTo(device.listen());
    set("ComNumber", 3);
    openPage("23. PPP");
    seesOn("Добавить устройство автоматически");
    person.clicks("Добавить устройство автоматически");
    EXPECT_EQ(person.reads("COM порт:"), "COM3");
    device.takeCommands();
    person.clicks("ОК");
    const auto list = "Настройки PPP устройств";
    const auto added = "COM3 | 7700 | 7778 | 1080 | 192.168.1.1 | 192.168.1.2";
    EXPECT_THAT(person.readsList(list), ElementsAre(added));
    seesOn(title);  // when the register has its settings
    EXPECT_THAT(
        device.takeCommands(),
        IsSupersetOf({"1E 1E 00 00 00 10 01 00 13 01", "1E 1E 00 00 00 10 01 00 14 C0",
                      "1E 1E 00 00 00 10 01 00 15 A8", "1E 1E 00 00 00 10 01 00 16 01",
                      "1E 1E 00 00 00 10 01 00 17 02", "1E 1E 00 00 00 10 01 00 18 38 04"}));
    person.chooses(title, "01. Лог");
    person.chooses(title, "23. PPP");
    EXPECT_THAT(person.readsList(list), ElementsAre(added));
    person.clicks("Вести лог");
    person.clicks("Применить изменения и перезапустить службу");
    EXPECT_EQ(person.readsMessage(), "Изменения сохранены");
    EXPECT_EQ(orders(), "");
    TPPPServiceSettings stored;
    stored.ReadFromFile(folder.path() / "my service" / "Ombrith.ini");
    EXPECT_TRUE(stored.Log);
    EXPECT_EQ(stored.GetTCPPortByComNumber(3), 7700);
    person.clicks("Удалить устройство");
    EXPECT_THAT(person.readsList(list), ElementsAre());
    person.clicks("Отмена");
    closed();
}

}  // namespace
