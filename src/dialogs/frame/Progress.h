// Shows how far a long operation is, and lets the person stop it:
//
//     TfmProgress progress(window);
//     progress.StartProgress("Чтение таблиц", count);
//     window.work([&] {
//         for (...; !progress.StopFlag; progress.StepProgress()) ...
//     });
//
// It lives on the window's thread; StepProgress and StopFlag are also for the work's.
#pragma once

#include <QProgressBar>
#include <atomic>

#include "dialogs/frame/Window.h"

namespace talvex {

class TfmProgress final : public Window {
  public:
    explicit TfmProgress(Window& owner);

    void StartProgress(std::string_view text, int max);
    void StepProgress();
    void StopProgress();

    std::atomic<bool> StopFlag = false;

  protected:
    void reject() override { StopFlag = true; }  // it goes when the operation has ended

  private:
    QLabel* description_ = newLabel("");
    QProgressBar* bar_ = new QProgressBar;
};

}  // namespace talvex
