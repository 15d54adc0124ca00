// The list of a register's settings tables, from which all that can be done with them opens.

#include <QHBoxLayout>

#include "dialogs/frame/RowList.h"
#include "dialogs/tables/TableDialogs.h"
#include "dialogs/tables/TableProgress.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

class TfmTables final : public Window {
  public:
    TfmTables(Driver& driver, QWidget* owner);

    bool ReadTableDefs();

  private:
    void open();
    void initialize();

    TTableManager manager_;
    RowList* list_ = new RowList("ListView", "Таблицы", {"№", "Название", "Рядов", "Полей"});
};

TfmTables::TfmTables(Driver& driver, QWidget* owner)
    : Window(driver, "Таблицы", owner), manager_(driver) {
    list_->onChosen = [this] { open(); };
    auto* buttons = new QVBoxLayout;
    buttons->addWidget(newButton("btnOpen", "Открыть...", [this] { open(); }));
    buttons->addWidget(newButton("btnInit", "Сброс настроек", [this] { initialize(); }));
    buttons->addWidget(newButton("btnImportExport", "Импорт/Экспорт", [this] {
        manager_.ClearFields();
        ImportExportDlg(*this, manager_);
    }));
    buttons->addStretch();
    buttons->addWidget(newButton("btnClose", "Закрыть", [this] { reject(); }));
    auto* row = new QHBoxLayout(this);
    row->addWidget(list_, 1);
    row->addLayout(buttons);
}

bool TfmTables::ReadTableDefs() {
    bool isRead = false;
    {
        TableProgress progress(*this);
        work([&] { isRead = manager_.ReadTableDefs(progress); });
    }
    for (const TPrinterTable& table : manager_.Tables.Items)
        list_->addRow({std::to_string(table.Number), table.Name, std::to_string(table.RowCount),
                       std::to_string(table.FieldCount)});
    list_->resizeColumnsToContents();
    list_->selectRow(0);
    return isRead;
}

void TfmTables::open() try {
    if (list_->selectedItems().empty()) return;
    TPrinterTable& table = manager_.Tables.Items[list_->currentRow()];
    bool isRead = false;
    {
        TableProgress progress(*this);
        work([&] { isRead = manager_.ReadTable(progress, table); });
    }
    if (isRead) ShowTableDlg(*this, manager_, table);
} catch (const EDriverError& error) {
    constexpr int toldAlready = -30;
    if (error.ErrorCode() != toldAlready) throw;
}

void TfmTables::initialize() {
    if (!ask(GetRes("Вы уверены, что хотите выполнить сброс настроек таблиц?"), "Сброс настроек",
             QMessageBox::Ok, QMessageBox::Cancel))
        return;
    work([this] { manager_.InitTables(); });
}

}  // namespace

void ShowTables(Driver& driver, QWidget* owner) {
    TfmTables window(driver, owner);
    if (window.ReadTableDefs()) window.run();
}

}  // namespace talvex
