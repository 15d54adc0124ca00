#include "dialogs/firmware/ManualUpdate.h"

#include <QWidget>

#include "dialogs/firmware/FirmwareSources.h"
#include "foundation/Format.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr int running = 1;

std::string failure(std::string_view reason) { return GetRes("Ошибка: ").append(reason); }

}  // namespace

void ManualUpdate::addTo(Page& page, const Setting& method, Typed typed) {
    page_ = &page;
    typed_ = std::move(typed);
    check_ =
        page.addButton("btnCheckConnection", "Проверить наличие обновления", [this] { check(); });
    update_ = page.addButton("btnUpdateFirmware", "Обновить прошивку сейчас",
                             [this, &method] { start(method.number()); });
    page.putBeside(check_, update_);
    memo_ = &page.add(TextView{"Memo", "Ход обновления"});
    showButtons();
    page.watch([this] { look(); }, [this] { showProgress(); });
}

void ManualUpdate::find() {
    if (!isRunning_ && page_->driver().Get<int>("UpdateFirmwareStatus") == running) begin();
}

void ManualUpdate::begin() {
    status_ = running;
    message_.clear();
    isRunning_ = true;
}

void ManualUpdate::forget() {
    fetch_ = nullptr;
    showButtons();
}

void ManualUpdate::allow(bool isPossible) {
    isPossible_ = isPossible;
    showButtons();
}

void ManualUpdate::showButtons() {
    check_->setEnabled(isPossible_ && !isRunning_);
    update_->setEnabled(fetch_ && !isRunning_);
}

void ManualUpdate::check() {
    forget();
    say("");
    const TFirmwareUpdateParams params = typed_();
    FirmwareAnswer answer;
    page_->work([&] {
        try {
            answer = askForFirmware(page_->driver(), params);
        } catch (const std::exception& error) {
            answer.text = failure(error.what());
        }
    });
    say(answer.text);
    fetch_ = answer.fetch;
    showButtons();
}

void ManualUpdate::start(int method) {
    say("");
    std::string refusal;
    page_->work([&] {
        try {
            const ObjectAnswer answer =
                page_->driver().Run({Set("FileName", fetch_().string()),
                                     Set("UpdateFirmwareMethod", method), Call("UpdateFirmware")});
            if (answer.code != 0) refusal = failure(Format("%d, %s", answer.code, answer.text));
        } catch (const std::exception& error) {
            refusal = failure(error.what());
        }
    });
    if (!refusal.empty()) return say(refusal);
    begin();
    forget();
}

void ManualUpdate::look() {
    if (!isRunning_) return;
    const ObjectAnswer answer =
        page_->driver().Run({Get("UpdateFirmwareStatus"), Get("UpdateFirmwareStatusMessage")});
    status_ = answer.value<int>(0);
    message_ = answer.value<std::string>(1);
    if (status_ != running) page_->driver().Call("Disconnect");
}

void ManualUpdate::showProgress() {
    if (!isRunning_) return;
    say(Format(GetRes("Статус обновления: %d, %s"), status_, message_));
    if (status_ == running) return;
    isRunning_ = false;
    showButtons();
}

}  // namespace talvex
