#include "platform/SettingsStore.h"

#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <mutex>
#include <nlohmann/json.hpp>
#include <stdexcept>
#include <system_error>

#include "platform/Files.h"
#include "platform/NamedLock.h"

namespace talvex {

namespace {

using Json = nlohmann::ordered_json;

// In the file a key is an object whose name ends in '\', which no value's name does.
constexpr char keyMark = '\\';

constexpr int deepest = 200;  // keys within keys: the stack has an end

Path fileOf(SettingsRoot root) {
    switch (root) {
        case SettingsRoot::User:
            return userDataFolder() / "settings.json";
        case SettingsRoot::Machine:
            return commonDataFolder() / "settings.json";
        case SettingsRoot::UserClasses:
            return userDataFolder() / "classes.json";
        case SettingsRoot::MachineClasses:
            return commonDataFolder() / "classes.json";
    }
    throw std::logic_error("unknown settings root");
}

Access accessTo(SettingsRoot root) {
    switch (root) {
        case SettingsRoot::Machine:
            return Access::FolderGroup;
        case SettingsRoot::MachineClasses:
            return Access::Everyone;
        default:
            return Access::OwnerOnly;
    }
}

Json toJson(const SettingsKey& key) {
    struct Writer {
        Json operator()(std::int32_t value) const { return value; }
        Json operator()(double value) const { return value; }
        Json operator()(const std::string& value) const { return value; }
        Json operator()(const Bytes& value) const { return value; }  // an array of numbers
    };
    Json json = Json::object();
    for (const auto& [name, value] : key.values) json[name] = std::visit(Writer{}, value);
    for (const auto& [name, child] : key.keys) json[name + keyMark] = toJson(child);
    return json;
}

Source sourceOf(SettingsRoot root) {
    const bool isOfClasses =
        root == SettingsRoot::UserClasses || root == SettingsRoot::MachineClasses;
    return isOfClasses ? Source::Trusted : Source::Anybody;
}

// Values of a kind that this store never writes are left out.
SettingsKey fromJson(const Json& json) {
    SettingsKey key;
    for (const auto& [name, value] : json.items()) {
        if (value.is_object() && name.ends_with(keyMark)) {
            key.keys.emplace(name.substr(0, name.size() - 1), fromJson(value));
        } else if (value.is_number_integer()) {
            key.values.emplace(name, static_cast<std::int32_t>(value.get<std::int64_t>()));
        } else if (value.is_number_float()) {
            key.values.emplace(name, value.get<double>());
        } else if (value.is_string()) {
            key.values.emplace(name, value.get<std::string>());
        } else if (value.is_array() && std::all_of(value.begin(), value.end(), [](const Json& n) {
                       return n.is_number_unsigned() && n.get<std::uint64_t>() < 256;
                   })) {
            key.values.emplace(name, value.get<Bytes>());
        }
    }
    return key;
}

SettingsKey readTree(const Path& file, Source source) {
    const auto data = readFileIfAny(file, source);
    if (!data) return {};
    bool isTooDeep = false;
    const auto measure = [&](int depth, Json::parse_event_t, const Json&) {
        isTooDeep |= depth > 2 * deepest;
        return !isTooDeep;
    };
    const Json json = Json::parse(*data, measure, false);
    if (!json.is_object() || isTooDeep)
        throw std::runtime_error(fmt::format("{}: damaged settings file", file.string()));
    return fromJson(json);
}

std::string_view withoutMarks(std::string_view path) {
    while (path.starts_with(keyMark)) path.remove_prefix(1);
    while (path.ends_with(keyMark)) path.remove_suffix(1);
    return path;
}

// The trees that this thread is changing right now: a change or a look within a change is one of
// the same tree, or it would be lost when the outer one replaces the file.
thread_local std::array<SettingsKey*, 4> openTrees;

SettingsKey*& openTree(SettingsRoot root) { return openTrees[static_cast<std::size_t>(root)]; }

}  // namespace

bool IgnoringCase::operator()(std::string_view a, std::string_view b) const {
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; };
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                        [&](char x, char y) { return lower(x) < lower(y); });
}

const SettingsKey* SettingsKey::find(std::string_view path) const {
    path = withoutMarks(path);
    if (path.empty()) return this;
    const auto end = std::min(path.find(keyMark), path.size());
    const auto child = keys.find(path.substr(0, end));
    return child == keys.end() ? nullptr : child->second.find(path.substr(end));
}

SettingsKey& SettingsKey::make(std::string_view path) {
    if (std::ranges::count(path, keyMark) > deepest)
        throw std::runtime_error("the setting's name has too many parts");
    SettingsKey* key = this;
    while (!(path = withoutMarks(path)).empty()) {
        const auto end = std::min(path.find(keyMark), path.size());
        key = &key->keys.try_emplace(std::string(path.substr(0, end))).first->second;
        path.remove_prefix(end);
    }
    return *key;
}

bool SettingsKey::remove(std::string_view path) {
    path = withoutMarks(path);
    const auto end = std::min(path.find(keyMark), path.size());
    const auto child = keys.find(path.substr(0, end));
    if (child == keys.end()) return false;
    if (end < path.size()) return child->second.remove(path.substr(end));
    keys.erase(child);
    return true;
}

SettingsKey readSettings(SettingsRoot root, Source source) {
    const SettingsKey* open = openTree(root);
    return open ? *open : readTree(fileOf(root), std::max(source, sourceOf(root)));
}

void changeSettings(SettingsRoot root, const std::function<void(SettingsKey&)>& change) {
    if (SettingsKey* open = openTree(root)) return change(*open);
    const Path file = fileOf(root);
    NamedLock lock = NamedLock::besideFile(file);
    constexpr std::chrono::seconds longestWait(10);  // whoever changes settings takes moments
    if (!lock.lockFor(longestWait))
        throw std::runtime_error(
            fmt::format("{}: another program keeps the file locked", file.string()));
    const std::lock_guard guard(lock, std::adopt_lock);

    // Everybody trusts what root has written, so he takes over nothing that others may have
    // written, not even into a copy. The machine's classes he must be able to register anew.
    const bool vouches = geteuid() == 0 && root != SettingsRoot::MachineClasses;
    const Source source = vouches ? Source::Trusted : Source::Anybody;
    SettingsKey tree;
    try {
        tree = readTree(file, std::max(source, sourceOf(root)));
    } catch (const std::system_error&) {
        throw;
    } catch (const std::runtime_error&) {
        replaceFile(file.string() + ".damaged", readFile(file, source), accessTo(root));
    }
    openTree(root) = &tree;
    try {
        change(tree);
    } catch (...) {
        openTree(root) = nullptr;
        throw;
    }
    openTree(root) = nullptr;
    const std::string text =
        toJson(tree).dump(2, ' ', false, nlohmann::json::error_handler_t::replace) + "\n";
    replaceFile(file, bytesOf(text), accessTo(root));
}

}  // namespace talvex
