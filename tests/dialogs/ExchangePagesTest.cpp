// The pages about the exchange with the register: its log, time-outs and key.

#include <fstream>

#include "dialogs/ParamsHost.h"
#include "foundation/AuthKey.h"
#include "foundation/BinUtils.h"

using namespace talvex;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

class ExchangePages : public ParamsHost {};

TEST_F(ExchangePages, LogIsWrittenWhereAPersonSays) {
    openPage("01. Лог");
    person.clicks("Использовать %temp%");
    EXPECT_EQ(person.reads("Имя файла:"),
              (std::filesystem::temp_directory_path() / "Veltaria/Logs/Talvex.log").string());
    // Neither level exists yet, so the trial has to create both. is_empty() would throw for a
    // missing folder: the check below therefore proves that the folder is there and that the trial
    // left no file in it.
    const auto logs = folder.path() / "new" / "logs";
    person.enters("Имя файла:", (logs / "till.log").string());
    person.clicks("Проверить доступность каталога для записи");
    EXPECT_EQ(person.readsMessage(), "Запись в данный каталог прошла успешно");
    EXPECT_TRUE(std::filesystem::is_empty(logs));
    // With its folder gone again, the log can only appear if switching it on creates the path
    // anew.
    std::filesystem::remove_all(folder.path() / "new");
    person.clicks("Вести лог");
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    EXPECT_TRUE(std::filesystem::exists(logs / "till.log"));

    // These act at once.
    openPage("01. Лог");
    // The log was switched on above, so false is the work of this button while the dialog is still
    // open.
    person.clicks("По умолчанию");
    EXPECT_FALSE(property<bool>("LogOn"));
    EXPECT_EQ(property<int>("LogMaxFileSize"), 10);
    person.clicks("Отмена");
    closed();
}

TEST_F(ExchangePages, LogFolderThatCannotBe) {
    std::ofstream(folder.path() / "file") << "no folder";
    const std::string below = (folder.path() / "file" / "logs" / "till.log").string();
    openPage("01. Лог");
    // The first name lies below a plain file, where no folder can be made. The second has no
    // folder part at all and gets the same message.
    for (const std::string& name : {below, std::string("till.log")}) {
        person.enters("Имя файла:", name);
        person.clicks("Проверить доступность каталога для записи");
        EXPECT_THAT(person.readsMessage(), StartsWith("Невозможно создать каталог: "));
    }
    person.enters("Имя файла:", below);
    person.clicks("Открыть каталог в проводнике");
    EXPECT_EQ(person.readsMessage(), "Каталог не найден");
    // With the log on, "OK" tries the folder too, and a failure keeps the dialog open.
    person.clicks("Вести лог");
    person.clicks("OK");
    EXPECT_THAT(person.readsMessage(), StartsWith("Невозможно создать каталог: "));
    person.sees("Дополнительные параметры");
    person.clicks("Отмена");
    closed();
    set("LogOn", false);
}

TEST_F(ExchangePages, TimeoutsReachTheDriverWithOK) {
    set("CommandTimeout", 90'000);
    openPage("04. Таймауты");
    // Reads the list afresh at each call. The cells come joined with " | ", so the prefix "13 | "
    // picks the row of 13 and not that of 130; without such a row the text is empty.
    const auto row = [this] {
        for (const std::string& row : person.readsList("Таймауты выполнения команд:"))
            if (row.starts_with("13 | ")) return row;
        return std::string();
    };
    const std::string before = row();
    person.chooses("Таймауты выполнения команд:", "13");
    person.enters("Таймаут, мс.:", "x");
    person.clicks("Установить");
    // The message quotes an empty text: the field has not taken the letter "x".
    EXPECT_EQ(person.readsMessage(), "'' is not a valid integer value");
    EXPECT_EQ(row(), before);
    person.enters("Таймаут, мс.:", "60000");
    person.clicks("Установить");
    EXPECT_THAT(row(), HasSubstr(" | 60000 | "));
    person.clicks("для всех моделей");
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    EXPECT_EQ(property<int>("TimeoutsUsing"), 1);
    EXPECT_EQ(property<int>("CommandTimeout"), 90'000) << "the host may use it for all commands";

    openPage("04. Таймауты");
    // Read from a new dialog, so 60000 was stored and not just shown.
    EXPECT_THAT(row(), HasSubstr(" | 60000 | "));
    person.clicks("Установить для всех");
    person.clicks("Отмена");
    closed();
}

TEST_F(ExchangePages, TakeAKeyOnlyWhole) {
    openPage("20. Ключ авторизации");
    const std::string key = "00112233445566778899AABBCCDDEEFF";
    // The key has 32 hex digits, which is 16 bytes. These have 30 and 34, one byte too few and one
    // too many.
    for (const std::string& wrong : {key.substr(2), key + "00"}) {
        person.enters("Ключ авторизации:", wrong);
        person.clicks("Сохранить ключ авторизации средствами драйвера");
        EXPECT_EQ(person.readsMessage(), "Ключ введен некорректно");
    }
    EXPECT_EQ(property<std::string>("AuthKey"), "");
    person.enters("Ключ авторизации:", key);
    person.clicks("Сохранить ключ авторизации средствами драйвера");
    EXPECT_EQ(person.readsMessage(), "Ключ успешно сохранен!");
    EXPECT_EQ(person.reads("Ключ авторизации:"), "");
    // The field was emptied, so the stored key is what shows that all digits were saved.
    EXPECT_EQ(StrToHex2(ReadAuthKey()), key);
    person.clicks("Отмена");
    closed();
}

}  // namespace
