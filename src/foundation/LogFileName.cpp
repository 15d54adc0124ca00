#include "foundation/LogFileName.h"

#include "platform/AppendFile.h"

namespace talvex {

std::string GetDefaultLogFileName() {
    const auto in = [](const Path& folder) {
        createFolder(folder / "Logs", Access::OwnerOnly);
        return folder / "Logs" / "Talvex.log";
    };
    const Path common = in(commonDataFolder());
    // The common folder often belongs to the administrator, and the log in it to another user.
    return AppendFile::mayOpen(common) ? common : in(userDataFolder());
}

}  // namespace talvex
