// Looks for registers on the serial ports of this computer; the one that a person takes becomes the
// driver's.

#include "link/DeviceSearch.h"

#include <QHBoxLayout>
#include <QTimer>
#include <thread>

#include "dialogs/frame/Page.h"
#include "dialogs/frame/RowList.h"
#include "dialogs/frame/Window.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr int ppp = 7;  // ConnectionType; its line has one speed
constexpr std::chrono::milliseconds pause{50};

class TfmSearchSettings final : public Window {
  public:
    explicit TfmSearchSettings(Window& owner)
        : Window(owner.driver(), "Настройки поиска", &owner), page_(*this, describe) {
        Button* const ok = newButton("btnOK", "ОК", [this] { store(); });
        ok->setDefault(true);
        auto* buttons = new QHBoxLayout;
        buttons->addWidget(
            newButton("btnSetDefaults", "По умолчанию", [this] { page_.setDefaults(); }));
        buttons->addStretch();
        buttons->addWidget(ok);
        buttons->addWidget(newButton("btnClose", "Отмена", [this] { reject(); }));
        auto* column = new QVBoxLayout(this);
        column->addWidget(page_.widget());
        column->addLayout(buttons);
        page_.load();
    }

  private:
    static void describe(Page& page) {
        page.add(NumberEdit{.name = "edtSearchTimeout",
                            .caption = "Таймаут поиска, мс:",
                            .place = "SearchTimeout",
                            .standard = 200});
        page.add(CheckBox{"chbStartOnShow", "Запускать поиск сразу", "AutoStartSearch", false});
    }
    void store() {
        page_.check();
        page_.store();
        work([this] { driver().Call("SaveParams"); });
        accept();
    }

    Page page_;
};

class TfmDeviceSearch final : public Window {
  public:
    TfmDeviceSearch(Driver& driver, QWidget* owner);

    void start();

  protected:
    void reject() override;

  private:
    void tickAll();
    void stop();
    void update();
    void showPorts();
    void end();
    void take();

    TDeviceSearch search_{false, false};
    RowList* list_ =
        new RowList("ListView", "Поиск оборудования", {"Порт", "Скорость", "Название"});
    Button *start_, *stop_, *settings_, *ok_;
    QTimer timer_;
    bool isSearching_ = false;
    bool isFound_ = false;       // a register, since the search began
    bool wasSuspended_ = false;  // the exchange with the operator, before the search
};

TfmDeviceSearch::TfmDeviceSearch(Driver& driver, QWidget* owner)
    : Window(driver, "Поиск оборудования", owner) {
    const int type = driver.Get<int>("ConnectionType");
    list_->addTickedRow({GetRes("Все"), "", ""}, true);
    for (const auto& port : search_.Ports) {
        port->Options.ConnectionType = type;
        port->Options.NoBaudrate = type == ppp;
        list_->addTickedRow({port->PortName, "", port->FriendlyName}, true);
    }
    list_->resizeColumnsToContents();
    list_->onChosen = [this] { take(); };
    connect(list_, &QTableWidget::itemChanged, this, [this](QTableWidgetItem* item) {
        if (item->row() == 0) tickAll();
    });
    connect(list_, &QTableWidget::itemSelectionChanged, this, [this] {
        if (list_->currentRow() == 0) tickAll();
    });
    connect(&timer_, &QTimer::timeout, this, [this] { update(); });

    start_ = newButton("btnStart", "Начать", [this] { start(); });
    stop_ = newButton("btnStop", "Остановить", [this] { stop(); });
    settings_ =
        newButton("btnSearchSettings", "Настройка", [this] { TfmSearchSettings(*this).run(); });
    ok_ = newButton("btnOK", "OK", [this] { take(); });
    stop_->setEnabled(false);
    ok_->setEnabled(false);
    auto* buttons = new QHBoxLayout;
    for (Button* button : {start_, stop_, settings_}) buttons->addWidget(button);
    buttons->addStretch();
    buttons->addWidget(ok_);
    buttons->addWidget(newButton("btnClose", "Отмена", [this] { reject(); }));
    auto* column = new QVBoxLayout(this);
    column->addWidget(list_);
    column->addLayout(buttons);
}

void TfmDeviceSearch::tickAll() {
    for (int row = 1; row < list_->rowCount(); ++row) list_->tick(row, list_->isTicked(0));
}

// Nobody exchanges documents with the register while its port is searched.
void TfmDeviceSearch::start() {
    const auto before =
        driver().Run({Get("OFDExchangeSuspended"), Set("OFDExchangeSuspended", true)});
    wasSuspended_ = before.value<bool>(0);
    isSearching_ = true;
    isFound_ = false;
    for (std::size_t i = 0; i < search_.Ports.size(); ++i)
        search_.Ports[i]->Options.Selected = list_->isTicked(static_cast<int>(i) + 1);
    search_.Start();
    for (Button* button : {start_, settings_, ok_}) button->setEnabled(false);
    stop_->setEnabled(true);
    stop_->setFocus();
    showPorts();
    timer_.start(pause);
}

void TfmDeviceSearch::stop() {
    stop_->setEnabled(false);
    search_.Stop();
    update();
}

void TfmDeviceSearch::update() {
    if (search_.Completed()) end();
    showPorts();
}

void TfmDeviceSearch::showPorts() {
    for (std::size_t i = 0; i < search_.Ports.size(); ++i) {
        const int row = static_cast<int>(i) + 1;
        const TSearchState state = search_.Ports[i]->State();
        list_->setCell(row, 1, state.BaudRateText);
        list_->setCell(row, 2, state.Text);
        if (!state.DeviceFound || isFound_) continue;
        isFound_ = true;
        list_->selectRow(row);
        ok_->setEnabled(true);
        list_->setFocus();
    }
}

void TfmDeviceSearch::end() {
    if (!std::exchange(isSearching_, false)) return;
    timer_.stop();
    stop_->setEnabled(false);
    start_->setEnabled(true);
    settings_->setEnabled(true);
    if (!isFound_) start_->setFocus();
    guard([this] { driver().Set("OFDExchangeSuspended", wasSuspended_); });
}

void TfmDeviceSearch::take() {
    const int row = list_->selectedItems().empty() ? 0 : list_->currentRow();
    if (row == 0) return;
    const TSearchPort& port = *search_.Ports[row - 1];
    const TSearchState found = port.State();
    if (!found.DeviceFound) return;
    driver().Run({Set("BaudRate", found.BaudRate), Set("ComNumber", port.PortNumber),
                  Set("SysAdminPassword", found.DefSysPassword)});
    reject();
}

// A port gives up only after its current attempt.
void TfmDeviceSearch::reject() {
    if (isBusy()) return;
    timer_.stop();
    search_.Stop();
    work([this] {
        while (isSearching_ && !search_.Completed()) std::this_thread::sleep_for(pause);
    });
    end();
    Window::reject();
}

}  // namespace

void ShowFindDlg(Driver& driver, QWidget* owner) {
    TfmDeviceSearch window(driver, owner);
    if (driver.Get<bool>("AutoStartSearch")) window.start();
    window.run();
}

}  // namespace talvex
