#include "dialogs/connection/LinkFields.h"

#include "foundation/Vocabulary.h"
#include "link/DevicePorts.h"
#include "platform/SerialLine.h"

namespace talvex {

Setting& addBaudRate(Page& page, Place place) {
    DropDownList list = {"cbBaudRate", "Скорость:", std::move(place), {}};
    for (int i = 0; !BaudRateToStr(i).empty(); ++i) list.texts.push_back(BaudRateToStr(i));
    return page.add(list);
}

// A port that exists now shows its device, by which people know it.
Setting& addComNumber(Page& page, Place place) {
    std::vector<ListItem> items;
    for (const TDevicePort& port : TDevicePorts::GetPorts())
        items.push_back({port.Name, port.Number});
    for (const SerialPort& port : serialPorts())
        items.at(port.comNumber - 1).text += " (" + port.device + ")";
    Setting& setting = page.add(DropDownList{"cbComNumber", "COM порт:", std::move(place), {}});
    setting.setItems(items);
    return setting;
}

Setting& addTimeout(Page& page, Place place) {
    return page.add(NumberEdit{.name = "edtTimeout",
                               .caption = "Таймаут:",
                               .place = std::move(place),
                               .least = 1,
                               .most = ByteToTimeout(0xFF),
                               .unit = "мс"});
}

Setting& addTCPPort(Page& page, Place place) {
    return page.add(NumberEdit{.name = "edtTCPPort",
                               .caption = "Порт TCP:",
                               .place = std::move(place),
                               .least = 1,
                               .most = 65535,
                               .hint = "Значение TCP порта"});
}

Setting& addProtocolType(Page& page) {
    return page.add(DropDownList{"cbProtocolType",
                                 "Протокол обмена:",
                                 "ProtocolType",
                                 {"Стандартный", "Протокол ККТ 2.0", "Протокол ККТ 3.0"}});
}

}  // namespace talvex
