#include <QWidget>

#include "dialogs/equipment/PluginPage.h"
#include "dialogs/frame/Choosing.h"
#include "foundation/Texts.h"
#include "plugins/receipt_copy/CopyParams.h"

namespace talvex {

namespace {

// A folder that is in use must take the copies: later nobody would notice that they are missing.
void prepareFolder(const Path& folder, bool isUsed) try {
    if (folder.empty()) return;  // the usual one
    createFolder(folder, salesAccess());
    if (isUsed && !isWritable(folder)) throw std::runtime_error(folder.string());
} catch (const std::exception& error) {
    if (isUsed)
        throw std::runtime_error(GetRes("Не удается создать файл для записи: ") + error.what());
}

struct ReceiptCopies : TDBReceiptFileParams {
    TDBReceiptFileParams usual;

    void Load() {
        usual.SetDefaults();
        TDBReceiptFileParams::Load();
    }
    // The settings may have moved since they were read, and their usual folders with them. So one
    // that nobody has chosen is stored empty.
    void Save() const {
        TDBReceiptFileParams stored = *this, usualNow;
        usualNow.SetDefaults();
        const bool isUsualDB = FilePathDB == usual.FilePathDB;
        const bool isUsualTxt = FilePathTxt == usual.FilePathTxt;
        prepareFolder(isUsualDB ? usualNow.FilePathDB : FilePathDB, EnabledDB);
        prepareFolder(isUsualTxt ? usualNow.FilePathTxt : FilePathTxt, EnabledTxt);
        if (isUsualDB) stored.FilePathDB.clear();
        if (isUsualTxt) stored.FilePathTxt.clear();
        stored.Save();
    }
};

}  // namespace

void TfmDBReceiptFile(Page& page) {
    const TDBReceiptFileParams usual;
    auto& params = keepPluginParams<ReceiptCopies>(page);
    Setting& hasDB = page.add(CheckBox{"chkEnabledDB", "Записывать данные чеков в базу данных",
                                       params.EnabledDB, usual.EnabledDB});
    Setting& db =
        page.add(TextEdit{"edtFilePathDB", "Путь к файлам базы данных:", params.FilePathDB}).wide();
    QWidget* const chooseDB = addFolderButton(page, "btnFilePathDB", db);
    Setting& hasTxt =
        page.add(CheckBox{"chkEnabledTxt", "Дублировать данные чеков в текстовые файлы",
                          params.EnabledTxt, usual.EnabledTxt});
    Setting& txt =
        page.add(TextEdit{"edtFilePathTxt", "Путь к текстовым файлам:", params.FilePathTxt}).wide();
    QWidget* const chooseTxt = addFolderButton(page, "btnFilePathTxt", txt);
    Setting& isAuto =
        page.add(CheckBox{"chkAutoPrintWidth", "Автоматически определять ширину печати",
                          params.AutoPrintWidth, usual.AutoPrintWidth});
    Setting& width = page.add(NumberEdit{.name = "edtCustomPrintWidth",
                                         .caption = "Использовать ширину печати:",
                                         .place = params.CustomPrintWidth,
                                         .standard = usual.CustomPrintWidth});
    page.arrange({{hasDB.widget()},
                  {db.widget(), chooseDB},
                  {hasTxt.widget()},
                  {txt.widget(), chooseTxt},
                  {isAuto.widget()},
                  {width.widget()}});
    page.onDefaults([&params, &db, &txt] {
        db.show(Variant(params.usual.FilePathDB));
        txt.show(Variant(params.usual.FilePathTxt));
    });
}

}  // namespace talvex
