// Lists of serial ports for people to choose from: all names there can be, or the ports that this
// computer has. Any thread may call them.
#pragma once

#include <string>
#include <vector>

namespace talvex {

struct TDevicePort {
    std::string Name;
    int Number = 0;
};

class TDevicePorts {
  public:
    static std::vector<TDevicePort> GetPorts() { return GetDefaultPorts(256); }
    static std::vector<TDevicePort> GetDefaultPorts(int count);  // "COM 1" and on, with the blank
    static std::vector<TDevicePort> GetSystemPorts();            // "COM3" and such, by number

    static std::string GetSystemPortNames();  // a name a line
};

}  // namespace talvex
