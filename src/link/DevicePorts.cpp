#include "link/DevicePorts.h"

#include <fmt/format.h>

#include "platform/SerialLine.h"

namespace talvex {

namespace {

std::string lines(const std::vector<TDevicePort>& ports) {
    std::string text;
    for (const TDevicePort& port : ports) text += port.Name + "\r\n";
    return text;
}

}  // namespace

std::vector<TDevicePort> TDevicePorts::GetDefaultPorts(int count) {
    std::vector<TDevicePort> ports;
    for (int number = 1; number <= count; ++number)
        ports.push_back({fmt::format("COM {}", number), number});
    return ports;
}

std::vector<TDevicePort> TDevicePorts::GetSystemPorts() {
    std::vector<TDevicePort> ports;
    for (const SerialPort& port : serialPorts())
        ports.push_back({fmt::format("COM{}", port.comNumber), port.comNumber});
    return ports;
}

std::string TDevicePorts::GetPortNames() { return lines(GetPorts()); }

std::string TDevicePorts::GetSystemPortNames() { return lines(GetSystemPorts()); }

}  // namespace talvex
