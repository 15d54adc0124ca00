// The documents from which 1C:Enterprise makes its form for a register: the settings with their
// captions, defaults and choices, and the actions that it offers besides. A standard's settings are
// a table:
//
//     SettingsXml({
//         Page1C("Настройка лога", {{"EnableLog", "Вести лог", "Boolean", "False"}}),
//     })
//
// Captions are translated here; defaults and choices stand as they are given.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "onec/device/Device1C.h"

namespace talvex {

struct Choice1C {
    std::string Value, Name;  // what is stored, and what is shown
};

struct Setting1C {
    std::string_view Name, Caption;
    std::string_view TypeValue;  // "Number", "String" or "Boolean"
    std::string DefaultValue = {};
    std::vector<Choice1C> ChoiceList = {};
};

struct SettingsGroup1C {
    std::string_view Caption;
    std::vector<Setting1C> Items;
};

struct SettingsPage1C {
    std::string_view Caption;
    std::vector<SettingsGroup1C> Groups;
};

// Most pages have one group, with the same caption.
inline SettingsPage1C Page1C(std::string_view caption, std::vector<Setting1C> items) {
    return {caption, {{caption, std::move(items)}}};
}

std::string SettingsXml(const std::vector<SettingsPage1C>& pages);

// The page on which all standards begin, each with defaults of its own.
struct ConnectionDefaults1C {
    int Timeout, TCPPort;
    std::string IPAddress = {};
    int ProtocolType = 0;  // the newest that is offered is this one, or else 2.0
};
SettingsPage1C ConnectionPage(const ConnectionDefaults1C& defaults);

// The password that registers leave the factory with.
inline constexpr const char* DefaultAdminPassword = "30";

struct Action1C {
    std::string_view Name, Caption;
    void (TDevice1C::*Execute)();
};

inline constexpr Action1C ReportActions[] = {
    {"TaxReport", "Отчет по налогам", &TDevice1C::PrintTaxReport},
    {"DepartmentReport", "Отчет по отделам", &TDevice1C::PrintDepartmentReport},
};

std::string ActionsXml(std::span<const Action1C> actions);

}  // namespace talvex
