#include "dialogs/connection/LinkFields.h"
#include "dialogs/connection/SelectTCPPort.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

// Where the driver finds the register now. A new device has this computer's name, which nobody has
// chosen.
std::string addressOf(Driver& driver) {
    constexpr int tcpSocket = 6;
    const ObjectAnswer link = driver.Run(
        {Get("ConnectionType"), Get("UseIPAddress"), Get("ComputerName"), Get("IPAddress")});
    const auto name = link.value<std::string>(2);
    const bool isByName = link.value<int>(0) == tcpSocket && !link.value<bool>(1) &&
                          !name.empty() && name != GetCompName();
    return isByName ? name : link.value<std::string>(3);
}

}  // namespace

void TfmTCPSocketParams(Page& page) {
    // A name or an address: the driver tells them apart.
    Driver& driver = page.driver();
    const Place place([&driver] { return Variant(addressOf(driver)); },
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
