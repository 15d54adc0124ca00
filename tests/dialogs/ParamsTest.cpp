// The driver's settings dialog and what all of its pages have in common.

#include "dialogs/WindowHost.h"

using namespace talvex;

namespace {

constexpr auto title = "Дополнительные параметры";

class Params : public WindowHost {
  protected:
    void openPage(std::string_view page) {
        open(&ITalvex48::ShowAdditionalParams);
        person.sees(title);
        person.chooses(title, page);
    }
};

TEST_F(Params, StoresWhatAPersonHasSet) {
    set("WrapStrings", true);
    set("FeedAfterCut", false);
    openPage("06. Печать и отрезка");
    EXPECT_FALSE(person.isOn("Количество строк промотки:"));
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
    EXPECT_EQ(closed(), 0);
    EXPECT_TRUE(property<bool>("FeedAfterCut"));
}

TEST_F(Params, WritesNothingWhileAnyPageHasAWrongEntry) {
    set("WrapStrings", true);
    openPage("06. Печать и отрезка");
    person.clicks("Переносить строки по ширине печати  в методе PrintString");
    person.chooses(title, "07. Подключение");
    person.enters("Таймаут ожидания подключения, мс:", "");
    person.chooses(title, "10. Отчеты");
    person.clicks("OK");
    EXPECT_EQ(person.readsMessage(), "'' is not a valid integer value");
    person.sees(title);
    EXPECT_EQ(person.hasFocus(), "Таймаут ожидания подключения, мс:");
    EXPECT_TRUE(property<bool>("WrapStrings"));
    person.types("500\n");  // Enter is "OK"
    EXPECT_EQ(closed(), 0);
    EXPECT_EQ(property<int>("ConnectionTimeout"), 500);
    EXPECT_FALSE(property<bool>("WrapStrings"));
}

}  // namespace
