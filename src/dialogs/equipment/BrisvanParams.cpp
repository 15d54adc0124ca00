#include "dialogs/equipment/ComPorts.h"
#include "dialogs/frame/Page.h"

namespace talvex {

namespace {

// What the driver keeps of the account at the service, under a name for each value.
Place accountValue(Page& page, const char* name) {
    const auto read = [&page, name] {
        return page.driver()
            .Do({Keep("BrisvanParamName"), Keep("BrisvanParamValue"), Set("BrisvanParamName", name),
                 Call("BrisvanReadParam"), Get("BrisvanParamValue")})
            .values.at(0);
    };
    const auto write = [&page, name](const Variant& value) {
        page.driver().Do({Keep("BrisvanParamName"), Keep("BrisvanParamValue"),
                          Set("BrisvanParamName", name), Set("BrisvanParamValue", value),
                          Call("BrisvanSetParam")});
    };
    return {read, write};
}

}  // namespace

void TfmBrisvanParams(Page& page) {
    page.add(AddressEdit{"edtURL", "URL сервера:", "BrisvanServerURL"}).wide();
    page.addNote("lblAuth", "Параметры авторизации CБП:");
    page.add(TextEdit{"edtLogin", "Login:", accountValue(page, "sbp.Login")});
    page.add(TextEdit{.name = "edtPassword",
                      .caption = "Password:",
                      .place = accountValue(page, "sbp.Password"),
                      .isSecret = true});
    page.add(TextEdit{"edtINN", "INN:", accountValue(page, "sbp.INN")});
    page.add(CheckBox{"chkQRDisplay", "Использовать QR Display", "BrisvanUseQRDisplay"});
    addComPorts(page, "cbQRPortNumber", "COM порт дисплея:", "QRDisplayPortNumber", 64);
    page.add(TextEdit{"edtQRDisplayText", "Текст на диспл.:", "QRDisplayText"}).wide();
    page.add(AddressEdit{"edtBrisvanCashRegisterCode",
                         "Кассовая ссылка:", "BrisvanCashRegisterCode"})
        .wide();
}

}  // namespace talvex
