// Texts for what a register reports of itself by number.
#pragma once

#include <string>

namespace talvex {

std::string GetAdvancedModeDescription(int mode);
std::string GetDeviceCodeDescription(int code);
std::string GetLanguageName(int language);

}  // namespace talvex
