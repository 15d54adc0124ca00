// Shows a person how far an operation on tables is, and asks what it wants to know. The operation
// runs beside the window's thread (Window::work).
#pragma once

#include "dialogs/frame/Progress.h"
#include "dialogs/tables/TableManager.h"

namespace talvex {

class TableProgress final : public ITableProgress {
  public:
    explicit TableProgress(Window& owner) : owner_(owner), window_(owner) {}

    void Start(std::string_view text, int steps) override {
        onWindow([&] { window_.StartProgress(text, steps); });
    }
    void Step() override { window_.StepProgress(); }
    void Stop() override {
        onWindow([&] { window_.StopProgress(); });
    }
    bool TakeStopRequest() override { return window_.StopFlag.exchange(false); }
    bool Ask(const std::string& question) override {
        bool answer = false;
        onWindow([&] { answer = (window_.isVisible() ? window_ : owner_).ask(question); });
        return answer;
    }

  private:
    template <class Job>
    void onWindow(Job job) {
        QMetaObject::invokeMethod(&window_, job, Qt::BlockingQueuedConnection);
    }

    Window& owner_;
    TfmProgress window_;
};

}  // namespace talvex
