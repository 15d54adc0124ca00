// The passwords and keys that the driver brings along, all in one place.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/Bytes.h"

namespace talvex {

// As registers leave the factory, until the register or Models.xml says otherwise.
inline constexpr std::int32_t DefaultOperatorPassword = 1;
inline constexpr std::int32_t DefaultTaxPassword = 1;
inline constexpr std::int32_t DefaultSysPassword = 30;

// Keys are values of the settings, 16 bytes each or a text of their 32 hexadecimal digits: whoever
// may read the settings can decrypt what belongs to them.
inline constexpr std::string_view keysPlace = "SOFTWARE\\Veltaria\\Talvex\\Keys";
enum class StoredKey {
    // The driver's own. Files of another installation are understood once its values are entered.
    SettingsPassword,
    AuthorizationFile,
    // Those of peers, which have to be entered.
    UpdateServiceKey,
    UpdateServiceVector,
    RoutineKey,
    RoutineVector,
};

// Throws, naming the value, when it is missing or no key: of another length, or all zero.
Bytes ReadStoredKey(StoredKey key);
void CheckStoredKey(std::string_view name);  // the same; a name that no key has is no matter

// For what the driver itself is going to decrypt: a missing key is made of random bytes.
Bytes MakeStoredKey(StoredKey key);

}  // namespace talvex
