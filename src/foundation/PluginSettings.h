// The settings of one plug-in, as they stood when this was made. A value that is missing or of
// another type leaves the plug-in's own as it was.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/SettingsStore.h"

namespace talvex {

class PluginSettings {
  public:
    PluginSettings() = default;                        // to write into
    explicit PluginSettings(std::string_view plugin);  // what goes wrong is logged
    PluginSettings(const SettingsKey& root, std::string_view plugin);

    void read(std::string_view name, bool& value) const;
    void read(std::string_view name, std::int32_t& value) const;
    void read(std::string_view name, std::string& value) const;

    void write(std::string_view name, bool value) { write(name, std::int32_t{value}); }
    void write(std::string_view name, std::int32_t value);
    void write(std::string_view name, const std::string& value);
    // What was written; failures are exceptions. The second is for a change that is under way.
    void save(std::string_view plugin) const;
    void save(SettingsKey& root, std::string_view plugin) const;

  private:
    static std::string place(std::string_view plugin);  // in the settings store
    template <class Type>
    void take(std::string_view name, Type& value) const;

    SettingsKey values_;
};

}  // namespace talvex
