#include "dialogs/connection/SelectTCPPort.h"

#include <QHBoxLayout>
#include <QListWidget>

#include "dialogs/frame/Window.h"
#include "foundation/Vocabulary.h"

namespace talvex {

namespace {

class TfmSelectTCPPortDlg final : public Window {
  public:
    explicit TfmSelectTCPPortDlg(Window& owner) : Window(owner.driver(), "TCP порт", &owner) {
        QLabel* const caption = newLabel("Выберите один из возможных номеров портов TCP:");
        caption->setObjectName("lblCaption");
        list_->setObjectName("lstPorts");
        list_->setAccessibleName(caption->text());
        for (int code = 0; code < 256; ++code)
            list_->addItem(QString::number(DecodeTCPPort(static_cast<std::uint8_t>(code))));
        list_->setCurrentRow(0);
        connect(list_, &QListWidget::itemDoubleClicked, this, &QDialog::accept);

        Button* const ok = newButton("btnCancel", "ОК", [this] { accept(); });
        ok->setDefault(true);
        auto* buttons = new QHBoxLayout;
        buttons->addStretch();
        buttons->addWidget(ok);
        buttons->addWidget(newButton("btnOk", "Отмена", [this] { reject(); }));
        auto* column = new QVBoxLayout(this);
        column->addWidget(caption);
        column->addWidget(list_);
        column->addLayout(buttons);
    }

    int PortNumber() const { return list_->currentItem()->text().toInt(); }

  private:
    QListWidget* list_ = new QListWidget;
};

}  // namespace

QWidget* addPortSelection(Page& page, Setting& port) {
    return page.addButton(
        "btnSelectPort", "...",
        [&page, &port] {
            TfmSelectTCPPortDlg dialog(page.window());
            if (dialog.run()) port.show(Variant(LONG{dialog.PortNumber()}));
        },
        "Выбрать из списка...");
}

}  // namespace talvex
