// The windows that the driver has, by name: those that a host opens (nameOf(DriverWindow)) and
// those that open from others. One that is not built yet is missing, and the button for it is off.
#pragma once

#include <string_view>
#include <vector>

class QWidget;

namespace talvex {

class Driver;

bool hasWindow(std::string_view name);
std::vector<std::string_view> builtWindows();

// Returns when the window is closed.
void showWindow(std::string_view name, Driver& driver, QWidget* owner = nullptr);

}  // namespace talvex
