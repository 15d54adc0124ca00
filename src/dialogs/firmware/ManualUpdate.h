// The part of the firmware page where a person asks the chosen source at once, and updates the
// register by hand. The update itself runs in the driver, also when the window is closed.
#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "commands/firmware/FirmwareUpdateParams.h"
#include "dialogs/frame/Page.h"
#include "platform/Files.h"

namespace talvex {

class ManualUpdate {
  public:
    using Typed = std::function<TFirmwareUpdateParams()>;  // what the fields say now

    void addTo(Page& page, const Setting& method, Typed typed);
    void find();    // one that runs already, beside the window's thread
    void forget();  // an update belongs to what its source was asked for
    void allow(bool isPossible);

  private:
    void check();
    void start(int method);
    void begin();
    void look();
    void showProgress();
    void showButtons();
    void say(const std::string& text) { memo_->show(Variant(text)); }

    Page* page_ = nullptr;
    Typed typed_;
    QWidget *check_ = nullptr, *update_ = nullptr;
    Setting* memo_ = nullptr;
    std::function<Path()> fetch_;  // what was found
    bool isPossible_ = true;
    std::atomic<bool> isRunning_ = false;
    int status_ = 0;  // of the running update
    std::string message_;
};

}  // namespace talvex
