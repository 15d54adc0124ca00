// A list of rows with several columns, of which a person chooses one. The first cell of a row may
// have a box to tick.
#pragma once

#include <QTableWidget>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace talvex {

// Makes any table look so. Without titles it has one column.
void showRows(QTableWidget& table, const char* name, std::string_view title,
              const std::vector<std::string_view>& columns);

class RowList final : public QTableWidget {
  public:
    // The last column takes the room that is left.
    RowList(const char* name, std::string_view title, const std::vector<std::string_view>& columns);

    void addRow(const std::vector<std::string>& cells);
    void addTickedRow(const std::vector<std::string>& cells, bool isTicked);
    bool isTicked(int row) const { return item(row, 0)->checkState() == Qt::Checked; }
    void tick(int row, bool isTicked) {
        item(row, 0)->setCheckState(isTicked ? Qt::Checked : Qt::Unchecked);
    }
    void setCell(int row, int column, std::string_view text);

    // By a double click or Enter. It may throw: the person reads why.
    std::function<void()> onChosen = [] {};

    QSize sizeHint() const override;

  protected:
    void keyPressEvent(QKeyEvent* event) override;
};

}  // namespace talvex
