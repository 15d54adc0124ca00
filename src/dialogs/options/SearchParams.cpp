/*
 * Builds the search page: whether a search starts at once, and its timeout in milliseconds.
 */
#include "dialogs/frame/Page.h"

namespace talvex {

void TfmSearchParams(Page& page) {
    page.add(CheckBox{"chbStartOnShow", "Запускать поиск сразу", "AutoStartSearch"});
    page.add(NumberEdit{"edtSearchTimeout", "Таймаут поиска, мс:", "SearchTimeout"});
}

}  // namespace talvex
