// The registers that announce themselves in the local network; the one that a person takes becomes
// the driver's.

#include <QHBoxLayout>
#include <system_error>

#include "dialogs/frame/RowList.h"
#include "dialogs/frame/Window.h"
#include "foundation/Format.h"
#include "foundation/Texts.h"
#include "link/TCPDeviceSearch.h"

namespace talvex {

namespace {

class TfmDeviceSearchTCP final : public Window {
  public:
    TfmDeviceSearchTCP(Driver& driver, QWidget* owner);

  private:
    void add(const TTCPSearchRec& found);
    const TTCPSearchRec* selected() const;  // none for one that nobody can connect to
    void take();

    RowList* list_ =
        new RowList("ListView", "Поиск оборудования (TCP)", {"Зав.Номер", "IP адрес", "Порт"});
    Button* ok_;
    std::vector<TTCPSearchRec> items_;  // one for each row
    TTCPDeviceSearch search_;
};

// A link-local address means nothing without the network card that it belongs to.
std::string addressOf(const TTCPSearchRec& found) {
    return found.IsIPv6() ? found.IPV6A : found.IP;
}

TfmDeviceSearchTCP::TfmDeviceSearchTCP(Driver& driver, QWidget* owner)
    : Window(driver, "Поиск оборудования (TCP)", owner) {
    list_->setColumnWidth(0, 24 * fontMetrics().averageCharWidth());
    list_->setColumnWidth(1, 40 * fontMetrics().averageCharWidth());
    list_->onChosen = [this] { take(); };
    ok_ = newButton("btnOK", "ОК", [this] { take(); });
    ok_->setEnabled(false);
    connect(list_, &QTableWidget::itemSelectionChanged, this,
            [this] { ok_->setEnabled(selected()); });
    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(ok_);
    buttons->addWidget(newButton("btnCancel", "Отмена", [this] { reject(); }));
    auto* column = new QVBoxLayout(this);
    column->addWidget(list_);
    column->addLayout(buttons);

    search_.OnFound = [this](const TTCPSearchRec& found) {
        QMetaObject::invokeMethod(
            this, [this, found] { add(found); }, Qt::QueuedConnection);
    };
    try {
        search_.Start();
    } catch (const std::system_error& error) {
        throw std::runtime_error(Format(GetRes("Не удалось открыть порт UDP %d: %s"),
                                        TTCPDeviceSearch::port, error.code().message()));
    }
}

void TfmDeviceSearchTCP::add(const TTCPSearchRec& found) {
    items_.push_back(found);
    list_->addRow({found.SN, addressOf(found), std::to_string(found.port)});
}

const TTCPSearchRec* TfmDeviceSearchTCP::selected() const {
    if (list_->selectedItems().empty()) return nullptr;
    const TTCPSearchRec& found = items_[list_->currentRow()];
    return addressOf(found).empty() ? nullptr : &found;
}

void TfmDeviceSearchTCP::take() {
    const TTCPSearchRec* const found = selected();
    if (!found) return;
    const std::string address = addressOf(*found);
    driver().Run(
        {Set("IPAddress", address), Set("ComputerName", address), Set("TCPPort", found->port)});
    accept();
}

}  // namespace

void ShowFindDlgTCP(Driver& driver, QWidget* owner) { TfmDeviceSearchTCP(driver, owner).run(); }

}  // namespace talvex
