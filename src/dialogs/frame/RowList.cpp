#include "dialogs/frame/RowList.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <algorithm>

#include "dialogs/frame/Window.h"

namespace talvex {

void showRows(QTableWidget& table, const char* name, std::string_view title,
              const std::vector<std::string_view>& columns) {
    table.setObjectName(name);
    table.setAccessibleName(translated(title));
    QStringList titles;
    for (const std::string_view column : columns) titles << translated(column);
    table.setColumnCount(std::max(1, static_cast<int>(titles.size())));
    table.setHorizontalHeaderLabels(titles);
    table.horizontalHeader()->setVisible(!titles.empty());
    table.horizontalHeader()->setStretchLastSection(true);
    table.horizontalHeader()->setHighlightSections(false);
    table.verticalHeader()->hide();
    table.verticalHeader()->setMinimumSectionSize(0);
    table.verticalHeader()->setDefaultSectionSize(table.fontMetrics().height() + 6);
    table.setShowGrid(false);
    table.setTabKeyNavigation(false);
    table.setEditTriggers(QAbstractItemView::NoEditTriggers);
    table.setSelectionBehavior(QAbstractItemView::SelectRows);
    table.setSelectionMode(QAbstractItemView::SingleSelection);
}

RowList::RowList(const char* name, std::string_view title,
                 const std::vector<std::string_view>& columns) {
    showRows(*this, name, title, columns);
    connect(this, &QTableWidget::cellDoubleClicked, this, [this] { guarded(this, onChosen); });
}

void RowList::addRow(const std::vector<std::string>& cells) {
    const int row = rowCount();
    setRowCount(row + 1);
    for (int column = 0; column < columnCount(); ++column) setCell(row, column, cells[column]);
}

void RowList::addTickedRow(const std::vector<std::string>& cells, bool isTicked) {
    addRow(cells);
    tick(rowCount() - 1, isTicked);
}

void RowList::setCell(int row, int column, std::string_view text) {
    if (!item(row, column)) setItem(row, column, new QTableWidgetItem);
    if (item(row, column)->text() != toQt(text)) item(row, column)->setText(toQt(text));
}

QSize RowList::sizeHint() const {
    constexpr int rows = 12, least = 60, most = 100;  // characters
    const int character = fontMetrics().averageCharWidth();
    return {std::clamp(horizontalHeader()->length() + 4, least * character, most * character),
            rows * (fontMetrics().height() + 6)};
}

void RowList::keyPressEvent(QKeyEvent* event) {
    const bool isTickable =
        currentRow() >= 0 && item(currentRow(), 0)->data(Qt::CheckStateRole).isValid();
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        guarded(this, onChosen);
    } else if (event->key() == Qt::Key_Space && isTickable) {
        tick(currentRow(), !isTicked(currentRow()));
    } else {
        QTableWidget::keyPressEvent(event);
    }
}

}  // namespace talvex
