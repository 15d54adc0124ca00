#include "foundation/Language.h"

#include "foundation/IniFile.h"
#include "foundation/Log.h"

namespace talvex {

Path GetLanguageParamsFileName() { return userDataFolder() / "locale.ini"; }

const std::string& GetLanguage() {
    static const auto& language = *new std::string(ReadLanguage());
    return language;
}

void SetLanguage(std::string_view lang) {
    IniFile file;  // anew: in a cashier's home, root would make his own whatever stood in there
    file.WriteString("Locale", "Lang", lang);
    file.Save(GetLanguageParamsFileName());
}

std::string ReadLanguage() try {
    const auto lang = IniFile::Load(GetLanguageParamsFileName()).ReadString("Locale", "Lang");
    return lang == "EN" ? "EN" : "RU";
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, error.what());
    return "RU";
}

}  // namespace talvex
