/*
 * Builds the page on how the register's state is asked for and how often WaitForPrinting does so.
 */
#include "dialogs/frame/Page.h"

namespace talvex {

void TfmStatusCommandPage(Page& page) {
    // The entries go by their position, counted from 0: the short request is 1, the full one 2.
    // Another order would give a stored value another meaning.
    page.add(DropDownList{
        "cbStatusCommand",
        "Команда запроса состояния:",
        "StatusCommand",
        {"Выбор драйвера", "Краткий запрос состояния, 10h", "Полный запрос состояния, 11h"}});
    page.addNote("lblInfo",
                 "Команда запроса состояния используется при вызове метода WaitForPrinting.");

    page.add(CheckBox{"chkAutoSensorValues",
                      "Автоматически корректировать значения датчиков в зависимости от их "
                      "наличия",
                      "AutoSensorValues"});
    page.add(NumberEdit{"edtWaitForPrintingDelay",
                        "Задержка между запросами состояния в методе WaitForPrinting, мс:",
                        "WaitForPrintingDelay"});
}

}  // namespace talvex
