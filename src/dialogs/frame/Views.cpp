// The settings that show a lot and into which nobody types: texts and tables.

#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QTableWidget>

#include "dialogs/frame/Controls.h"
#include "dialogs/frame/RowList.h"
#include "dialogs/frame/Setting.h"

namespace talvex {

namespace {

class TextViewSetting final : public Setting {
  public:
    explicit TextViewSetting(const TextView& description)
        : Setting({}, {}), view_(new QPlainTextEdit) {
        view_->setObjectName(description.name);
        view_->setAccessibleName(translated(description.caption));
        view_->setReadOnly(true);
        view_->setTabChangesFocus(true);
        constexpr int lines = 8;
        view_->setFixedHeight(lines * view_->fontMetrics().lineSpacing());
        view_->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
        widgets_ = {view_};
    }

    std::optional<Variant> value() const override { return Variant(fromQt(view_->toPlainText())); }
    void show(const Variant& value) override { view_->setPlainText(toQt(value.utf8())); }

  private:
    QPlainTextEdit* view_;
};

class TableSetting final : public Setting {
  public:
    explicit TableSetting(const Table& description)
        : Setting(description.place, {}), table_(new QTableWidget) {
        caption_ = description.caption;
        showRows(*table_, description.name, description.caption, description.columns);
        widgets_ = {table_};
        QObject::connect(table_, &QTableWidget::itemSelectionChanged, table_, [this] {
            wanted_ = table_->currentRow();
            changed();
        });
    }

    std::optional<Variant> value() const override {
        if (table_->selectedItems().empty()) return {};
        return Variant(LONG{table_->currentRow()});
    }
    void show(const Variant& value) override {
        wanted_ = valueAs<int>(value);
        table_->selectRow(wanted_);
    }

    void setRows(const TableRows& rows) override {
        const int count = static_cast<int>(rows.size());
        {
            const QSignalBlocker quiet(table_);
            table_->setRowCount(count);
            for (int row = 0; row < count; ++row)
                for (int column = 0; column < table_->columnCount(); ++column)
                    table_->setItem(row, column, new QTableWidgetItem(toQt(rows[row][column])));
            table_->resizeColumnsToContents();
            table_->clearSelection();
        }
        if (count > 0) table_->selectRow(wanted_ >= 0 && wanted_ < count ? wanted_ : 0);
    }

  private:
    QTableWidget* table_;
    int wanted_ = -1;
};

}  // namespace

std::unique_ptr<Setting> newSetting(const TextView& description) {
    return std::make_unique<TextViewSetting>(description);
}
std::unique_ptr<Setting> newSetting(const Table& description) {
    return std::make_unique<TableSetting>(description);
}

}  // namespace talvex
