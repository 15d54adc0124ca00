#include "foundation/Secrets.h"

#include <fmt/format.h>
#include <openssl/rand.h>

#include <algorithm>
#include <stdexcept>
#include <string_view>

#include "foundation/BinUtils.h"
#include "foundation/StorageRoot.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

constexpr std::size_t keyLength = 16;

// In the order of StoredKey.
constexpr std::string_view names[] = {"SettingsPassword", "AuthorizationFile",
                                      "UpdateServiceKey", "UpdateServiceVector",
                                      "RoutineKey",       "RoutineVector"};

std::string_view nameOf(StoredKey key) { return names[static_cast<std::size_t>(key)]; }

Bytes keyIn(const SettingsValue& value) {
    if (const auto* bytes = std::get_if<Bytes>(&value)) return *bytes;
    const auto* text = std::get_if<std::string>(&value);
    const Bytes key = text ? HexToStr(*text) : Bytes();
    return text && compareIgnoringCase(StrToHex2(key), *text) == 0 ? key : Bytes();
}

Bytes randomKey() {
    Bytes key(keyLength);
    if (RAND_bytes(key.data(), keyLength) != 1) throw std::runtime_error("no random bytes");
    return key;
}

}  // namespace

Bytes ReadStoredKey(StoredKey key) {
    const std::string_view name = nameOf(key);
    const SettingsKey root = readSettings(GetRegRootKey(GetStorageType()));
    const SettingsKey* keys = root.find(keysPlace);
    if (!keys || !keys->values.contains(name))
        throw std::runtime_error(fmt::format("{}\\{} is missing", keysPlace, name));
    const Bytes value = keyIn(keys->values.find(name)->second);
    const bool isZero = std::count(value.begin(), value.end(), 0) == std::ssize(value);
    if (value.size() != keyLength || isZero)
        throw std::runtime_error(fmt::format("{}\\{} is not a key of 16 bytes", keysPlace, name));
    return value;
}

void CheckStoredKey(std::string_view name) {
    for (std::size_t i = 0; i < std::size(names); ++i)
        if (compareIgnoringCase(names[i], name) == 0) ReadStoredKey(static_cast<StoredKey>(i));
}

Bytes MakeStoredKey(StoredKey key) {
    const SettingsRoot root = GetRegRootKey(GetStorageType());
    const auto isMissing = [&](const SettingsKey& settings) {
        const SettingsKey* keys = settings.find(keysPlace);
        return !keys || !keys->values.contains(nameOf(key));
    };
    if (isMissing(readSettings(root)))
        changeSettings(root, [&](SettingsKey& settings) {
            // Another process may have been first.
            if (isMissing(settings))
                settings.make(keysPlace).values[std::string(nameOf(key))] = randomKey();
        });
    return ReadStoredKey(key);
}

}  // namespace talvex
