#include "foundation/PluginSettings.h"

#include <fmt/format.h>

#include "foundation/Log.h"
#include "foundation/StorageRoot.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

void logFailure(std::string_view reason) {
    Logger().Write(LogLevel::Error, GetRes(text::ReadParamsFailed).append(reason));
}

}  // namespace

PluginSettings::PluginSettings(std::string_view plugin) {
    try {
        *this = {readSettings(GetRegRootKey(GetStorageType())), plugin};
    } catch (const std::exception& error) {
        logFailure(error.what());
    }
}

PluginSettings::PluginSettings(const SettingsKey& root, std::string_view plugin) {
    if (const SettingsKey* key = root.find(place(plugin))) values_ = *key;
}

std::string PluginSettings::place(std::string_view plugin) {
    return fmt::format("{}\\{}", settingsKey, plugin);
}

template <class Type>
void PluginSettings::take(std::string_view name, Type& value) const {
    if (const auto stored = values_.get<Type>(name)) {
        value = *stored;
    } else if (values_.values.contains(name)) {
        logFailure(name);
    }
}

void PluginSettings::read(std::string_view name, std::int32_t& value) const { take(name, value); }
void PluginSettings::read(std::string_view name, std::string& value) const { take(name, value); }

void PluginSettings::read(std::string_view name, bool& value) const {
    std::int32_t number = value;
    take(name, number);
    value = number != 0;
}

void PluginSettings::write(std::string_view name, std::int32_t value) {
    values_.values.insert_or_assign(std::string(name), value);
}
void PluginSettings::write(std::string_view name, const std::string& value) {
    values_.values.insert_or_assign(std::string(name), value);
}

void PluginSettings::save(std::string_view plugin) const {
    changeSettings(GetRegRootKey(GetStorageType()), [&](SettingsKey& root) { save(root, plugin); });
}

void PluginSettings::save(SettingsKey& root, std::string_view plugin) const {
    auto& stored = root.make(place(plugin)).values;
    for (const auto& [name, value] : values_.values) stored.insert_or_assign(name, value);
}

}  // namespace talvex
