/*
 * Opens a window by its name: a constant table pairs names with the functions that show the
 * windows, showWindow calls the one that matches, and windowNames lists the same rows.
 */
#include "dialogs/Windows.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>
#include <string>

namespace talvex {

// Each stands in the folder of its family.
using ShowWindow = void(Driver& driver, QWidget* owner);
// Only declared here; each needs a definition with exactly this signature in this namespace, or
// the program does not link.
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

}  // namespace

std::vector<std::string_view> windowNames() {
    std::vector<std::string_view> names;
    for (const Row& row : windows) names.push_back(row.name);
    return names;
}

void showWindow(std::string_view name, Driver& driver, QWidget* owner) {
    const auto row = std::find_if(std::begin(windows), std::end(windows),
                                  [&](const Row& row) { return row.name == name; });
    // Names match exactly, including case: `tables` does not find `Tables`. runWindow catches the
    // exception and shows its text.
    if (row == std::end(windows))
        throw std::runtime_error("no window is called " + std::string(name));
    row->show(driver, owner);
}

}  // namespace talvex
