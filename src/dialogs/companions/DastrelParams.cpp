/*
 * Builds the settings page of the Dastrel service. Loading reads the parameters from the service's
 * ini file and shows them in the controls; the apply button takes them back from the controls,
 * saves the file and restarts the service.
 */
#include "dialogs/companions/CompanionService.h"
#include "dialogs/frame/Choosing.h"
#include "foundation/Folders.h"
#include "foundation/Texts.h"
#include "link/ServerParams.h"

namespace talvex {

namespace {

struct Dastrel {
    CompanionService service = {"Dastrel"};
    TServerParamsRec params;

    static Path file() { return GetModulePath() / "Dastrel" / "Dastrel.ini"; }

    void write() const {
        // Saving needs the folder, which may not exist before the first change.
        createFolder(file().parent_path(), Access::Everyone);
        params.Save(file());
    }
};

}  // namespace

// Everything here acts at once and by its own buttons: the service belongs to the whole computer.
void TfmDastrelParams(Page& page) {
    constexpr int lastPort = 65535;
    // The page owns this object because the handlers below refer to it long after this function
    // has returned.
    auto& proxy = page.own<Dastrel>();
    addServiceControls(page, proxy.service);
    Setting& port =
        page.add(NumberEdit{.name = "edtPort", .caption = "Порт:", .place = {}, .most = lastPort});
    Setting& log = page.add(CheckBox{"chkLog", "Вести лог", {}});
    Setting& logEx = page.add(CheckBox{"chkLogEx", "Расширенный лог", {}});
    Setting& logFile = page.add(TextEdit{"edtLogFileName", "Файл лога:", {}});
    QWidget* const choose = addFileButton(page, "btnOpen", logFile, "*.txt (*.txt);;*.* (*)");
    page.addGroup("grp1", "Сервер",
                  {{port.widget()}, {log.widget()}, {logEx.widget()}, {logFile.widget(), choose}});
    page.addButton("btnRestart", "Применить изменения", [&] {
        proxy.params = {port.number(), log.isTicked(), logEx.isTicked(), logFile.text()};
        page.work([&] {
            proxy.write();
            // Only after the file is written, so that the service comes up with the new
            // parameters. A service that is not running is left alone.
            proxy.service.restart();
        });
        page.showMessage(GetRes("Изменения применены."));
    });
    page.keepIn([&] { proxy.params.Read(Dastrel::file()); }, {});
    page.onLoad([&] {
        port.show(Variant(LONG{proxy.params.Port}));
        log.show(Variant(proxy.params.Log));
        logEx.show(Variant(proxy.params.LogEx));
        logFile.show(Variant(proxy.params.LogFileName));
    });
}

}  // namespace talvex
