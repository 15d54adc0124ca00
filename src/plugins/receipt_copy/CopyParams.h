// Where copies of what the register prints are kept, and how wide their lines are.
#pragma once

#include <string>

namespace talvex {

struct TDBReceiptFileParams {
    bool EnabledDB = false;
    bool EnabledTxt = false;
    std::string FilePathDB, FilePathTxt;  // folders; Load gives them even when none is set
    bool AutoPrintWidth = true;           // as many characters as the register prints
    int CustomPrintWidth = 48;

    bool IsEnabled() const { return EnabledDB || EnabledTxt; }
    void SetDefaults();  // also the folders
    void Load();
    void Save() const;  // failures are exceptions
};

}  // namespace talvex
