#include "foundation/Secrets.h"

#include <fmt/format.h>
#include <openssl/rand.h>

#include <algorithm>
#include <stdexcept>

#include "foundation/StorageRoot.h"

namespace talvex {

namespace {

constexpr std::size_t keyLength = 16;

std::string_view nameOf(StoredKey key) {
    switch (key) {
        case StoredKey::SettingsPassword:
            return "SettingsPassword";
        case StoredKey::AuthorizationFile:
            return "AuthorizationFile";
        case StoredKey::UpdateServiceVector:
            return "UpdateServiceVector";
        case StoredKey::RoutineKey:
            return "RoutineKey";
        case StoredKey::RoutineVector:
            return "RoutineVector";
    }
    throw std::logic_error("unknown key");
}

Bytes randomKey() {
    Bytes key(keyLength);
    if (RAND_bytes(key.data(), keyLength) != 1) throw std::runtime_error("no random bytes");
    return key;
}

}  // namespace

Bytes ReadStoredKey(StoredKey key) {
    const std::string place = fmt::format("{}\\Keys", settingsKey);
    const std::string name(nameOf(key));
    // Always the user's tree: the key file stays readable when the storage type changes.
    const auto read = [&](const SettingsKey& root) {
        const SettingsKey* keys = root.find(place);
        return keys && keys->values.contains(name) ? keys->get<Bytes>(name).value_or(Bytes())
                                                   : std::optional<Bytes>();
    };
    auto value = read(readSettings(SettingsRoot::User));
    if (!value) {
        changeSettings(SettingsRoot::User, [&](SettingsKey& root) {
            value = read(root);  // another process may have been first
            if (!value) root.make(place).values[name] = *(value = randomKey());
        });
    }
    const bool isZero = std::count(value->begin(), value->end(), 0) == std::ssize(*value);
    if (value->size() != keyLength || isZero)
        throw std::runtime_error(fmt::format("{}\\{} is not a key of 16 bytes", place, name));
    return *value;
}

}  // namespace talvex
