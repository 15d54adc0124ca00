#include "plugins/PluginSettings.h"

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
        const SettingsKey root = readSettings(GetRegRootKey(GetStorageType()));
        if (const SettingsKey* key = root.find(fmt::format("{}\\{}", settingsKey, plugin)))
            values_ = *key;
    } catch (const std::exception& error) {
        logFailure(error.what());
    }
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

}  // namespace talvex
