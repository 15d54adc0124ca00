#include "plugins/pinpad/PinpadOrvik.h"

#include "dialogs/equipment/PluginPage.h"
#include "foundation/Texts.h"
#include "plugins/pinpad/PinpadOrvikPlugin.h"

namespace talvex {

void TfmPinpadOrvik(Page& page) {
    constexpr int fiveMinutes = 300;
    auto& params = keepPluginParams<TPinpadOrvikParams>(page);
    page.add(CheckBox{"chkEnabled", "Использовать пинпад для безналичной оплаты", params.Enabled,
                      false});
    Setting& host = page.add(AddressEdit{"edtHost", "IP адрес пинпада:", params.Host, ""});
    page.add(NumberEdit{.name = "edtTransactionTimeout",
                        .caption = "Таймаут ожидания транзакции, сек:",
                        .place = inSeconds(params.TransactionTimeout),
                        .most = mostSeconds,
                        .standard = fiveMinutes});
    Setting& result = page.add(TextEdit{.name = "edtTestConnection",
                                        .caption = "Результат проверки:",
                                        .place = {},
                                        .isReadOnly = true})
                          .wide();
    page.addButton("btnCheckConnection", "Проверка связи", [&page, &host, &result] {
        result.show(Variant(""));
        const std::string address = host.text();
        std::string answer;
        page.work([&] {
            try {
                TPinpadOrvik terminal(address, {});
                answer = terminal.ReadModelName();
                answer += ", " + terminal.ReadProtocolVersion();
            } catch (const std::exception& error) {
                answer = GetRes("Ошибка: ") + error.what();
            }
        });
        result.show(Variant(answer));
    });
}

}  // namespace talvex
