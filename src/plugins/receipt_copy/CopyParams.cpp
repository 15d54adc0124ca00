/*
 * Loads and saves the settings of the copies through one list of names, visitValues, so that both
 * use the same name for each field. Loading starts from the defaults and returns to them where a
 * stored value is unusable.
 */
#include "plugins/receipt_copy/CopyParams.h"

#include "foundation/PluginSettings.h"
#include "foundation/StorageRoot.h"

namespace talvex {

namespace {

constexpr std::string_view plugin = "DBPlugin";

// Names each value to the visitor, with the field that holds it.
template <class Params, class Visitor>
void visitValues(Params& params, Visitor visit) {
    visit("EnabledDB", params.EnabledDB);
    visit("FilePathDB", params.FilePathDB);
    visit("EnabledTxt", params.EnabledTxt);
    visit("FilePathTxt", params.FilePathTxt);
    visit("AutoPrintWidth", params.AutoPrintWidth);
    visit("CustomPrintWidth", params.CustomPrintWidth);
}

}  // namespace

void TDBReceiptFileParams::SetDefaults() {
    *this = {};
    // Set after the reset above, which empties both folders.
    FilePathDB = settingsFolder() / copiesInDatabases;
    FilePathTxt = settingsFolder() / copiesAsText;
}

void TDBReceiptFileParams::Load() {
    SetDefaults();
    const TDBReceiptFileParams usual = *this;
    const PluginSettings settings(plugin);
    visitValues(*this, [&](const char* name, auto& field) { settings.read(name, field); });
    // CopyText takes the width as an unsigned size, where -1 would become a huge number and 0
    // leaves no room for a character. Either gives 48 again.
    if (CustomPrintWidth < 1) CustomPrintWidth = usual.CustomPrintWidth;
    if (FilePathDB.empty()) FilePathDB = usual.FilePathDB;
    if (FilePathTxt.empty()) FilePathTxt = usual.FilePathTxt;
}

void TDBReceiptFileParams::Save() const {
    PluginSettings settings;
    visitValues(*this, [&](const char* name, const auto& field) { settings.write(name, field); });
    settings.save(plugin);
}

}  // namespace talvex
