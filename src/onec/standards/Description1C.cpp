/*
 * Answers what 1C asks before any device exists. The name, type and interface revision are fixed
 * per standard and chosen at compile time, while the download and network addresses are looked up
 * in the settings store on each call, with a built-in default behind them.
 */
#include "onec/standards/Description1C.h"

#include <fmt/format.h>

#include "foundation/Catalogue.h"
#include "foundation/StorageRoot.h"

namespace talvex::description {

namespace {

// The default serves in two cases: when the store has no Param key, and when that key lacks the
// name.
std::string SettingOr(const char* name, const char* byDefault) {
    const SettingsKey store = readSettings(GetRegRootKey(GetStorageType()));
    const SettingsKey* settings = store.find(fmt::format("{}\\Param", settingsKey));
    return (settings ? settings->get<std::string>(name) : std::nullopt).value_or(byDefault);
}

struct Answer {
    const char *name, *description, *equipmentType;
    int revision;
};

constexpr Answer AnswerOf(Standard1C standard) {
    if (standard == Standard11) return {"Kelmor: Talvex", "Talvex", "ФискальныйРегистратор", 1005};
    if (standard == Standard17)
        return {"Kelmor: Talvex с передачей данных в ОФД", "Talvex с передачей данных в ОФД", "ККТ",
                2001};
    // Whatever is neither 1.1 nor 1.7 ends up here. Only 2.2 is instantiated below, as the 3.x
    // driver builds its description itself.
    return {"Kelmor: Talvex с передачей данных в ОФД v2.2", "Talvex с передачей данных в ОФД 2.2",
            "ККТ", 2002};
}

}  // namespace

std::string GetDownloadURL() { return SettingOr("DownloadURL", "https://kelmor.invalid/talvex/"); }
std::string GetDefaultIPAddress() { return SettingOr("DefaultIPAddress", "192.168.1.100"); }

template <Standard1C standard>
bool GetDescription(std::string& Name, std::string& Description, std::string& EquipmentType,
                    int& InterfaceRevision, bool& IntegrationLibrary, bool& MainDriverInstalled,
                    std::string& DownloadURL) {
    constexpr Answer answer = AnswerOf(standard);
    Name = answer.name;
    Description = answer.description;
    EquipmentType = answer.equipmentType;
    InterfaceRevision = answer.revision;
    IntegrationLibrary = MainDriverInstalled = true;
    DownloadURL = GetDownloadURL();
    return true;
}

// The template's body is known only in this source file, so a standard without a line here would
// fail to link.
template decltype(GetDescription<Standard11>) GetDescription<Standard11>;
template decltype(GetDescription<Standard17>) GetDescription<Standard17>;
template decltype(GetDescription<Standard22>) GetDescription<Standard22>;

void SetLang(int LangID) { SetCustomTranslationLanguage(LangID ? "EN" : "RU"); }

}  // namespace talvex::description
