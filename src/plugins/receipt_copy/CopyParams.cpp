#include "plugins/receipt_copy/CopyParams.h"

#include "foundation/PluginSettings.h"
#include "foundation/StorageRoot.h"

namespace talvex {

void TDBReceiptFileParams::Load() {
    *this = {};
    const PluginSettings settings("DBPlugin");
    settings.read("EnabledDB", EnabledDB);
    settings.read("FilePathDB", FilePathDB);
    settings.read("EnabledTxt", EnabledTxt);
    settings.read("FilePathTxt", FilePathTxt);
    settings.read("AutoPrintWidth", AutoPrintWidth);
    settings.read("CustomPrintWidth", CustomPrintWidth);
    if (CustomPrintWidth < 1) CustomPrintWidth = TDBReceiptFileParams().CustomPrintWidth;
    if (FilePathDB.empty()) FilePathDB = settingsFolder() / "Documents" / "DB";
    if (FilePathTxt.empty()) FilePathTxt = settingsFolder() / "Documents" / "TXT";
}

}  // namespace talvex
