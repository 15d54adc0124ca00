#include "dialogs/services/CompanionService.h"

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

ServiceControls addServiceControls(Page& page, CompanionService& service,
                                   std::function<void()> show) {
    ServiceControls controls;
    controls.state = page.addNote("lblMessage", " ");
    controls.start = page.addButton("btnStartService", "Запустить службу",
                                    [&page, &service] { page.work([&] { start(service.name); }); });
    controls.stop = page.addButton("btnStopService", "Остановить службу",
                                   [&page, &service] { page.work([&] { stop(service.name); }); });
    controls.start->setEnabled(false);
    controls.stop->setEnabled(false);
    page.watch(
        [&service] {
            service.isInstalled = ServiceInstalled(service.name);
            service.isRunning = service.isInstalled && ServiceRunning(service.name);
        },
        [&page, &service, controls, show = std::move(show)] {
            page.setNote(controls.state, GetRes(!service.isInstalled ? "Служба не установлена"
                                                : service.isRunning ? "Служба запущена"
                                                                    : "Служба остановлена"));
            controls.start->setEnabled(service.isInstalled && !service.isRunning);
            controls.stop->setEnabled(service.isRunning);
            show();
        });
    return controls;
}

}  // namespace talvex
