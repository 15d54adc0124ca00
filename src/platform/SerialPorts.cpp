// The port map, in both directions.

#include <fmt/format.h>
#include <libserialport.h>

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <map>
#include <optional>
#include <set>

#include "platform/SerialLine.h"
#include "platform/SettingsStore.h"

namespace talvex {

namespace {

constexpr int highestNumber = 256;

// What the settings say, the user's own before the machine's.
class NamedDevices {
  public:
    NamedDevices() {
        for (const SettingsRoot root : {SettingsRoot::User, SettingsRoot::Machine}) try {
                const SettingsKey tree = readSettings(root);
                const SettingsKey* map = tree.find("SOFTWARE\\Veltaria\\Talvex\\SerialPorts");
                if (map) maps_.push_back(*map);
            } catch (const std::exception&) {
                // An unreadable map leaves the fixed rule.
            }
    }
    std::optional<std::string> find(int comNumber) const {
        const std::string name = fmt::format("COM{}", comNumber);
        for (const SettingsKey& map : maps_)
            if (auto device = map.get<std::string>(name)) return device;
        return std::nullopt;
    }

  private:
    std::vector<SettingsKey> maps_;
};

std::string deviceByRule(int comNumber) {
    if (comNumber > 64) return fmt::format("/dev/ttyACM{}", comNumber - 65);
    if (comNumber > 32) return fmt::format("/dev/ttyUSB{}", comNumber - 33);
    return fmt::format("/dev/ttyS{}", comNumber - 1);
}

// Different paths may lead to one device: udev keeps links to it that survive replugging.
std::string realPath(const std::string& device) {
    std::error_code error;
    const auto path = std::filesystem::canonical(device, error);
    return error ? std::string() : path.string();
}

std::map<std::string, SerialPort> systemPorts() {
    std::map<std::string, SerialPort> ports;
    sp_port** list = nullptr;
    if (sp_list_ports(&list) != SP_OK) return ports;
    for (sp_port** item = list; *item; ++item) {
        SerialPort port;
        if (const char* text = sp_get_port_description(*item)) port.description = text;
        sp_get_port_usb_vid_pid(*item, &port.usbVendor, &port.usbProduct);
        ports.emplace(realPath(sp_get_port_name(*item)), std::move(port));
    }
    sp_free_port_list(list);
    return ports;
}

}  // namespace

std::string serialDevice(int comNumber) {
    return NamedDevices().find(comNumber).value_or(deviceByRule(comNumber));
}

std::string serialDevice(std::string_view portName) {
    constexpr std::string_view path = "\\\\.\\", start = "COM";
    if (portName.starts_with(path)) portName.remove_prefix(path.size());
    if (!portName.starts_with(start)) return {};
    const char* end = portName.data() + portName.size();
    int number = 0;
    const auto [stop, error] = std::from_chars(portName.data() + start.size(), end, number);
    return error == std::errc() && stop == end ? serialDevice(number) : std::string();
}

std::vector<SerialPort> serialPorts() {
    const NamedDevices named;
    const auto system = systemPorts();
    std::vector<SerialPort> ports;
    std::set<std::string> listed;
    const auto add = [&](int number, const std::string& device, const std::string& path) {
        const auto known = system.find(path);
        SerialPort port = known == system.end() ? SerialPort() : known->second;
        port.comNumber = number;
        port.device = device;
        ports.push_back(std::move(port));
        listed.insert(path);
    };
    // Names from the settings first: a device that has one is not listed by the rule as well.
    for (int number = 1; number <= highestNumber; ++number)
        if (const auto device = named.find(number))
            if (const std::string path = realPath(*device); !path.empty())
                add(number, *device, path);
    for (int number = 1; number <= highestNumber; ++number) {
        const std::string device = deviceByRule(number);
        if (!named.find(number) && system.contains(device) && !listed.contains(device))
            add(number, device, device);
    }
    std::ranges::sort(ports, {}, &SerialPort::comNumber);
    return ports;
}

}  // namespace talvex
