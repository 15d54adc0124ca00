#include "dialogs/Windows.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>
#include <string>

namespace talvex {

// Each stands in the folder of its family.
using ShowWindow = void(Driver& driver, QWidget* owner);
ShowWindow ShowParams, ShowDevicesDlg, ShowExchangeParams, ShowFindDlg, ShowFindDlgTCP,
    ShowPropertyPage, ShowService, ShowTables, ShowAbout;

namespace {

struct Row {
    std::string_view name;
    ShowWindow* show;
};

// Name the function to build a window in.
constexpr Row windows[] = {
    {"Properties", ShowPropertyPage}, {"Tables", ShowTables},
    {"AdditionalParams", ShowParams}, {"About", ShowAbout},
    {"Devices", ShowDevicesDlg},      {"ExchangeParams", ShowExchangeParams},
    {"FindDevice", ShowFindDlg},      {"FindDeviceTCP", ShowFindDlgTCP},
    {"Service", ShowService},
};

ShowWindow* find(std::string_view name) {
    const auto row = std::find_if(std::begin(windows), std::end(windows),
                                  [&](const Row& row) { return row.name == name; });
    return row == std::end(windows) ? nullptr : row->show;
}

}  // namespace

bool hasWindow(std::string_view name) { return find(name) != nullptr; }

std::vector<std::string_view> builtWindows() {
    std::vector<std::string_view> names;
    for (const Row& row : windows)
        if (row.show) names.push_back(row.name);
    return names;
}

void showWindow(std::string_view name, Driver& driver, QWidget* owner) {
    ShowWindow* const show = find(name);
    if (!show) throw std::runtime_error("window " + std::string(name) + " is not built yet");
    show(driver, owner);
}

}  // namespace talvex
