// Typed settings in a tree of keys, one tree for each user and one for the machine. Readers get a
// copy of the whole tree as it stood; a change is made under a lock between processes and replaces
// the file whole, so nobody ever sees half of one. Names are found whatever their letter case.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "platform/Files.h"

namespace talvex {

enum class SettingsRoot {
    User,
    Machine,         // for the accounts in the group of its folder
    UserClasses,     // object classes that one user registered
    MachineClasses,  // those for everybody: readable by all users, so never a place for secrets
};

using SettingsValue = std::variant<std::int32_t, double, std::string, Bytes>;

struct IgnoringCase {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const;
};

struct SettingsKey {
    std::map<std::string, SettingsValue, IgnoringCase> values;
    std::map<std::string, SettingsKey, IgnoringCase> keys;

    // Paths are names joined by '\'; one at either end is ignored. Too many of them are refused.
    const SettingsKey* find(std::string_view path) const;
    SettingsKey& make(std::string_view path);
    bool remove(std::string_view path);  // with all that it holds

    // The value, or nothing when it is missing or of another type.
    template <class Type>
    std::optional<Type> get(std::string_view name) const {
        const auto found = values.find(name);
        if (found == values.end()) return std::nullopt;
        const Type* value = std::get_if<Type>(&found->second);
        return value ? std::optional<Type>(*value) : std::nullopt;
    }
};

// Both throw std::system_error or std::runtime_error with the file's name and the reason. A missing
// file is an empty tree; a damaged one is kept beside when a change replaces it, and so are classes
// that another account could have written. Root changes no file that another account may write,
// except for the machine's classes.
SettingsKey readSettings(SettingsRoot root, Source source = Source::Anybody);
void changeSettings(SettingsRoot root, const std::function<void(SettingsKey&)>& change);

}  // namespace talvex
