#include "dialogs/frame/Page.h"
#include "foundation/Language.h"

namespace talvex {

void TfmLanguageParams(Page& page) {
    page.add(DropDownList{"cbCodePage",
                          "Кодовая страница:",
                          "CodePage",
                          {"Нет перекодировки", "Русская", "Армянская UNICODE", "Армянская ANSI",
                           "Казахская UNICODE", "Туркменская UNICODE"},
                          0});
    Setting& language =
        page.add(DropDownList{"cbLanguage", "Language:", {}, {"Russian", "English"}});
    language.show(Variant(LONG{ReadLanguage() == "EN"}));
    // At once: whoever cannot read this window must not have to find "OK" in it.
    language.onChange([&page, &language] {
        SetLanguage(language.number() == 1 ? "EN" : "RU");
        page.showMessage("Restart application to apply language changes", "Information");
    });
}

}  // namespace talvex
