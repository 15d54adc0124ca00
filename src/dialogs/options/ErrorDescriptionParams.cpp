/*
 * Builds a settings page with a single check box, whose value belongs to RequestErrorDescription.
 */
#include "dialogs/frame/Page.h"

namespace talvex {

void TfmErrorDescriptionParams(Page& page) {
    page.add(CheckBox{"chbRequestErrorDescription",
                      "Запрашивать описание ошибки из ФР отдельной командой",
                      "RequestErrorDescription"});
}

}  // namespace talvex
