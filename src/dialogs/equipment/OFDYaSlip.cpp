#include "dialogs/equipment/PluginPage.h"
#include "plugins/ofd_slip/OFDYaSlipPlugin.h"

namespace talvex {

void TfmOFDYaSlip(Page& page) {
    constexpr int lastPort = 65535;
    const TOFDYaSlipPluginParams usual;
    auto& params = keepPluginParams<TOFDYaSlipPluginParams>(page);
    page.add(CheckBox{"chkEnabled", "Передавать расширенную информацию в ОФД-Я", params.Enabled,
                      usual.Enabled});
    page.add(AddressEdit{"edtHost", "Адрес ОФД:", params.Host, ""}).wide();
    page.add(NumberEdit{.name = "edtPort",
                        .caption = "Порт ОФД:",
                        .place = params.Port,
                        .most = lastPort,
                        .standard = usual.Port});
    page.add(NumberEdit{.name = "edtTimeout",
                        .caption = "Таймаут ожидания ответа, сек:",
                        .place = inSeconds(params.Timeout),
                        .most = mostSeconds,
                        .standard = usual.Timeout / 1000});
}

}  // namespace talvex
