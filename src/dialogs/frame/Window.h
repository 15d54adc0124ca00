// The base of every window: its buttons, its messages, and work that must not stop it from drawing.
// Lives on the window's thread.
#pragma once

#include <QDialog>
#include <QMessageBox>
#include <functional>
#include <string_view>
#include <vector>

#include "dialogs/frame/Controls.h"
#include "dialogs/frame/Driver.h"

class QLayout;

namespace talvex {

// Runs a handler, which may throw: the person reads why, over the control's window.
void guarded(QWidget* control, const std::function<void()>& handler);

class Window : public QDialog {
  public:
    Window(Driver& driver, std::string_view title, QWidget* owner = nullptr);

    Driver& driver() { return driver_; }

    // Runs the job beside the window's thread and returns, or throws, when it ends. Meanwhile the
    // window draws, and its controls are off, but for a button that stops the work, which then
    // also closing the window does. The job touches no control.
    void work(const std::function<void()>& job, QAbstractButton* stop = nullptr);

    // A button whose handler may throw: the person reads why.
    Button* newButton(const char* name, std::string_view caption, std::function<void()> handler);
    void guard(const std::function<void()>& handler) { guarded(this, handler); }

    void showError(std::string_view text);
    void showMessage(std::string_view text, std::string_view title = {});
    // Whether the person agrees. Enter means no: it may come from a scanner.
    bool ask(std::string_view question, std::string_view title = {},
             QMessageBox::StandardButton yes = QMessageBox::Yes,
             QMessageBox::StandardButton no = QMessageBox::No);

    // Opens the window and returns when it is closed; true when "OK" closed it.
    bool run();

    static bool isAnyBusy();  // for tests, which wait as a person does

  protected:
    void closeEvent(QCloseEvent* event) override;
    void reject() override;
    bool isBusy() const { return isBusy_; }

  private:
    std::vector<QWidget*> controlsBeside(const QWidget& button) const;
    void orderTabs(const QLayout& layout, QWidget*& last);
    void belongToHost();
    void fitToScreen();

    Driver& driver_;
    bool isBusy_ = false;
    QAbstractButton* stop_ = nullptr;  // of the work that goes on
};

}  // namespace talvex
