// What a person reads of cells that the register refused.

#include <QHBoxLayout>
#include <QHeaderView>
#include <QStyle>

#include "dialogs/frame/FileDialog.h"
#include "dialogs/frame/RowList.h"
#include "dialogs/tables/TableDialogs.h"
#include "foundation/Format.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

// Announces only the number of errors; the rows themselves are in TfmWriteTableReport, which the
// default button opens with this window as its owner. The report is not copied: the button's
// lambda refers to the caller's object, which must therefore outlive the window.
class TfmWriteTableError final : public Window {
  public:
    TfmWriteTableError(Window& owner, const TTableReport& report)
        : Window(owner.driver(), "Внимание!", &owner) {
        auto* icon = new QLabel;
        icon->setPixmap(style()->standardIcon(QStyle::SP_MessageBoxWarning).pixmap(32));
        auto* texts = new QVBoxLayout;
        texts->addWidget(newLabel("Во время записи таблиц возникли ошибки"));
        texts->addWidget(newLabel(Format(GetRes("Всего ошибок: %d"), report.Items.size())));
        Button* const show = newButton("btnShowReport", "Показать отчет",
                                       [this, &report] { ShowWriteTableReportDlg(*this, report); });
        show->setDefault(true);
        auto* buttons = new QHBoxLayout;
        buttons->addStretch();
        buttons->addWidget(show);
        buttons->addWidget(newButton("btnClose", "Закрыть", [this] { reject(); }));
        auto* grid = new QGridLayout(this);
        grid->addWidget(icon, 0, 0, Qt::AlignTop);
        grid->addLayout(texts, 0, 1);
        grid->addLayout(buttons, 1, 0, 1, 2);
        grid->setColumnStretch(1, 1);
    }
};

// One object serves every report window, so whatever it keeps between calls is shared by them and
// lasts as long as the program.
FileDialog reportFiles;

// Shows one row for each refused cell and can write the same report to a text file. Like the
// window before it, it works on the caller's report by reference.
class TfmWriteTableReport final : public Window {
  public:
    TfmWriteTableReport(Window& owner, const TTableReport& report)
        : Window(owner.driver(), "Отчет об ошибках", &owner) {
        auto* list =
            new RowList("Grid", "Отчет об ошибках",
                        {"Табл.", "Ряд", "Поле", "Текущее значение", "Новое значение", "Ошибка"});
        // The values must follow the order of the six captions above, because only their position
        // ties them to a column.
        for (const TTableReportItem& item : report.Items)
            list->addRow({std::to_string(item.TableNumber), std::to_string(item.RowNumber),
                          std::to_string(item.FieldNumber), item.CurrentValue, item.NewValue,
                          item.ErrorText});
        list->resizeColumnsToContents();
        list->verticalHeader()->setSectionResizeMode(QHeaderView::ResizeToContents);
        Button* const close = newButton("btnClose", "Закрыть", [this] { reject(); });
        close->setDefault(true);
        auto* buttons = new QHBoxLayout;
        // The stretch of 1 gives the label the spare width, which keeps both buttons at the right
        // edge.
        buttons->addWidget(newLabel(Format(GetRes("Количество ошибок: %d"), report.Items.size())),
                           1);
        buttons->addWidget(newButton("btnSave", "Сохранить", [this, &report] { save(report); }));
        buttons->addWidget(close);
        auto* column = new QVBoxLayout(this);
        column->addWidget(list);
        column->addLayout(buttons);
    }

  private:
    // Proposes a file name made of the translated title and ".txt". When the dialog returns no
    // choice, nothing is written.
    void save(const TTableReport& report) {
        const auto chosen = reportFiles.save(
            *this, {{GetRes("Текстовые файлы (*.txt)"), ""}, {GetRes("Все файлы (*.*)"), ""}},
            GetRes("Отчет об ошибках") + ".txt");
        if (chosen) report.SaveToFile(chosen->file);
    }
};

}  // namespace

// The window is a temporary that lives until run() returns, so the reference to the report that
// its button holds stays valid for as long as it can be pressed.
void ShowWriteTableErrorDlg(Window& owner, const TTableReport& report) {
    TfmWriteTableError(owner, report).run();
}
void ShowWriteTableReportDlg(Window& owner, const TTableReport& report) {
    TfmWriteTableReport(owner, report).run();
}

}  // namespace talvex
