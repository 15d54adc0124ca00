// What 1C:Enterprise learns of the driver before there is a device.
#pragma once

#include <string>

#include "onec/standards/NamedSettings.h"

namespace talvex::description {

template <Standard1C standard>
bool GetDescription(std::string& Name, std::string& Description, std::string& EquipmentType,
                    int& InterfaceRevision, bool& IntegrationLibrary, bool& MainDriverInstalled,
                    std::string& DownloadURL);

// The maker's page, or what the settings name in its place.
std::string GetDownloadURL();

// At which a new register is looked for in the shop's network, unless the settings name another.
std::string GetDefaultIPAddress();

// In which language the texts of all objects are, as of now: Russian for 0, else English.
void SetLang(int LangID);

}  // namespace talvex::description
