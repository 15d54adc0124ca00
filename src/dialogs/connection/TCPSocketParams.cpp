#include "dialogs/connection/LinkFields.h"
#include "dialogs/connection/SelectTCPPort.h"

namespace talvex {

void TfmTCPSocketParams(Page& page) {
    // A name or an address: the driver tells them apart.
    Driver& driver = page.driver();
    const Place place([&driver] { return Variant(driver.Get<std::string>("IPAddress")); },
                      [&driver](const Variant& value) {
                          const std::string text = value.utf8();
                          driver.Run({Set("ComputerName", text), Set("IPAddress", text),
                                      Set("UseIPAddress", true)});
                      });
    Setting& address = page.add(AddressEdit{{.name = "edtComputerName",
                                             .caption = "Адрес:",
                                             .place = place,
                                             .hint = "IP-адрес или имя компьютера"}});
    Setting& port = addTCPPort(page);
    Setting& timeout = addTimeout(page);
    Setting& plain = page.add(CheckBox{.name = "chkUsePlainTransferMode",
                                       .caption = "Использовать простой режим обмена",
                                       .place = "PlainTransferMode",
                                       .isNumber = true});
    QWidget* select = addPortSelection(page, port);
    page.arrange(
        {{address.widget()}, {port.widget(), select}, {timeout.widget()}, {plain.widget()}});
}

}  // namespace talvex
