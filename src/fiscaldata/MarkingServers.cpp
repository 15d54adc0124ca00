/*
 * Finds the host and port of an operator's marking server and logs both. The port comes from the
 * table below, the host from the settings, which are looked up only for an operator in that table.
 */
#include "fiscaldata/MarkingServers.h"

#include <fmt/format.h>

#include "foundation/Log.h"
#include "foundation/StorageRoot.h"
#include "foundation/Text.h"
#include "platform/SettingsStore.h"

namespace talvex {

namespace {

struct Operator {
    std::string_view inn;
    int port;
};

constexpr Operator operators[] = {
    {"7728699517", 7797},  {"7709364346", 7788}, {"9715260691", 21102}, {"7704211201", 8777},
    {"6658497833", 7778},  {"4029017981", 7777}, {"7841465198", 7000},  {"7605016030", 7777},
    {"7704358518", 54321}, {"5902034504", 9996}, {"7729642175", 5555},  {"2310031475", 7005},
    {"7713076301", 8765},
};

// A missing key and a missing value both give an empty host.
std::string hostOf(std::string_view inn) {
    const SettingsKey settings = readSettings(GetRegRootKey(GetStorageType()));
    const SettingsKey* hosts = settings.find(fmt::format("{}\\MarkingServers", settingsKey));
    return hosts ? hosts->get<std::string>(inn).value_or("") : "";
}

}  // namespace

MarkingServer GetServerKMParams(std::string_view inn) {
    const auto log = [](const std::string& line) { Logger().Write(LogLevel::Debug, line); };
    log(fmt::format("Обновление параметров сервера КМ для ИНН ОФД {}", inn));
    MarkingServer server;
    // An unknown number leaves the host empty and the port 0, while a known operator without a
    // host still gets its port. Spaces around the caller's number don't matter, since the table's
    // own spelling names the setting.
    for (const Operator& known : operators)
        if (known.inn == trim(inn)) server = {hostOf(known.inn), known.port};
    log("ServerKM: " + server.Host);
    log(fmt::format("PortKM: {}", server.Port));
    return server;
}

}  // namespace talvex
