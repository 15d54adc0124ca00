/*
 * Builds the page for registers connected through the PPP service. The mode buttons write straight
 * to the register's tables through the driver. The device buttons change a list in memory, which
 * reaches the configuration file and the service only with btnApplyChanges. Handlers that change
 * or save the settings first make sure that the file has been read, and the state of the service
 * decides whether they can be used at all.
 */
#include <QWidget>

#include "dialogs/companions/AddPPPDevice.h"
#include "dialogs/companions/CompanionService.h"
#include "foundation/Log.h"
#include "foundation/Texts.h"
#include "link/IPUtils.h"
#include "link/PPPServiceSettings.h"

namespace talvex {

namespace {

constexpr int firstServerPort = 7700, registerPort = 7778, socksPort = 1080;

struct PPPService {
    CompanionService service = {PPPServiceName};
    TPPPServiceSettings settings;
    bool isRead = false;  // once: devices that are not applied yet must stay

    void read() {
        const Path file = TPPPServiceSettings::GetPPPServiceConfigFileName();
        // Without a file name nothing is marked as read, so a later call tries again. The flag is
        // set only after ReadFromFile has returned, so an exception there leaves it unset as well.
        if (isRead || file.empty()) return;
        settings.ReadFromFile(file);
        isRead = true;
    }

    // The cells follow the column headings of lvDevices, and the rows the order of Devices, as the
    // delete button uses the row number as an index.
    TableRows rows() const {
        TableRows rows;
        for (const TPPPDevice& device : settings.Devices)
            rows.push_back({"COM" + std::to_string(device.ComNumber),
                            std::to_string(device.TCPPort), std::to_string(device.TCPPortKKT),
                            std::to_string(device.SocksPort), device.IP, device.IPKKT});
        return rows;
    }
};

// Writes one number to row 1 of a table. The four properties that are set for it are all named in
// Keep first; one added to the Set list needs its Keep too.
void writeTable(Driver& driver, int table, int field, int value) {
    driver.Do({Keep("TableNumber"), Keep("RowNumber"), Keep("FieldNumber"),
               Keep("ValueOfFieldInteger"), Set("TableNumber", table), Set("RowNumber", 1),
               Set("FieldNumber", field), Set("ValueOfFieldInteger", value), Call("WriteTable")});
}

void writeSocks(Driver& driver, const std::string& server) try {
    constexpr int table = 16;
    // Parsed before the first write, so an address that raises an exception here leaves the table
    // untouched.
    const TIPv4 address = IPUtils::StrToIPv4(server);
    int field = 19;
    for (const int value :
         {1, int{address.A}, int{address.B}, int{address.C}, int{address.D}, socksPort})
        writeTable(driver, table, field++, value);
} catch (const std::exception& error) {
    // The cause goes to the log, since the exception that replaces it has only a general text.
    Logger().Write(LogLevel::Error, error.what());
    throw std::runtime_error(GetRes("Ошибка записи адреса SOCKS сервера в таблицу"));
}

}  // namespace

// Everything here acts at once and by its own buttons: the service belongs to the whole computer.
void TfmPPP(Page& page) {
    auto& ppp = page.own<PPPService>();
    const auto addMode = [&](const char* name, std::string_view caption, int mode) {
        // `mode` is captured by value because it is gone once addMode returns, long before the
        // click.
        return page.addButton(name, caption, [&page, mode] {
            constexpr int table = 21, field = 1;
            page.work([&] { writeTable(page.driver(), table, field, mode); });
            page.showMessage(GetRes("Параметры успешно записаны") + "\r\n" +
                             GetRes("Перезагрузите ККТ для вступления в силу"));
        });
    };
    page.addNote("lbl1",
                 "Режим подключения по PPP протоколу включается в таблице 21.\n"
                 "Значение 1: работа через RS-232 (у некоторых моделей USB)\n"
                 "Значение 3: работа по USB VCOM (у некоторых моделей Bluetooth)\n"
                 "После записи параметра требуется перезагрузка.");
    addMode("btnSetPPPRs232", "Перевести устройство в режим PPP (RS-232)", 1);
    addMode("btnSetPPPVCOM", "Перевести устройство в режим PPP (USB VCOM)", 3);
    addMode("btnResetPPP", "Выключить режим PPP в устройстве", 0);

    Setting& devices = page.add(Table{"lvDevices",
                                      "Настройки PPP устройств",
                                      {},
                                      {"COM порт", "Порт сервера", "Порт ККТ", "SOCKS порт",
                                       "IP хоста", "IP ККТ"}})
                           .wide();
    const auto showDevices = [&] { devices.setRows(ppp.rows()); };
    // The service may have been installed since the page was opened.
    const auto prepare = [&] {
        if (!ppp.isRead) page.load();
    };
    QWidget* const add = page.addButton(
        "btnAddDevice", "Добавить устройство автоматически", [&, prepare, showDevices] {
            // Before anything is added, the stored devices have to be in the list, or applying
            // would save the new one alone. The handler holds copies of prepare and showDevices,
            // which are locals of TfmPPP.
            prepare();
            int comNumber = page.driver().Get<int>("ComNumber");
            bool setupSocks = false;
            if (!ShowAddPPPDeviceDlg(page.window(), comNumber, setupSocks)) return;
            ppp.settings.AddAuto(comNumber, firstServerPort, registerPort);
            showDevices();
            // Counts on AddAuto having put the new device at the end of the list.
            const std::string server = ppp.settings.Devices.back().IPKKT;
            if (setupSocks) page.work([&] { writeSocks(page.driver(), server); });
        });
    QWidget* const remove =
        page.addButton("btnDeleteDevice", "Удалить устройство", [&, showDevices] {
            // With no row chosen there is no index to erase at.
            if (!devices.value()) return;
            ppp.settings.Devices.erase(ppp.settings.Devices.begin() + devices.number());
            showDevices();
        });

    page.putBeside(add, remove);

    page.addNote("lbl2", "Настройки службы Ombrith");
    Setting& log = page.add(CheckBox{"chkLogEnabled", "Вести лог", ppp.settings.Log});
    Setting& firewall =
        page.add(CheckBox{"chkAddFirewallRule", "Добавлять правила для брандмауэра для TCP портов",
                          ppp.settings.AddFirewallRule});
    QWidget* const apply = page.addButton(
        "btnApplyChanges", "Применить изменения и перезапустить службу", [&, prepare] {
            // Settings that were not read yet would overwrite the file with an empty list of
            // devices.
            prepare();
            ppp.settings.Log = log.isTicked();
            ppp.settings.AddFirewallRule = firewall.isTicked();
            page.work([&] {
                // The file comes first, as the restarted service is to find the new settings.
                ppp.settings.SaveToFile(TPPPServiceSettings::GetPPPServiceConfigFileName());
                ppp.service.restart();
            });
            page.showMessage(GetRes("Изменения сохранены"));
        });
    // Disabled until the first look at the service shows that it is installed.
    for (QWidget* button : {add, remove, apply}) button->setEnabled(false);
    addServiceControls(page, ppp.service, [&ppp, add, remove, apply] {
        for (QWidget* button : {add, remove, apply}) button->setEnabled(ppp.service.isInstalled);
    });

    page.keepIn([&] { ppp.read(); }, {});
    page.onLoad(showDevices);
}

}  // namespace talvex
