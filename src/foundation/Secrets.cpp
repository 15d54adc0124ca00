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
        case StoredKey::UpdateServiceKey:
            return "UpdateServiceKey";
        case StoredKey::UpdateServiceVector:
            return "UpdateServiceVector";
        case StoredKey::RoutineKey:
            return "RoutineKey";
        case StoredKey::RoutineVector:
            return "RoutineVector";
    }
    throw std::logic_error("unknown key");
}

std::string keysPlace() { return fmt::format("{}\\Keys", settingsKey); }

Bytes randomKey() {
    Bytes key(keyLength);
    if (RAND_bytes(key.data(), keyLength) != 1) throw std::runtime_error("no random bytes");
    return key;
}

}  // namespace

Bytes ReadStoredKey(StoredKey key) {
    const std::string name(nameOf(key));
    const SettingsKey root = readSettings(GetRegRootKey(GetStorageType()));
    const SettingsKey* keys = root.find(keysPlace());
    if (!keys || !keys->values.contains(name))
        throw std::runtime_error(fmt::format("{}\\{} is missing", keysPlace(), name));
    const Bytes value = keys->get<Bytes>(name).value_or(Bytes());
    const bool isZero = std::count(value.begin(), value.end(), 0) == std::ssize(value);
    if (value.size() != keyLength || isZero)
        throw std::runtime_error(fmt::format("{}\\{} is not a key of 16 bytes", keysPlace(), name));
    return value;
}

Bytes MakeStoredKey(StoredKey key) {
    const SettingsRoot root = GetRegRootKey(GetStorageType());
    const auto isMissing = [&](const SettingsKey& settings) {
        const SettingsKey* keys = settings.find(keysPlace());
        return !keys || !keys->values.contains(nameOf(key));
    };
    if (isMissing(readSettings(root)))
        changeSettings(root, [&](SettingsKey& settings) {
            // Another process may have been first.
            if (isMissing(settings))
                settings.make(keysPlace()).values[std::string(nameOf(key))] = randomKey();
        });
    return ReadStoredKey(key);
}

}  // namespace talvex
