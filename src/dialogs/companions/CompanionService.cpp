/*
 * Starts, stops and restarts a companion service and gives a settings page the controls for it.
 * The page watches the service with two functions: the first looks up its state and stores it in
 * the CompanionService, the second brings the note and the buttons in line with it. Failures to
 * start or stop are thrown as exceptions with a text for the person.
 */
#include "dialogs/companions/CompanionService.h"

#include <QWidget>

#include "foundation/Format.h"
#include "foundation/Texts.h"
#include "link/ServiceManager.h"

namespace talvex {

namespace {

void start(const std::string& name) {
    if (!ServiceStart(name, Asking::Allowed))
        throw std::runtime_error(Format(GetRes("Служба %s не запущена"), name));
}

void stop(const std::string& name) {
    if (!ServiceStop(name, Asking::Allowed))
        throw std::runtime_error(Format(GetRes("Служба %s не остановлена"), name));
}

}  // namespace

void CompanionService::restart() const {
    if (!ServiceRunning(name)) return;
    stop(name);
    start(name);
}

// The handlers keep references to `page` and `service`, so both have to outlive the controls.
void addServiceControls(Page& page, CompanionService& service, std::function<void()> show) {
    QWidget* const state = page.addNote("lblMessage", " ");
    QWidget* const startButton =
        page.addButton("btnStartService", "Запустить службу",
                       [&page, &service] { page.work([&] { start(service.name); }); });
    QWidget* const stopButton =
        page.addButton("btnStopService", "Остановить службу",
                       [&page, &service] { page.work([&] { stop(service.name); }); });
    page.putBeside(startButton, stopButton);
    // Both stay disabled until the first look at the service has shown which of them applies.
    startButton->setEnabled(false);
    stopButton->setEnabled(false);
    page.watch(
        [&service] {
            service.isInstalled = ServiceInstalled(service.name);
            // Running implies installed here, which is why the stop button needs to test only
            // isRunning.
            service.isRunning = service.isInstalled && ServiceRunning(service.name);
        },
        [&page, &service, state, startButton, stopButton, show = std::move(show)] {
            page.setNote(state, GetRes(!service.isInstalled ? "Служба не установлена"
                                       : service.isRunning ? "Служба запущена"
                                                           : "Служба остановлена"));
            startButton->setEnabled(service.isInstalled && !service.isRunning);
            stopButton->setEnabled(service.isRunning);
            show();
        });
}

}  // namespace talvex
