// The passwords and keys that the driver brings along, all in one place.
#pragma once

#include <cstdint>

#include "platform/Bytes.h"

namespace talvex {

// As registers leave the factory, until the register or Models.xml says otherwise.
inline constexpr std::int32_t DefaultOperatorPassword = 1;
inline constexpr std::int32_t DefaultTaxPassword = 1;
inline constexpr std::int32_t DefaultSysPassword = 30;

// Keys are values of the user's settings under SOFTWARE\Veltaria\Talvex\Keys, 16 bytes each. One
// that is missing is made of random bytes when it is first needed. Files of another installation,
// the update service and the register's encryption are understood once their values are entered
// there.
enum class StoredKey {
    SettingsPassword,
    AuthorizationFile,
    UpdateServiceVector,
    RoutineKey,
    RoutineVector,
};

// Throws when the value is no key: of another length, or all zero.
Bytes ReadStoredKey(StoredKey key);

}  // namespace talvex
