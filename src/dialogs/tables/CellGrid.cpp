#include "dialogs/tables/CellGrid.h"

#include <QAbstractButton>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPointer>
#include <QStyledItemDelegate>
#include <QVBoxLayout>

#include "dialogs/frame/Controls.h"

namespace talvex {

namespace {

bool isEnter(const QKeyEvent& event) {
    return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
}

}  // namespace

// Qt would take the text only some time after the key, and not at all when its window closes.
class TypingDelegate final : public QStyledItemDelegate {
  public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option,
                          const QModelIndex& index) const override {
        return editor_ = QStyledItemDelegate::createEditor(parent, option, index);
    }
    void finish(EndEditHint hint) {
        if (!editor_) return;
        QWidget* const editor = std::exchange(editor_, nullptr);
        Q_EMIT commitData(editor);
        Q_EMIT closeEditor(editor, hint);
    }

  protected:
    bool eventFilter(QObject* object, QEvent* event) override {
        if (event->type() != QEvent::KeyPress || !isEnter(static_cast<QKeyEvent&>(*event)))
            return QStyledItemDelegate::eventFilter(object, event);
        finish(SubmitModelCache);
        return true;
    }

  private:
    mutable QPointer<QWidget> editor_;
};

CellGrid::CellGrid() : typing_(new TypingDelegate(this)) {
    setItemDelegate(typing_);
    setSelectionMode(SingleSelection);
    setEditTriggers(DoubleClicked | EditKeyPressed | AnyKeyPressed);
    setContextMenuPolicy(Qt::ActionsContextMenu);
    horizontalHeader()->setStretchLastSection(true);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setSectionsClickable(false);
    verticalHeader()->setSectionsClickable(false);
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 10);
}

void CellGrid::setCorner(std::string_view title) {
    auto* corner = findChild<QAbstractButton*>();
    corner->setAttribute(Qt::WA_TransparentForMouseEvents);  // a click would select all cells
    auto* label = newLabel(title);
    label->setAlignment(Qt::AlignCenter);
    auto* layout = new QVBoxLayout(corner);
    layout->setContentsMargins({});
    layout->addWidget(label);
    verticalHeader()->setMinimumWidth(label->sizeHint().width() + 10);
}

void CellGrid::finishEditing() { typing_->finish(QAbstractItemDelegate::NoHint); }

void CellGrid::mousePressEvent(QMouseEvent* event) {
    const QModelIndex place = indexAt(event->position().toPoint());
    if (place == currentIndex() || mayLeave()) QTableWidget::mousePressEvent(event);
}

QModelIndex CellGrid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) {
    return mayLeave() ? QTableWidget::moveCursor(action, modifiers) : currentIndex();
}

void CellGrid::keyPressEvent(QKeyEvent* event) {
    if (isEnter(*event)) {
        onEnter();
    } else if (event->key() != Qt::Key_Escape) {
        QTableWidget::keyPressEvent(event);
    } else if (!onEscape()) {
        event->ignore();  // it closes the window
    }
}

void CellGrid::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) {
    QTableWidget::closeEditor(editor, QAbstractItemDelegate::NoHint);
    if (hint == QAbstractItemDelegate::SubmitModelCache) onEnter();
    if (hint == QAbstractItemDelegate::RevertModelCache) onEscape();
    if (hint == QAbstractItemDelegate::EditNextItem) setCurrentIndex(moveCursor(MoveNext, {}));
    if (hint == QAbstractItemDelegate::EditPreviousItem)
        setCurrentIndex(moveCursor(MovePrevious, {}));
}

}  // namespace talvex
