// Class and interface IDs as text, "{00020400-0000-0000-C000-000000000046}".
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include <talvex/automation.h>

namespace talvex {

std::string guidToText(const GUID& guid);
std::optional<GUID> textToGuid(std::string_view text);
std::string newGuid();  // a random one

}  // namespace talvex
