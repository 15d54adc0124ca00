// The register's time zones: their names, and the one that it keeps in its settings.
#pragma once

#include <string>

#include "dialogs/frame/Driver.h"

namespace talvex {

std::string TimeZoneName(int number);  // for people; "" for one that there is not
int SystemTimeZone();                  // 0 when the register has none for it

// Both talk to the register as its system administrator; what the host has set stays.
int GetKKTTimeZone(Driver& driver);  // -1 when it cannot be read
bool SetKKTTimeZone(Driver& driver, int number);

}  // namespace talvex
