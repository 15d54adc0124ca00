// The register commands that the driver knows, with the time-outs that a user may change. The file
// of changed time-outs is an INI file with a section for each command code. Time-outs may be read
// while the host changes them.
#pragma once

#include <string>
#include <vector>

#include "foundation/Shared.h"
#include "platform/Files.h"

namespace talvex {

struct TPrinterCommand {
    int Code;
    std::string Name;
    Shared<int> Timeout;  // ms
    int DefTimeout;
};

class TPrinterCommands {
  public:
    TPrinterCommands();

    int GetCount() const { return static_cast<int>(commands_.size()); }
    TPrinterCommand* GetItem(int index);  // null outside the list
    const TPrinterCommand* ItemByCode(int code) const;

    void SetTimeout(int milliseconds);  // of every command
    void SetDefTimeout();

    void LoadFromFile(const Path& file);  // a missing file changes nothing
    void SaveToFile(const Path& file) const;

    Shared<int> TimeoutsUsing;  // 1: the catalogue's time-outs hold whatever the register's model

  private:
    std::vector<TPrinterCommand> commands_;
};

}  // namespace talvex
