// The windows that the driver has, by name: those that a host opens (nameOf(DriverWindow)) and
// those that open from others.
#pragma once

#include <string_view>
#include <vector>

class QWidget;

namespace talvex {

class Driver;

std::vector<std::string_view> windowNames();

// Returns when the window is closed.
void showWindow(std::string_view name, Driver& driver, QWidget* owner = nullptr);

}  // namespace talvex
