// The cells that a register refused while tables were written into it, for people. A plain value.
#pragma once

#include <string>
#include <vector>

#include "platform/Files.h"

namespace talvex {

struct TTableReportItem {
    int TableNumber = 0;
    int RowNumber = 0;
    int FieldNumber = 0;
    std::string CurrentValue;
    std::string NewValue;
    std::string ErrorText;
};

struct TTableReport {
    std::vector<TTableReportItem> Items;

    // A table drawn with characters. Its values may be passwords, so only the owner may read it.
    void SaveToFile(const Path& file) const;
};

}  // namespace talvex
