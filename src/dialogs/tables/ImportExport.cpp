// Tables on their way between the register and files.

#include <QHBoxLayout>

#include "dialogs/frame/FileDialog.h"
#include "dialogs/frame/RowList.h"
#include "dialogs/tables/TableDialogs.h"
#include "dialogs/tables/TableProgress.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr std::string_view nothingLoaded =
    "Данные таблиц не загружены. Вы можете прочитать их из устройства или загрузить из файла.";
constexpr std::string_view loaded =
    "Данные таблиц загружены. Вы можете записать их в устройство или сохранить в файл.";

class TfmImportExport final : public Window {
  public:
    TfmImportExport(Window& owner, TTableManager& manager);

  private:
    void refresh();
    void takeTicks();
    bool takeWholeTables();  // false when there are none among the ticked ones
    void tickAll(bool isTicked);
    std::vector<FileKind> fileKinds() const;

    void read();
    void write();
    void load();
    void save();

    TTableManager& manager_;
    RowList* list_ = new RowList("ListView", "Выбор таблиц:", {"№", "Название"});
    QLabel* status_ = newLabel("");
    Button *write_, *save_;
};

FileDialog files;

TfmImportExport::TfmImportExport(Window& owner, TTableManager& manager)
    : Window(owner.driver(), "Импорт/экспорт таблиц", &owner), manager_(manager) {
    auto* buttons = new QVBoxLayout;
    const auto add = [&](const char* name, std::string_view caption, auto handler) {
        Button* button = newButton(name, caption, handler);
        buttons->addWidget(button);
        return button;
    };
    add("btnReadFromTables", "Прочитать", [this] { read(); });
    write_ = add("btnWriteToTables", "Записать", [this] { write(); });
    add("btnLoadFromFile", "Открыть", [this] { load(); });
    save_ = add("btnSaveToFile", "Сохранить", [this] { save(); });
    add("btnSelAll", "Выбрать", [this] { tickAll(true); });
    add("btnClearAll", "Сбросить", [this] { tickAll(false); });
    buttons->addStretch();
    add("btnCancel", "Закрыть", [this] { reject(); });
    auto* grid = new QGridLayout(this);
    grid->addWidget(newLabel("Выбор таблиц:"), 0, 0);
    grid->addWidget(list_, 1, 0);
    grid->addLayout(buttons, 1, 1);
    grid->addWidget(status_, 2, 0, 1, 2);
    grid->setRowStretch(1, 1);
    grid->setColumnStretch(0, 1);
    refresh();
}

void TfmImportExport::refresh() {
    const bool isEmpty = manager_.IsEmpty();
    write_->setEnabled(!isEmpty);
    save_->setEnabled(!isEmpty);
    status_->setText(translated(isEmpty ? nothingLoaded : loaded));
    list_->setRowCount(0);
    for (const TPrinterTable& table : manager_.Tables.Items)
        list_->addTickedRow({std::to_string(table.Number), table.Name}, table.Selected);
    list_->resizeColumnToContents(0);
}

void TfmImportExport::takeTicks() {
    for (int row = 0; row < list_->rowCount(); ++row)
        manager_.Tables.Items[row].Selected = list_->isTicked(row);
}

// A table that was not read is no empty one.
bool TfmImportExport::takeWholeTables() {
    takeTicks();
    for (TPrinterTable& table : manager_.Tables.Items)
        if (table.Fields.Items.empty()) table.Selected = false;
    if (manager_.Tables.HasSelected()) return true;
    showMessage(GetRes(nothingLoaded));
    return false;
}

void TfmImportExport::tickAll(bool isTicked) {
    for (int row = 0; row < list_->rowCount(); ++row) list_->tick(row, isTicked);
}

std::vector<FileKind> TfmImportExport::fileKinds() const {
    std::vector<FileKind> kinds;
    for (int i = 0; i < manager_.Formats.Count(); ++i) {
        const TPrinterTableFormat& format = manager_.Formats.Item(i);
        kinds.push_back(
            {std::string(GetString(format.FilterString(), 0, "|")), format.Extension()});
    }
    return kinds;
}

// What was read whole can be used, also when the rest was not.
void TfmImportExport::read() {
    takeTicks();
    TableProgress progress(*this);
    try {
        work([&] { manager_.ReadSelected(progress); });
    } catch (const std::exception&) {
        refresh();
        throw;
    }
    refresh();
}

void TfmImportExport::write() {
    if (!takeWholeTables()) return;
    bool isWritten = false;
    {
        TableProgress progress(*this);
        work([&] { isWritten = manager_.WriteSelected(progress); });
    }
    if (!isWritten) return;
    if (manager_.TableReport.Items.empty()) {
        showMessage(GetRes("Данные в таблицы были успешно загружены"), "Информация");
    } else {
        ShowWriteTableErrorDlg(*this, manager_.TableReport);
    }
}

void TfmImportExport::load() {
    const auto chosen = files.open(*this, fileKinds(), manager_.FileName);
    if (!chosen) return;
    manager_.LoadFromFile(chosen->file, chosen->kind);
    refresh();
}

void TfmImportExport::save() {
    if (!takeWholeTables()) return;
    const auto chosen = files.save(*this, fileKinds(), manager_.FileName);
    if (chosen) manager_.SaveToFile(chosen->file, chosen->kind);
}

}  // namespace

void ImportExportDlg(Window& owner, TTableManager& manager) {
    TfmImportExport(owner, manager).run();
}

}  // namespace talvex
