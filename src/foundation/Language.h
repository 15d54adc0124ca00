// The language in which people read the driver's texts: "RU" or "EN". Any thread may call.
#pragma once

#include <string>
#include <string_view>

#include "platform/Files.h"

namespace talvex {

Path GetLanguageParamsFileName();
const std::string& GetLanguage();         // as it was when the process first asked
void SetLanguage(std::string_view lang);  // for processes that start from now on

std::string ReadLanguage();  // what the settings file says now

}  // namespace talvex
