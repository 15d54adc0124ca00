/*
 * Runs a small modal dialog that proposes a serial port, lets the person choose another one and
 * tick whether the SOCKS address is to be set up, and hands both answers back through the caller's
 * variables.
 */
#include "dialogs/companions/AddPPPDevice.h"

#include <QVBoxLayout>

#include "dialogs/equipment/ComPorts.h"
#include "dialogs/frame/Window.h"

namespace talvex {

namespace {

constexpr int lastPort = 255;

class TfmAddPPPDeviceDlg final : public Window {
  public:
    TfmAddPPPDeviceDlg(Window& owner, int comNumber)
        : Window(owner.driver(), "Добавить", &owner),
          fields_(*this, [this](Page& page) { describe(page); }) {
        // A proposal outside 1 to 255 becomes 1, so 0 or 300 both open the dialog on COM1.
        port_->show(Variant(LONG{comNumber >= 1 && comNumber <= lastPort ? comNumber : 1}));
        setupSocks_->show(Variant(true));
        Button* const ok = newButton("btnOK", "ОК", [this] { accept(); });
        ok->setDefault(true);
        auto* buttons = new QHBoxLayout;
        buttons->addStretch();
        buttons->addWidget(ok);
        buttons->addWidget(newButton("btnCancel", "Отмена", [this] { reject(); }));
        auto* column = new QVBoxLayout(this);
        column->addWidget(fields_.widget());
        column->addLayout(buttons);
    }

    int comNumber() const { return port_->number(); }
    bool setupSocks() const { return setupSocks_->isTicked(); }

  private:
    void describe(Page& page) {
        page.addNote("lbl2", "Выберите COM-порт устройства");
        port_ = &addComPorts(page, "cbCOMPort", "COM порт:", {}, lastPort);
        setupSocks_ = &page.add(CheckBox{"chkSetupSocks", "Настроить адрес SOCKS сервера", {}});
    }

    // These pointers have to stand before fields_: its construction runs describe, which fills
    // them, and initializers that ran later would set them back to null.
    Setting *port_ = nullptr, *setupSocks_ = nullptr;
    Page fields_;
};

}  // namespace

// After a cancel both variables keep what the caller had put in.
bool ShowAddPPPDeviceDlg(Window& owner, int& comNumber, bool& setupSocks) {
    TfmAddPPPDeviceDlg dialog(owner, comNumber);
    if (!dialog.run()) return false;
    comNumber = dialog.comNumber();
    setupSocks = dialog.setupSocks();
    return true;
}

}  // namespace talvex
