// The window in which a person chooses the register and how it is connected, tests that, and opens
// all others.

#include <QGridLayout>
#include <QPushButton>

#include "dialogs/Windows.h"
#include "dialogs/connection/DeviceName.h"
#include "dialogs/connection/LinkFields.h"
#include "dialogs/frame/PageArea.h"
#include "dialogs/frame/Window.h"
#include "dialogs/property/About.h"
#include "dialogs/property/TimeZones.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "foundation/TimeZones.h"
#include "foundation/Version.h"

namespace talvex {

using Builder = std::remove_pointer_t<PageBuilder>;
Builder TfmSerialParams, TfmTCPParams, TfmDCOMParams, TfmTCPSocketParams, TfmPPPParams;

namespace {

struct ConnectionType {
    std::string_view text;
    int value;
    PageBuilder page;
    const char* info;
};
constexpr int local = 0, tcpSocket = 6, ppp = 7;
constexpr ConnectionType connectionTypes[] = {
    {"Локально", local, TfmSerialParams,
     "Тип подключения \"Локально\" используется\r\nдля локального подключения к ККТ через "
     "COM-порт"},
    {"TCP (Zorkan)", 1, TfmTCPParams,
     "Тип подключения \"TCP (Zorkan)\" используется\r\nдля удаленного подключения через ТСP "
     "используя Zorkan"},
    {"DCOM (Zorkan)", 2, TfmDCOMParams,
     "Тип подключения \"DCOM (Zorkan)\" используется\r\nдля удаленного подключения через DCOM "
     "используя Zorkan"},
    {"PPP", ppp, TfmPPPParams, "Подключение PPP"},
    {"TCP сокет", tcpSocket, TfmTCPSocketParams,
     "Подключение TCP socket используется для\r\nподключения к ККТ, поддерживающим TCP интерфейс"},
};

std::string_view searchFor(int connectionType) {
    return connectionType == tcpSocket ? "FindDeviceTCP" : "FindDevice";
}

// What a logical device keeps of the connection; there its name begins with LD.
constexpr const char* keptByDevice[] = {
    "Baudrate",      "ComNumber",        "Timeout",        "TCPPort",  "IPAddress",
    "ComputerName",  "UseIPAddress",     "ConnectionType", "EscapeIP", "EscapePort",
    "EscapeTimeout", "SysAdminPassword", "ProtocolType"};

// Calls that set the properties to what they are now.
ObjectCalls settingBack(Driver& driver, const ObjectCalls& reading) {
    const ObjectAnswer now = driver.Run(reading);
    ObjectCalls calls;
    for (std::size_t i = 0; i < reading.size(); ++i)
        calls.push_back(Set(reading[i].member, now.values[i]));
    return calls;
}

constexpr int fieldWidth = 34;  // characters

class TfmPropertyPage final : public Window {
  public:
    TfmPropertyPage(Driver& driver, QWidget* owner);

  protected:
    void reject() override;

  private:
    void describeOperator(Page& page);
    void describeDevice(Page& page);
    void describeZone(Page& page);
    QWidget* newButtons();

    void loadDevices();  // begins anew with the active one
    void load();         // what the driver is set to, which then is also what is stored
    void store(bool savesAll = false);  // also what the program has set before
    void storeDevice(bool savesAll);
    std::string state();  // of all that storeDevice() saves
    void remember();
    void takeBack();

    void showConnection();  // the page of the chosen type
    void showResult();
    void showRegisterZone();

    void chooseDevice();
    void chooseConnection();
    void openDialog(std::string_view name);
    void openTool(std::string_view name);
    void testConnection();
    void showTables();
    void setExchangeParams();
    void showAbout();
    void setRegisterZone();

    Setting *devices_, *connectionType_, *zone_;
    QWidget* registerZone_;
    PageArea* connection_ = new PageArea(*this);
    Page operator_, device_, timeZone_;
    QLineEdit* result_ = new QLineEdit;
    Button *find_, *apply_;
    int deviceIndex_ = 0, connectionIndex_ = -1;
    bool isLoading_ = false;
    std::string deviceNames_;
    std::optional<std::string> saved_;  // none while the window is being opened
    // Set the driver back to what was last stored: its connection, and what only store() changes.
    ObjectCalls connectionBack_, restBack_;
};

TfmPropertyPage::TfmPropertyPage(Driver& driver, QWidget* owner)
    : Window(driver, "", owner),
      operator_(*this, [this](Page& page) { describeOperator(page); }),
      device_(*this, [this](Page& page) { describeDevice(page); }),
      timeZone_(*this, [this](Page& page) { describeZone(page); }) {
    setWindowTitle(toQt("Talvex v" + GetFileVersionInfoStr() + " (64-bit)"));
    result_->setObjectName("edtResult");
    result_->setReadOnly(true);
    QLabel* const resultLabel = newLabel("Код ошибки:");
    result_->setAccessibleName(resultLabel->text());
    apply_ = newButton("btnApply", "Применить", [this] { store(true); });

    auto* fields = new QVBoxLayout;
    for (QWidget* part : {operator_.widget(), device_.widget(), static_cast<QWidget*>(connection_),
                          timeZone_.widget()})
        fields->addWidget(part);
    auto* result = new QHBoxLayout;
    result->addWidget(resultLabel);
    result->addWidget(result_, 1);
    auto* closing = new QHBoxLayout;
    closing->addStretch();
    closing->addWidget(newButton("btnOK", "ОК", [this] {
        store(true);
        accept();
    }));
    closing->addWidget(newButton("btnCancel", "Отмена", [this] { reject(); }));
    closing->addWidget(apply_);
    auto* grid = new QGridLayout(this);
    grid->setColumnStretch(0, 1);
    grid->addLayout(fields, 0, 0);
    grid->addWidget(newButtons(), 0, 1);
    grid->addLayout(result, 1, 0, 1, 2);
    grid->addLayout(closing, 2, 0, 1, 2);

    std::vector<Page*> pages = {&operator_, &device_, &timeZone_};
    for (const ConnectionType& type : connectionTypes)
        pages.push_back(&connection_->add(type.page));
    for (Page* page : pages) {
        page->onChange([this] { apply_->setEnabled(true); });
        page->setFieldWidth(fieldWidth);
    }
    devices_->onChange([this] {
        if (!isLoading_) chooseDevice();
    });
    connectionType_->onChange([this] {
        if (!isLoading_) chooseConnection();
    });
    guard([this] { loadDevices(); });
    saved_.emplace();
    guard([this] { saved_ = state(); });
}

void TfmPropertyPage::describeOperator(Page& page) {
    page.add(NumberEdit{.name = "edtPassword",
                        .caption = "Пароль:",
                        .place = "Password",
                        .isSecret = true,
                        .refusedAs = "Пароль"});
}

void TfmPropertyPage::describeDevice(Page& page) {
    devices_ = &page.add(DropDownList{.name = "cbDevices",
                                      .caption = "Логические устройства",
                                      .place = {},
                                      .texts = {},
                                      .actsAtOnce = true});
    QWidget* const edit = page.addButton(
        "btnDevices", "...", [this] { openDialog("Devices"); }, "Изменить список устройств");
    connectionType_ =
        &page.add(DropDownList{"cbConnectionType", "Подключение:", "ConnectionType", {}});
    std::vector<ListItem> types;
    for (const ConnectionType& type : connectionTypes)
        types.push_back({GetRes(type.text), type.value});
    connectionType_->setItems(types);
    Setting& password = page.add(NumberEdit{.name = "edtSysAdminPassword",
                                            .caption = "Пароль сист. администратора:",
                                            .place = "SysAdminPassword",
                                            .isSecret = true});
    Setting& protocol = addProtocolType(page);
    page.arrange({{devices_->widget(), edit},
                  {password.widget()},
                  {protocol.widget()},
                  {connectionType_->widget()}});
}

void TfmPropertyPage::describeZone(Page& page) {
    page.add(CheckBox{.name = "chbAutoSetTimeZone",
                      .caption = "Уст. час. зону перед открытием смены.",
                      .place = "AutoSetTimeZone",
                      .isNumber = true});
    zone_ = &page.add(DropDownList{"cbTimeZones", "Час. зона", "TimeZone", {}}).wide();
    const std::string system = TimeZoneName(SystemTimeZone());
    std::vector<ListItem> zones = {
        {GetRes("(Авто) - Часовая зона ОС: ") +
             (system.empty() ? GetRes("Невозможно опредлить зону ОС!") : system),
         0}};
    for (int i = westernmostZone; i <= easternmostZone; ++i)
        zones.push_back({std::to_string(i) + " - " + TimeZoneName(i), i});
    zone_->setItems(zones);
    registerZone_ = page.addNote("Label2", "");
    page.addButton("Button1", "Уст. часовую зону", [this] { setRegisterZone(); });
}

QWidget* TfmPropertyPage::newButtons() {
    auto* column = new QVBoxLayout;
    const auto add = [&](const char* name, std::string_view caption, auto handler) {
        Button* button = newButton(name, caption, handler);
        column->addWidget(button);
        return button;
    };
    add("btnConnect", "Проверка связи", [this] { testConnection(); });
    find_ = add("btnFind", "Поиск оборудования...",
                [this] { openTool(searchFor(connectionType_->number())); });
    add("btnSetExchangeParams", "Параметры обмена...", [this] { setExchangeParams(); });
    add("btnShowTable", "Таблицы...", [this] { showTables(); });
    add("btnService", "Сервис...", [this] { openTool("Service"); });
    add("btnExtended", "Дополнит. параметры...", [this] { openDialog("AdditionalParams"); });
    add("btnAbout", "О драйвере...", [this] { showAbout(); });
    column->addStretch();
    auto* buttons = new QWidget;
    buttons->setLayout(column);
    return buttons;
}

// The host may have looked at another device meanwhile: what is shown here is stored over the
// device that the cursor is on.
void TfmPropertyPage::loadDevices() {
    std::vector<ListItem> devices;
    work([&] {
        driver().Call("Disconnect");
        driver().Call("GetActiveLD");
        if (driver().Call("GetParamLD") != 0) driver().Call("EnumLD");
        const auto list = driver().Run({Call("GetCountLD"), Get("LDCount"), Get("LDIndex")});
        if (list.code != 0) return;
        ObjectCalls calls;
        for (int i = 0; i < list.value<int>(0); ++i)
            calls.insert(calls.end(),
                         {Set("LDIndex", i), Call("EnumLD"), Get("LDName"), Get("LDNumber")});
        deviceIndex_ = list.value<int>(1);
        calls.insert(calls.end(), {Set("LDIndex", deviceIndex_), Call("EnumLD")});
        const auto answer = driver().Run(calls);
        for (std::size_t i = 0; i + 1 < answer.values.size(); i += 2)
            devices.push_back(
                {GetDeviceName(answer.value<std::string>(i), answer.value<int>(i + 1)),
                 static_cast<int>(i / 2)});
    });
    deviceNames_.clear();
    for (const ListItem& device : devices) deviceNames_ += device.text + "\n";
    isLoading_ = true;
    devices_->setItems(devices);
    devices_->show(Variant(LONG{deviceIndex_}));
    devices_->widget()->setEnabled(devices.size() > 1);
    isLoading_ = false;
    load();
}

void TfmPropertyPage::load() {
    isLoading_ = true;
    guard([this] {
        for (Page* page : {&operator_, &device_, &timeZone_}) page->load();
        if (!connectionType_->value()) connectionType_->show(Variant(LONG{local}));
    });
    isLoading_ = false;
    guard([this] { remember(); });
    showConnection();
    guard([this] { store(); });
}

void TfmPropertyPage::showConnection() {
    const int type = connectionType_->number();
    const auto row = std::find_if(std::begin(connectionTypes), std::end(connectionTypes),
                                  [&](const ConnectionType& row) { return row.value == type; });
    connectionIndex_ = static_cast<int>(row - std::begin(connectionTypes));
    connection_->show(connectionIndex_);
    connectionType_->widget()->setToolTip(toQt(row->info));
    guard([this] { connection_->shown()->load(); });
    find_->setEnabled(type != ppp);
}

void TfmPropertyPage::store(bool savesAll) {
    operator_.check();
    connection_->shown()->check();
    device_.check();
    try {
        operator_.store();
        connection_->shown()->store();
        device_.store();
        timeZone_.store();
        work([&] { storeDevice(savesAll); });
    } catch (const std::exception&) {
        takeBack();
        throw;
    }
    remember();
    apply_->setEnabled(false);
}

void TfmPropertyPage::storeDevice(bool savesAll) {
    ObjectCalls reading;
    for (const char* name : keptByDevice) reading.push_back(Get(name));
    const ObjectAnswer values = driver().Run(reading);
    ObjectCalls storing = {Set("ModelIndex", 0)};
    for (std::size_t i = 0; i < std::size(keptByDevice); ++i)
        storing.push_back(Set("LD" + std::string(keptByDevice[i]), values.values[i]));
    if (driver().Get<int>("LDCount") > 0) storing.push_back(Call("SetParamLD"));
    driver().Do(storing);
    const std::string now = state();
    if (saved_ && *saved_ != now) {
        driver().Do({Call("SaveParams")});
        saved_ = now;
    } else if (savesAll) {
        driver().Call("SaveParams");  // not everybody may save the settings that he uses
    }
}

std::string TfmPropertyPage::state() {
    ObjectCalls reading = {Get("PlainTransferMode"), Get("AutoSetTimeZone"), Get("TimeZone")};
    for (const char* name : keptByDevice) reading.push_back(Get(name));
    std::string state = deviceNames_;
    for (const Variant& value : driver().Run(reading).values) state += value.utf8() + "\n";
    return state;
}

void TfmPropertyPage::remember() {
    ObjectCalls connection = {Get("PlainTransferMode")};
    ObjectCalls rest = {Get("Password"), Get("AutoSetTimeZone"), Get("TimeZone")};
    for (const char* name : keptByDevice) {
        connection.push_back(Get(name));
        rest.push_back(Get("LD" + std::string(name)));
    }
    connectionBack_ = settingBack(driver(), connection);
    restBack_ = settingBack(driver(), rest);
    restBack_.push_back(Call("SetParamLD"));
}

// What could not be stored must not reach the register, nor be stored by the host's next call.
void TfmPropertyPage::takeBack() {
    driver().Run(connectionBack_);
    driver().Run(restBack_);
}

// Choosing another type of connection has written that of the one before into the driver.
void TfmPropertyPage::reject() {
    if (isBusy()) return;
    guard([this] { driver().Run(connectionBack_); });
    Window::reject();
}

void TfmPropertyPage::chooseDevice() {
    const int chosen = devices_->number();
    try {
        store();
    } catch (const std::exception&) {
        isLoading_ = true;
        devices_->show(Variant(LONG{deviceIndex_}));
        isLoading_ = false;
        throw;
    }
    guard([&] {
        work([&] {
            driver().Do(
                {Set("LDIndex", chosen), Call("EnumLD"), Call("SetActiveLD"), Call("SaveParams")});
        });
    });
    loadDevices();
}

void TfmPropertyPage::chooseConnection() {
    try {
        connection_->shown()->check();
    } catch (const std::exception&) {
        isLoading_ = true;
        connectionType_->show(Variant(LONG{connectionTypes[connectionIndex_].value}));
        isLoading_ = false;
        throw;
    }
    connection_->shown()->store();
    showConnection();
}

// What it changes is shown afterwards; what was typed here is not lost.
void TfmPropertyPage::openDialog(std::string_view name) {
    store();
    showWindow(name, driver(), this);
    work([this] { driver().Call("SetActiveLD"); });
    loadDevices();
}

// What it changes of the connection becomes the device's.
void TfmPropertyPage::openTool(std::string_view name) {
    store();
    showWindow(name, driver(), this);
    loadDevices();
}

void TfmPropertyPage::testConnection() {
    store();
    std::string text;
    bool isConnected = false;
    work([&] {
        const auto answer =
            driver().Run({Call("LockPort"), Call("Connect"), Call("ReadSerialNumber"),
                          Get("UDescription"), Get("SerialNumber")});
        isConnected = answer.code == 0;
        text = isConnected ? Format("%s № %s", trimRight(answer.value<std::string>(0)),
                                    answer.value<std::string>(1))
                           : Format("%d: %s", answer.code, answer.text);
    });
    result_->setText(toQt(text));
    if (isConnected) showRegisterZone();
    work([this] {
        driver().Call("UnlockPort");
        driver().Call("Disconnect");
    });
}

void TfmPropertyPage::showRegisterZone() {
    std::string name;
    work([&] { name = TimeZoneName(GetKKTTimeZone(driver())); });
    timeZone_.setNote(registerZone_, name.empty() ? GetRes("Не могу опредлить час. зону ККТ")
                                                  : GetRes("Час. зона ККТ: ") + name);
}

void TfmPropertyPage::showTables() {
    store();
    int code = 0;
    work([&] { code = driver().Run({Call("LockPort"), Call("Connect")}).code; });
    if (code == 0) {
        guard([this] { showWindow("Tables", driver(), this); });
        loadDevices();
    }
    showResult();
    work([this] {
        driver().Call("Disconnect");
        driver().Call("UnlockPort");
    });
}

void TfmPropertyPage::showResult() {
    const auto answer = driver().Run({Get("ResultCode"), Get("ResultCodeDescription")});
    result_->setText(toQt(Format("%d: %s", answer.value<int>(0), answer.value<std::string>(1))));
}

// The time-out that a register was given for its port is not the one of this connection.
void TfmPropertyPage::setExchangeParams() {
    store();
    const int timeout = driver().Get<int>("Timeout");
    guard([this] { showWindow("ExchangeParams", driver(), this); });
    driver().Set("Timeout", timeout);
    load();
}

void TfmPropertyPage::showAbout() {
    std::string server = GetRes(text::Unavailable);
    work([&] {
        if (driver().Get<bool>("ServerConnected"))
            server = driver().Get<std::string>("ServerVersion") + " (64-bit)";
    });
    ShowAboutBox(
        driver(), this, text::Product,
        {Format(GetRes("Версия драйвера: %s"), GetFileVersionInfoStr()) + " (64-bit) ТС ПИоТ",
         Format(GetRes("Версия сервера: %s"), server)});
}

void TfmPropertyPage::setRegisterZone() {
    store();
    const int zone = zone_->number() == 0 ? SystemTimeZone() : zone_->number();
    bool isSet = false;
    work([&] { isSet = SetKKTTimeZone(driver(), zone); });
    if (isSet) {
        showMessage(GetRes("Установлена часовая зона: ") + TimeZoneName(zone));
    } else {
        showError(GetRes("Не удалось установить часовую зону."));
    }
    showRegisterZone();
}

}  // namespace

void ShowPropertyPage(Driver& driver, QWidget* owner) { TfmPropertyPage(driver, owner).run(); }

}  // namespace talvex
