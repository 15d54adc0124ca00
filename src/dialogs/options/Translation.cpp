/*
 * Builds the page that switches the translation of table and field names on or off.
 */
#include "dialogs/frame/Page.h"

namespace talvex {

void TfmTranslation(Page& page) {
    page.addNote("lblInfo", "Строки для замены хранятся в файлах DevMessages.*");
    page.add(CheckBox{"chbTranslationEnabled", "Разрешить перевод названий таблиц и полей ФР",
                      "TranslationEnabled"});
}

}  // namespace talvex
