// The page of firmware updates, and an update by hand from it.

#include "commands/firmware/FirmwareUpdateParams.h"
#include "dialogs/ParamsHost.h"
#include "emulator/Firmware.h"
#include "emulator/HttpsServer.h"
#include "emulator/till/Till.h"

using namespace talvex;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

class FirmwarePage : public ParamsHost {
  protected:
    static constexpr auto page = "19. Обновление прошивки", progress = "Ход обновления",
                          check = "Проверить наличие обновления",
                          update = "Обновить прошивку сейчас", source = "Источник прошивки:";

    FirmwarePage() {
        // The last argument replaces a value that the environment already has.
        setenv("LD_LIBRARY_PATH", TALVEX_TEST_LIBUSB, 1);
        connectTo(device.listen());
        // The member till is built before this body runs, so its date can be set here. The bytes
        // are day, month and year in hexadecimal: 0E 03 15 is 14, 3 and 21, which the page shows
        // as 14.03.2021.
        till.setFirmwareDate("0E 03 15");
    }

    emulator::Till till{device};
};

TEST_F(FirmwarePage, KeepsWhatWasTypedForEverySource) {
    set("FWUpdDelayBeforeWrite", 15'500);
    set("FWUpdateFFDParams", 0b1010);
    openPage(page);
    // The page counts in whole seconds: 15'500 ms are shown as 15, and "OK" writes them back as
    // 15'000 ms.
    EXPECT_EQ(person.reads("Задержка перед записью прошивки:"), "15");
    // One flag of the mask that is set and one that is clear. The mask as a whole has to come
    // through "OK" unchanged.
    EXPECT_EQ(person.reads("Уст. признак \"маркированные товары\" (ФФД 1.2)"), "on");
    EXPECT_EQ(person.reads("Уст. признак \"ломбардная деятельность\" (ФФД 1.2)"), "off");
    // The address and the port go in under different sources, and the source chosen last is a
    // third one. Both must be stored all the same.
    person.enters("URL сервера обновлений:", "http://127.0.0.1:1/update");
    person.chooses(source, "Локальный Quom (VARDO)");
    person.enters("Порт сервера:", "4300");
    person.chooses(source, "Локальная папка");
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    TFirmwareUpdateParams stored;
    stored.Load();
    EXPECT_EQ(stored.ServerUrl, "http://127.0.0.1:1/update");
    EXPECT_EQ(stored.LocalQuomServerPort, 4300);
    EXPECT_EQ(stored.FWUpdateSource, updatesource::LocalFolder);
    EXPECT_EQ(property<int>("FWUpdDelayBeforeWrite"), 15'000);
    EXPECT_EQ(property<int>("FWUpdateFFDParams"), 0b1010);

    openPage(page);
    person.clicks("По умолчанию");
    EXPECT_EQ(person.reads("Задержка перед записью прошивки:"), "3");
    // Compared with a fresh object, so that the test need not repeat the default address.
    EXPECT_EQ(person.reads("URL сервера обновлений:"), TFirmwareUpdateParams().ServerUrl);
    person.clicks("Отмена");
    closed();
}

TEST_F(FirmwarePage, AsksAServer) {
    emulator::HttpsServer server({}, [](const emulator::HttpRequest&) {
        return std::string("200 OK\n\n{\"update_available\": false}");
    });
    openPage(page);
    person.enters("URL сервера обновлений:", server.url());
    person.clicks(check);
    EXPECT_EQ(person.reads(progress),
              "Текущая прошивка: 14.03.2021\nОтвет сервера:\n Наличие обновления: Нет\n");
    EXPECT_FALSE(person.isOn(update));

    // From here on the register refuses both commands with code 5E, which is the 94 in the
    // message.
    device.answer("11", "11 5E");
    device.answer("10", "10 5E");
    person.clicks(check);
    EXPECT_THAT(person.reads(progress), StartsWith("Ошибка: Ошибка ККТ: 94, "));
    // Still the one request of the first check: the register is asked before the server, and when
    // it fails the server is left alone.
    EXPECT_EQ(server.requests().size(), 1u);
    person.clicks("Отмена");
    closed();
}

TEST_F(FirmwarePage, ShowsAnUpdateThatIsRunningAlready) {
    emulator::Firmware memory(device);
    const Path file = folder.path() / "upd_app.bin";
    replaceFile(file, Bytes(3000, 0x5A));
    set("FWUpdDelayBeforeWrite", 1000);
    set("FWUpdDelayBeforeSearch", 50);
    set("FWUpdDelayAfterReboot", 50);
    // The call returns while the update goes on, which is why the page can open in the middle of
    // it. The delay of 1000 ms before writing keeps it running long enough to be seen.
    run({Set("FileName", file.string()), Set("UpdateFirmwareMethod", 0), Call("UpdateFirmware")});
    openPage(page);
    EXPECT_FALSE(person.isOn(check));
    person.waitsFor([&] { return person.reads(progress).starts_with("Статус обновления: 1, "); });
    person.waitsFor([&] { return person.isOn(check); });
    EXPECT_EQ(person.reads(progress), "Статус обновления: 0, Обновление прошло успешно");
    person.clicks("Отмена");
    closed();
}

TEST_F(FirmwarePage, UpdatesTheRegisterFromAFolder) {
    emulator::Firmware memory(device);
    const Bytes firmware(3000, 0x5A);
    // The folder's name is the date of the firmware: 20300101 is shown as 01.01.2030.
    const Path dated = folder.path() / "firmware" / "20300101";
    std::filesystem::create_directories(dated);
    replaceFile(dated / "upd_app.bin", firmware);
    // The same bytes under both names, so the image can be compared whichever of them is taken.
    replaceFile(dated / "upd_app_for_old_frs.bin", firmware);
    for (const char* delay :
         {"FWUpdDelayBeforeWrite", "FWUpdDelayBeforeSearch", "FWUpdDelayAfterReboot"})
        set(delay, 50);
    openPage(page);
    person.chooses(source, "Локальная папка");
    person.enters("Путь к папке с прошивками", dated.parent_path().string());
    person.clicks(check);
    EXPECT_THAT(person.reads(progress), HasSubstr(" Версия прошивки: 01.01.2030\n"));
    EXPECT_TRUE(person.isOn(update));
    // This is the same path as before: typing alone makes the page forget the update it found, so
    // a second check has to come before the update.
    person.enters("Путь к папке с прошивками", dated.parent_path().string());
    EXPECT_FALSE(person.isOn(update)) << "of another folder";
    person.clicks(check);
    person.clicks(update);
    // The check is off while an update runs; when it is on again, the update has ended.
    person.waitsFor([&] { return person.isOn(check); });
    EXPECT_EQ(person.reads(progress), "Статус обновления: 0, Обновление прошло успешно");
    EXPECT_EQ(memory.image(), firmware);
    EXPECT_FALSE(person.isOn(update));
    person.clicks("Отмена");
    closed();
}

}  // namespace
