/*
 * Builds the settings page for paper feed after a cut, line wrapping and item names, each field
 * naming the place its value belongs to.
 */
#include "dialogs/frame/Page.h"

namespace talvex {

void TfmCutParams(Page& page) {
    page.addNote("lblInfo",
                 "Промотка ленты после отрезки не дает ей наматываться на ролик. Это важно для "
                 "некоторых моделей, встроенных в терминалы.");
    // Held by reference because the line count below is tied to this box through onlyWith.
    Setting& feed = page.add(
        CheckBox{"chkFeedAfterCut", "Проматывать чековую ленту после отрезки", "FeedAfterCut"});
    page.add(NumberEdit{"edtFeedLineCount", "Количество строк промотки:", "FeedLineCount", 1, 255})
        .onlyWith(feed);
    page.add(CheckBox{"chkWrapStrings", "Переносить строки по ширине печати  в методе PrintString",
                      "WrapStrings"});
    // Here 0 is a valid entry, so the range starts there, while the feed count starts at 1.
    page.add(
        NumberEdit{"edtItemNameLength",
                   "Кол-во используемых символов наименования товара (0 - использовать целиком)",
                   "ItemNameLength", 0, 255});
}

}  // namespace talvex
