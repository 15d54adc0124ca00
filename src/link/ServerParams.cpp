#include "link/ServerParams.h"

#include "foundation/IniFile.h"

namespace talvex {

namespace {

constexpr std::string_view settings = "settings";

}  // namespace

void TServerParamsRec::Read(const Path& name) {
    const IniFile file = IniFile::Load(name);
    Port = file.ReadInteger(settings, "ServerPort", 1080);
    Log = file.ReadBool(settings, "Log", false);
    LogEx = file.ReadBool(settings, "LogEx", false);
    LogFileName = file.ReadString(settings, "LogFile").value_or("Log.txt");
}

void TServerParamsRec::Save(const Path& name) const {
    IniFile file = IniFile::Load(name);
    file.EraseSection(settings);
    file.WriteString(settings, "ServerPort", std::to_string(Port));
    file.WriteString(settings, "Log", Log ? "1" : "0");
    file.WriteString(settings, "LogEx", LogEx ? "1" : "0");
    file.WriteString(settings, "LogFile", LogFileName);
    file.Save(name, Access::Everyone);  // the service may run as another user
}

}  // namespace talvex
