#include "dialogs/connection/LinkFields.h"
#include "foundation/Texts.h"
#include "link/PPPServiceSettings.h"
#include "link/ServiceManager.h"

namespace talvex {

namespace {

struct PPPService {
    TPPPServiceSettings FParams;
    std::string message;  // why there are no devices

    void read() {
        FParams = {};
        const Path file = TPPPServiceSettings::GetPPPServiceConfigFileName();
        if (GetServiceExecutablePath(PPPServiceName).empty()) {
            message = GetRes("Не найдена служба Ombrith");
        } else if (!std::filesystem::exists(file)) {
            message = GetRes("Файл конфигурации еще не создан");
        } else {
            message.clear();
            FParams.ReadFromFile(file);
        }
    }
};

}  // namespace

void TfmPPPParams(Page& page) {
    auto& service = page.own<PPPService>();
    Setting& port = page.add(DropDownList{"cbbComNumber", "COM порт:", "ComNumber", {}});
    Setting& plain = page.add(CheckBox{.name = "chkPlainTransferMode",
                                       .caption = "Простой протокол обмена",
                                       .place = "PlainTransferMode",
                                       .isNumber = true});
    Setting& timeout = addTimeout(page);
    QWidget* info = page.addNote("lblInfo", "Настройки на вкладке \"доп. параметры\" - \"PPP\"");
    QWidget* message = page.addNote("lblMessage", "");
    QWidget* endpoint = page.addNote("lblIPInfo", "");
    page.arrange(
        {{port.widget()}, {timeout.widget()}, {plain.widget()}, {info}, {message}, {endpoint}});

    const auto showEndpoint = [&page, &service, &port, endpoint] {
        const int tcpPort = service.FParams.GetTCPPortByComNumber(port.number());
        page.setNote(endpoint, port.value() ? "127.0.0.1:" + std::to_string(tcpPort) : "");
    };
    port.onChange(showEndpoint);
    page.keepIn([&service] { service.read(); }, [] {});
    page.onLoad([&page, &service, &port, message, showEndpoint] {
        page.setNote(message, service.message);
        std::vector<ListItem> items;
        for (const TPPPDevice& device : service.FParams.Devices)
            items.push_back({"COM" + std::to_string(device.ComNumber), device.ComNumber});
        port.setItems(items);
        if (!port.value() && !items.empty()) port.show(Variant(LONG{items.front().value}));
        showEndpoint();
    });
}

}  // namespace talvex
