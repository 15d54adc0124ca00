/*
 * Turns port numbers into names to choose from, either counted up from 1 or taken from the ports
 * that the system reports.
 */
#include "link/DevicePorts.h"

#include <fmt/format.h>

#include "platform/SerialLine.h"

namespace talvex {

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

std::string TDevicePorts::GetSystemPortNames() {
    std::string text;
    // The last name ends with a line break too; without ports the text is empty.
    for (const TDevicePort& port : GetSystemPorts()) text += port.Name + "\r\n";
    return text;
}

}  // namespace talvex
