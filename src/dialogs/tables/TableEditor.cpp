// The cells of a table. One with several rows is shown as it is, one with a single row as a list of
// its fields.

#include <QAction>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QScreen>

#include "dialogs/tables/CellGrid.h"
#include "dialogs/tables/TableDialogs.h"
#include "foundation/Log.h"
#include "foundation/StorageRoot.h"

namespace talvex {

namespace {

class TfmTable final : public Window {
  public:
    TfmTable(Window& owner, TTableManager& manager, TPrinterTable& table);
    ~TfmTable() override;

  protected:
    void showEvent(QShowEvent* event) override;
    void reject() override;

  private:
    void fill();
    void addAction(std::string_view caption, void (TfmTable::*action)());
    void describe();

    TField* field() const;  // of the current cell; none of a name
    bool isChanged() const;
    void read();
    void write();
    bool leave();
    bool undo();

    TTableManager& manager_;
    TPrinterTable& table_;
    const bool isList_;
    CellGrid* grid_ = new CellGrid;
    QLabel *type_ = newLabel(""), *range_ = newLabel(""), *length_ = newLabel("");
};

TfmTable::TfmTable(Window& owner, TTableManager& manager, TPrinterTable& table)
    : Window(owner.driver(), "", &owner),
      manager_(manager),
      table_(table),
      isList_(table.RowCount == 1) {
    setWindowTitle(toQt(table.Name));
    grid_->setObjectName("Grid");
    grid_->setAccessibleName(translated("Значения"));
    fill();
    addAction("Записать поле", &TfmTable::write);
    addAction("Прочитать поле", &TfmTable::read);
    grid_->mayLeave = [this] { return leave(); };
    grid_->onEnter = [this] { guard([this] { write(); }); };
    grid_->onEscape = [this] { return undo(); };
    connect(grid_, &QTableWidget::currentCellChanged, this, [this] { describe(); });
    grid_->setCurrentCell(0, isList_ ? 1 : 0);

    auto* status = new QHBoxLayout;
    status->setSpacing(2 * fontMetrics().height());
    for (QLabel* part : {type_, range_, length_}) {
        part->setWordWrap(false);
        status->addWidget(part);
    }
    status->addStretch();
    auto* column = new QVBoxLayout(this);
    column->addWidget(grid_);
    column->addLayout(status);
    setMinimumSize(500, 350);
}

void TfmTable::fill() {
    grid_->setCorner(isList_ ? "Поле" : "Ряд");
    grid_->setRowCount(isList_ ? table_.FieldCount : table_.RowCount);
    grid_->setColumnCount(isList_ ? 2 : table_.FieldCount);
    if (isList_) grid_->setHorizontalHeaderLabels({translated("Название"), translated("Значение")});
    const auto newItem = [](const std::string& text) { return new QTableWidgetItem(toQt(text)); };
    for (const TField& field : table_.Fields.Items) {
        if (isList_) {
            QTableWidgetItem* const name = newItem(field.Name);
            name->setFlags(Qt::ItemIsEnabled);
            grid_->setItem(field.Number - 1, 0, name);
            grid_->setItem(field.Number - 1, 1, newItem(field.Value));
        } else {
            if (field.Row == 1)
                grid_->setHorizontalHeaderItem(field.Number - 1, newItem(field.Name));
            grid_->setItem(field.Row - 1, field.Number - 1, newItem(field.Value));
        }
    }
    grid_->resizeColumnsToContents();
}

void TfmTable::addAction(std::string_view caption, void (TfmTable::*action)()) {
    auto* entry = new QAction(translated(caption), grid_);
    grid_->addAction(entry);
    connect(entry, &QAction::triggered, this,
            [this, action] { guard([this, action] { (this->*action)(); }); });
}

void TfmTable::describe() {
    const TField* const shown = field();
    type_->setText(shown ? toQt(shown->FieldTypeText()) : "");
    range_->setText(shown ? toQt(shown->Range()) : "");
    length_->setText(shown ? toQt(shown->MaxLen()) : "");
}

TField* TfmTable::field() const {
    const int row = grid_->currentRow() + 1, column = grid_->currentColumn() + 1;
    if (!isList_) return table_.Fields.Find(column, row);
    return column == 2 ? table_.Fields.Find(row, 1) : nullptr;
}

bool TfmTable::isChanged() const {
    const TField* const current = field();
    return current && grid_->currentItem()->text() != toQt(current->Value);
}

void TfmTable::read() {
    TField* const current = field();
    if (!current) return;
    work([&] { manager_.ReadField(*current); });
    grid_->currentItem()->setText(toQt(current->Value));
}

// In a list, a text that the register refuses stays for the person to mend.
void TfmTable::write() {
    TField* const current = field();
    if (!current) return;
    QTableWidgetItem* const item = grid_->currentItem();
    const std::string text = fromQt(item->text());
    try {
        work([&] { manager_.WriteField(*current, text); });
    } catch (const std::exception&) {
        if (!isList_) item->setText(toQt(current->Value));
        throw;
    }
    item->setText(toQt(current->Value));
}

bool TfmTable::leave() {
    grid_->finishEditing();
    if (!isChanged()) return true;
    bool isWritten = false;
    guard([&] {
        write();
        isWritten = true;
    });
    return isWritten;
}

bool TfmTable::undo() {
    if (!isChanged()) return false;
    grid_->currentItem()->setText(toQt(field()->Value));
    return true;
}

// Every way to close the window leads here.
void TfmTable::reject() {
    if (isBusy()) return;
    if (leave()) Window::reject();
}

// Where the window last stood, unless that screen is gone.
void TfmTable::showEvent(QShowEvent* event) {
    Window::showEvent(event);
    const auto place = ReadTableWindowParams(table_.Number);
    if (!place) return;
    const QScreen* const screen =
        QGuiApplication::screenAt({place->left + place->width / 2, place->top + 10});
    if (!screen) return;
    resize(QSize(place->width, place->height).boundedTo(screen->availableSize()));
    move(place->left, place->top);
}

TfmTable::~TfmTable() {
    try {
        SaveTableWindowParams(table_.Number, {x(), y(), width(), height()});
    } catch (const std::exception& error) {
        Logger().Write(LogLevel::Error, error.what());
    }
}

}  // namespace

void ShowTableDlg(Window& owner, TTableManager& manager, TPrinterTable& table) {
    TfmTable(owner, manager, table).run();
}

}  // namespace talvex
