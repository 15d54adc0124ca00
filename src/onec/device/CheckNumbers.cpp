/*
 * Keeps one counter per register in the settings, as a value named by its serial number under a
 * common key. A failure of the store is logged and goes no further, so it does not stop the
 * document being numbered.
 */
#include "onec/device/CheckNumbers.h"

#include <fmt/format.h>

#include "foundation/Log.h"
#include "platform/SettingsStore.h"

namespace talvex {

namespace {

constexpr std::string_view counters = "SOFTWARE\\Veltaria\\Talvex\\Params1C";
constexpr int lastNumber = 9999;

}  // namespace

int ReadCheckNumber(const std::string& serialNumber) try {
    const SettingsKey store = readSettings(SettingsRoot::User);
    const SettingsKey* key = store.find(counters);
    const int number = key ? key->get<std::int32_t>(serialNumber).value_or(1) : 1;
    // The count starts over here: WriteCheckNumber stores what it gets, and a stored 10000 is read
    // back as 1.
    return number < 1 || number > lastNumber ? 1 : number;
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, fmt::format("Ошибка чтения параметров: {}", error.what()));
    return 1;
}

void WriteCheckNumber(const std::string& serialNumber, int number) try {
    changeSettings(SettingsRoot::User, [&](SettingsKey& store) {
        store.make(counters).values.insert_or_assign(serialNumber, number);
    });
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, fmt::format("Ошибка записи параметров: {}", error.what()));
}

}  // namespace talvex
