// The driver's settings dialog and what all of its pages have in common.

#include <fstream>

#include "dialogs/ParamsHost.h"
#include "foundation/Language.h"

using namespace talvex;

namespace {

class Params : public ParamsHost {};

TEST_F(Params, StoresWhatAPersonHasSet) {
    set("WrapStrings", true);
    set("FeedAfterCut", false);
    openPage("06. Печать и отрезка");
    EXPECT_FALSE(person.isOn("Количество строк промотки:"));
    // The number can be entered only once this box is on; before that enters() would throw, as the
    // field is off.
    person.clicks("Проматывать чековую ленту после отрезки");
    person.enters("Количество строк промотки:", "7");
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    EXPECT_TRUE(property<bool>("FeedAfterCut"));
    EXPECT_EQ(property<int>("FeedLineCount"), 7);
    EXPECT_TRUE(property<bool>("WrapStrings"));

    openPage("06. Печать и отрезка");
    person.clicks("Проматывать чековую ленту после отрезки");
    person.clicks("Отмена");
    // Both buttons end with 0, so it is the property that tells "Отмена" from "OK".
    EXPECT_EQ(closed(), 0);
    EXPECT_TRUE(property<bool>("FeedAfterCut"));
}

TEST_F(Params, WritesNothingWhileAnyPageHasAWrongEntry) {
    set("WrapStrings", true);
    openPage("06. Печать и отрезка");
    person.clicks("Переносить строки по ширине печати  в методе PrintString");
    person.chooses(title, "07. Подключение");
    person.enters("Таймаут ожидания подключения, мс:", "");
    // A third page is in front now, so "OK" has to find the wrong entry on a page that is not
    // shown and put the focus there.
    person.chooses(title, "10. Отчеты");
    person.clicks("OK");
    EXPECT_EQ(person.readsMessage(), "'' is not a valid integer value");
    person.sees(title);
    EXPECT_EQ(person.hasFocus(), "Таймаут ожидания подключения, мс:");
    // The change on the first page is valid and yet not written: one wrong entry holds back the
    // whole dialog.
    EXPECT_TRUE(property<bool>("WrapStrings"));
    person.types("500\n");  // Enter is "OK"
    EXPECT_EQ(closed(), 0);
    EXPECT_EQ(property<int>("ConnectionTimeout"), 500);
    EXPECT_FALSE(property<bool>("WrapStrings"));
}

// The machine's settings are read, but the driver goes on keeping its own where it did.
TEST_F(Params, LoadSettingsFromElsewhere) {
    set("SaveSettingsType", 0);
    set("CommandRetryCount", 9);
    // Leaves 9 in the store of type 0, while the driver goes on with type 1 and 5. The 9 that is
    // read further down can thus only come from that store.
    run({Call("SaveParams")});
    set("SaveSettingsType", 1);
    set("CommandRetryCount", 5);
    openPage("09. Сохранение настроек");
    EXPECT_EQ(person.reads("HKEY_CURRENT_USER"), "on");
    person.clicks("По умолчанию");
    EXPECT_EQ(property<int>("SaveSettingsType"), 1);
    person.clicks("Загрузить настройки из выбранного ключа реестра");
    EXPECT_EQ(property<int>("CommandRetryCount"), 9);
    EXPECT_EQ(property<int>("SaveSettingsType"), 1);
    // The page now shows the other key while the driver still has 1; the 0 arrives with "OK".
    EXPECT_EQ(person.reads("HKEY_LOCAL_MACHINE"), "on");
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    EXPECT_EQ(property<int>("SaveSettingsType"), 0);
}

TEST_F(Params, StayOpenWhenTheyCannotBeSaved) {
    set("SaveSettingsType", 1);
    set("AutoOpenSession", false);
    const auto common = folder.path() / "common";
    std::filesystem::remove_all(common);
    // A plain file of that name takes the place of the folder, so saving under HKEY_LOCAL_MACHINE
    // must fail.
    std::ofstream(common) << "no folder";
    openPage("09. Сохранение настроек");
    person.clicks("HKEY_LOCAL_MACHINE");
    person.chooses(title, "10. Отчеты");
    person.clicks("Автоматически открывать смену при открытии чека");
    person.clicks("OK");
    EXPECT_THAT(person.readsMessage(), testing::HasSubstr(common.string()));
    person.sees(title);
    // The failed attempt must leave the driver with its former type and, after "Отмена", with its
    // former AutoOpenSession too.
    EXPECT_EQ(property<int>("SaveSettingsType"), 1);
    person.clicks("Отмена");
    EXPECT_EQ(closed(), 0);
    EXPECT_FALSE(property<bool>("AutoOpenSession"));
}

// "OK" must not put -1 into a register's settings.
TEST_F(Params, KeepAValueThatTheListDoesNotHave) {
    set("CodePage", 77);
    openPage("13. Язык");
    // 77 matches no item, so nothing is chosen and the text is empty.
    EXPECT_EQ(person.reads("Кодовая страница:"), "");
    person.clicks("OK");
    EXPECT_EQ(closed(), 0);
    EXPECT_EQ(property<int>("CodePage"), 77);
}

TEST_F(Params, ChangeTheLanguageAtOnce) {
    openPage("13. Язык");
    person.chooses("Language:", "English");
    // The message comes with the choice itself, and "Отмена" afterwards does not take the language
    // back.
    EXPECT_EQ(person.readsMessage(), "Restart application to apply language changes");
    person.clicks("Отмена");
    EXPECT_EQ(closed(), 0);
    EXPECT_EQ(ReadLanguage(), "EN");
}

}  // namespace
