// Where a person keeps several registers, each as a named device: adds, renames and deletes them.
// Their connections are set in the property window.

#include <QAction>
#include <QGridLayout>
#include <QListWidget>

#include "dialogs/connection/DeviceName.h"
#include "dialogs/frame/Window.h"
#include "foundation/Texts.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

// The first is in characters, for the name field; at the second, adding is switched off.
constexpr int longestName = 20, mostDevices = 99;

// The driver holds the devices and this window only shows them: row i is the device at LDIndex i.
// Adding and deleting go to the driver and then read the whole list anew through updatePage(),
// while rename() touches the current row alone.
class TfmLogicDevice final : public Window {
  public:
    TfmLogicDevice(Driver& driver, QWidget* owner);

  private:
    void addAction(const char* name, std::string_view caption, const QKeySequence& key,
                   void (TfmLogicDevice::*handler)());
    void updatePage();
    void select(int row);
    void add();
    void remove();
    void rename();

    QLineEdit* name_ = new QLineEdit;
    QListWidget* list_ = new QListWidget;
    Button *add_, *delete_;
};

TfmLogicDevice::TfmLogicDevice(Driver& driver, QWidget* owner)
    : Window(driver, "Логические устройства", owner) {
    QLabel* const nameLabel = newLabel("Название устройства:");
    name_->setObjectName("edtDeviceName");
    name_->setAccessibleName(nameLabel->text());
    name_->setMaxLength(longestName);
    QLabel* const listLabel = newLabel("Список устройств:");
    list_->setObjectName("lbDevice");
    list_->setAccessibleName(listLabel->text());
    // The list's own actions become its context menu, so addAction() serves both the menu and the
    // keys.
    list_->setContextMenuPolicy(Qt::ActionsContextMenu);
    add_ = newButton("btnAdd", "Добавить", [this] { add(); });
    delete_ = newButton("btnDelete", "Удалить", [this] { remove(); });
    addAction("mitIns", "Добавить", Qt::Key_Insert, &TfmLogicDevice::add);
    addAction("mitDel", "Удалить", Qt::Key_Delete, &TfmLogicDevice::remove);
    Button* const close = newButton("btnClose", "Закрыть", [this] { reject(); });

    auto* grid = new QGridLayout(this);
    grid->addWidget(nameLabel, 0, 0);
    grid->addWidget(name_, 1, 0);
    grid->addWidget(listLabel, 2, 0);
    grid->addWidget(list_, 3, 0, 3, 1);
    grid->addWidget(add_, 3, 1);
    grid->addWidget(delete_, 4, 1, Qt::AlignTop);
    grid->addWidget(close, 5, 1);
    grid->setRowStretch(4, 1);
    // The focus starts here and not in the name field, where each key typed would rename a device.
    close->setFocus();

    // textEdited comes from the person's typing only, not from setText() or clear(), so showing a
    // name never writes it back.
    connect(name_, &QLineEdit::textEdited, this, [this] { guard([this] { rename(); }); });
    connect(list_, &QListWidget::currentRowChanged, this,
            [this](int row) { guard([&] { select(row); }); });
    // By then select() has already put that device before the driver.
    connect(list_, &QListWidget::itemActivated, this, &QDialog::accept);
    // Comes last because it uses the fields and buttons made above. With guard a failing driver
    // gives a message, and the window still opens.
    guard([this] { updatePage(); });
}

void TfmLogicDevice::addAction(const char* name, std::string_view caption, const QKeySequence& key,
                               void (TfmLogicDevice::*handler)()) {
    auto* action = new QAction(translated(caption), list_);
    action->setObjectName(name);
    action->setShortcut(key);
    // The keys work only while the list has the focus; in the name field, Delete goes on deleting
    // letters.
    action->setShortcutContext(Qt::WidgetShortcut);
    connect(action, &QAction::triggered, this,
            [this, handler] { guard([&] { (this->*handler)(); }); });
    list_->addAction(action);
}

void TfmLogicDevice::updatePage() {
    // The current index is read before the loop below, whose calls move LDIndex; select() puts it
    // back at the end.
    const auto devices = driver().Run({Get("LDCount"), Get("LDIndex")});
    const int count = devices.value<int>(0), current = devices.value<int>(1);
    ObjectCalls calls;
    for (int i = 0; i < count; ++i)
        calls.insert(calls.end(),
                     {Set("LDIndex", i), Call("EnumLD"), Get("LDName"), Get("LDNumber")});
    const ObjectAnswer names = driver().Run(calls);
    {
        // Otherwise clearing and filling the list would report row changes, and each would call
        // select() and move LDIndex.
        const QSignalBlocker quiet(list_);
        list_->clear();
        // The values come in pairs, a name and a number: three devices give six values, read at i
        // = 0, 2 and 4. The bound also copes with an empty answer and with one that ends inside a
        // pair.
        for (std::size_t i = 0; i + 1 < names.values.size(); i += 2)
            list_->addItem(
                toQt(GetDeviceName(names.value<std::string>(i), names.value<int>(i + 1))));
    }
    add_->setEnabled(count < mostDevices);
    delete_->setEnabled(count > 0);
    name_->setEnabled(count > 0);
    name_->clear();
    if (count > 0) select(current);
}

// The driver then has the chosen device before it, which the other actions are about.
void TfmLogicDevice::select(int row) {
    // The list reports -1 when no row is current.
    if (row < 0) return;
    const auto device = driver().Run({Set("LDIndex", row), Call("EnumLD"), Get("LDName")});
    // Without a name in the answer, the row and the name field stay as they are.
    if (device.values.empty()) return;
    // Setting the row would otherwise report a change and call this method again.
    const QSignalBlocker quiet(list_);
    list_->setCurrentRow(row);
    name_->setText(toQt(device.value<std::string>(0)));
}

void TfmLogicDevice::add() {
    // The key and the menu get here even when the button is off, so its state is what keeps the
    // limit.
    if (!add_->isEnabled()) return;
    const int number = driver().Call("GetFreeLDNumber");
    // A new device starts with these values, and AddLD comes after them all. The free number makes
    // the name: 3 gives "Устройство №3".
    driver().Do({Set("LDUseIPAddress", false), Set("LDTCPPort", 7778), Set("LDTimeout", 3000),
                 Set("LDBaudrate", 1), Set("LDComNumber", 1), Set("LDConnectionType", 0),
                 Set("LDComputerName", GetCompName()), Set("LDEscapeIP", "127.0.0.1"),
                 Set("LDEscapePort", 1000),
                 Set("LDName", GetRes("Устройство №") + std::to_string(number)), Call("AddLD")});
    updatePage();
}

void TfmLogicDevice::remove() {
    if (!delete_->isEnabled()) return;
    // Names no device: it is about the one that select() last put before the driver.
    driver().Do({Call("DeleteLD")});
    updatePage();
}

// With every key, so that nobody has to find out how to end it.
void TfmLogicDevice::rename() {
    if (!list_->currentItem()) return;
    const std::string name = fromQt(name_->text());
    const auto device = driver().Run({Get("LDNumber"), Set("LDName", name), Call("SetParamLD")});
    if (device.code != 0) {
        // First the name the driver still has goes back into the field, then the message comes,
        // since showError() returns only when it is closed.
        select(list_->currentRow());
        showError(device.text);
        return;
    }
    // Only this row's text changes. updatePage() would clear and refill the name field under the
    // person's hands.
    list_->currentItem()->setText(toQt(GetDeviceName(name, device.value<int>(0))));
}

}  // namespace

void ShowDevicesDlg(Driver& driver, QWidget* owner) { TfmLogicDevice(driver, owner).run(); }

}  // namespace talvex
