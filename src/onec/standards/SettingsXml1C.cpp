#include "onec/standards/SettingsXml1C.h"

#include <fmt/format.h>

#include "foundation/Texts.h"
#include "foundation/Vocabulary.h"
#include "foundation/Xml.h"

namespace talvex {

namespace {

void Set(pugi::xml_node element, const char* attribute, std::string_view value) {
    element.append_attribute(attribute).set_value(std::string(value).c_str());
}

void Add(pugi::xml_node group, const Setting1C& setting) {
    const std::string caption = GetRes(setting.Caption);
    pugi::xml_node element = group.append_child("Parameter");
    Set(element, "Name", setting.Name);
    Set(element, "Caption", caption);
    Set(element, "Description", caption);
    Set(element, "TypeValue", setting.TypeValue);
    Set(element, "ReadOnly", "False");
    if (!setting.DefaultValue.empty()) Set(element, "DefaultValue", setting.DefaultValue);
    if (setting.ChoiceList.empty()) return;
    pugi::xml_node list = element.append_child("ChoiceList");
    for (const Choice1C& choice : setting.ChoiceList) {
        pugi::xml_node item = list.append_child("Item");
        Set(item, "Value", choice.Value);
        item.text().set(choice.Name.c_str());
    }
}

std::vector<Choice1C> ProtocolTypes(bool withThird) {
    std::vector<Choice1C> types = {{"0", GetRes("Стандартный")}, {"1", GetRes("Протокол ККТ 2.0")}};
    if (withThird) types.push_back({"2", GetRes("Протокол ККТ 3.0")});
    return types;
}

std::vector<Choice1C> Ports() {
    constexpr int last = 256;
    std::vector<Choice1C> ports;
    for (int port = 1; port <= last; ++port)
        ports.push_back({std::to_string(port), fmt::format("COM{}", port)});
    return ports;
}

std::vector<Choice1C> Speeds() {
    std::vector<Choice1C> speeds;
    for (int i = 0; !BaudRateToStr(i).empty(); ++i) {
        const std::string speed(BaudRateToStr(i));
        speeds.push_back({speed, speed});
    }
    return speeds;
}

}  // namespace

std::string SettingsXml(const std::vector<SettingsPage1C>& pages) {
    pugi::xml_document document;
    pugi::xml_node root = document.append_child("Settings");
    for (const SettingsPage1C& page : pages) {
        pugi::xml_node pageElement = root.append_child("Page");
        Set(pageElement, "Caption", GetRes(page.Caption));
        for (const SettingsGroup1C& group : page.Groups) {
            pugi::xml_node element = pageElement.append_child("Group");
            Set(element, "Caption", GetRes(group.Caption));
            for (const Setting1C& setting : group.Items) Add(element, setting);
        }
    }
    return XmlText(document);
}

SettingsPage1C ConnectionPage(const ConnectionDefaults1C& defaults) {
    const std::vector<Choice1C> types = {{"0", "Локально"},      {"1", "TCP (Zorkan)"},
                                         {"2", "DCOM (Zorkan)"}, {"3", "Escape"},
                                         {"5", "Эмулятор"},      {"6", "TCP socket"}};
    return Page1C(
        "Параметры связи",
        {
            {"ConnectionType", "Тип подключения", "Number", "0", types},
            {"ProtocolType", "Тип протокола", "Number", std::to_string(defaults.ProtocolType),
             ProtocolTypes(defaults.ProtocolType == 2)},
            {"Port", "Порт", "Number", "1", Ports()},
            {"Baudrate", "Скорость", "Number", "115200", Speeds()},
            {"Timeout", "Таймаут", "Number", std::to_string(defaults.Timeout)},
            {"ComputerName", "Имя компьютера", "String"},
            {"IPAddress", "IP адрес", "String", defaults.IPAddress},
            {"TCPPort", "TCP порт", "Number", std::to_string(defaults.TCPPort)},
        });
}

std::string ActionsXml(std::span<const Action1C> actions) {
    pugi::xml_document document;
    pugi::xml_node root = document.append_child("Actions");
    for (const Action1C& action : actions) {
        pugi::xml_node element = root.append_child("Action");
        Set(element, "Name", action.Name);
        Set(element, "Caption", GetRes(action.Caption));
    }
    return XmlText(document);
}

}  // namespace talvex
