// A grid whose cells a person edits one after the other: nobody leaves a cell before its owner
// agrees. Rows have fixed titles at the left.
#pragma once

#include <QTableWidget>
#include <functional>

namespace talvex {

class TypingDelegate;

class CellGrid final : public QTableWidget {
  public:
    CellGrid();

    void setCorner(std::string_view title);  // above the titles of the rows
    void finishEditing();                    // the text that is being typed becomes the cell's

    std::function<bool()> mayLeave = [] { return true; };  // the current cell, whose text is typed
    std::function<void()> onEnter = [] {};
    std::function<bool()> onEscape = [] { return false; };  // false when there was nothing to undo

  protected:
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override;

  private:
    TypingDelegate* typing_;
};

}  // namespace talvex
