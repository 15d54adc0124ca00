#include "dialogs/frame/Window.h"

#include <QCloseEvent>
#include <QEventLoop>
#include <QGuiApplication>
#include <QLayout>
#include <QPointer>
#include <QScreen>
#include <QScrollArea>
#include <QWindow>
#include <atomic>
#include <future>
#include <thread>

#include "foundation/Log.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

// Shorter work is over before a person could see the controls go off and on.
constexpr std::chrono::milliseconds unnoticed{50};

std::atomic<int> busyWindows = 0;

int showBox(QWidget* owner, QMessageBox::Icon icon, std::string_view text,
            std::string_view title = {}, QMessageBox::StandardButtons buttons = QMessageBox::Ok,
            QMessageBox::StandardButton standard = QMessageBox::Ok) {
    QMessageBox box(icon, translated(title.empty() ? text::Product : title), toQt(text), buttons,
                    owner);
    box.setTextFormat(Qt::PlainText);
    box.setDefaultButton(standard);
    return box.exec();
}

}  // namespace

void guarded(QWidget* control, const std::function<void()>& handler) try {
    handler();
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, error.what());
    showBox(control->window(), QMessageBox::Critical, error.what());
}

Window::Window(Driver& driver, std::string_view title, QWidget* owner)
    : QDialog(owner), driver_(driver) {
    setWindowTitle(translated(title));
}

void Window::work(const std::function<void()>& job, QAbstractButton* stop) {
    std::packaged_task<void()> task(job);
    std::future<void> done = task.get_future();
    QEventLoop loop;
    {
        const std::jthread thread([&] {
            task();
            QMetaObject::invokeMethod(&loop, &QEventLoop::quit, Qt::QueuedConnection);
        });
        if (done.wait_for(unnoticed) != std::future_status::ready) {
            const QPointer<QWidget> focused = focusWidget();
            ++busyWindows;
            isBusy_ = true;
            stop_ = stop;
            const std::vector<QWidget*> off =
                stop ? controlsBeside(*stop) : std::vector<QWidget*>{this};
            for (QWidget* control : off) control->setEnabled(false);
            // A window that shows how far the work is can still stop it.
            for (auto* dialog : findChildren<QDialog*>(QString(), Qt::FindDirectChildrenOnly))
                dialog->setEnabled(true);
            loop.exec();
            for (QWidget* control : off) control->setEnabled(true);
            stop_ = nullptr;
            isBusy_ = false;
            --busyWindows;
            if (focused && focused->isEnabled()) focused->setFocus();
        }
    }
    done.get();
}

// All that are on, by their outermost widgets that do not hold the button.
std::vector<QWidget*> Window::controlsBeside(const QWidget& button) const {
    std::vector<QWidget*> found;
    for (const QWidget* at = &button; at != this; at = at->parentWidget())
        for (auto* widget :
             at->parentWidget()->findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly))
            if (widget != at && !widget->isWindow() && widget->isEnabledTo(at->parentWidget()))
                found.push_back(widget);
    return found;
}

Button* Window::newButton(const char* name, std::string_view caption,
                          std::function<void()> handler) {
    auto* button = new Button(caption);
    button->setObjectName(name);
    connect(button, &QPushButton::clicked, this,
            [this, handler = std::move(handler)] { guard(handler); });
    return button;
}

void Window::showError(std::string_view text) { showBox(this, QMessageBox::Critical, text); }
void Window::showMessage(std::string_view text, std::string_view title) {
    showBox(this, QMessageBox::Information, text, title);
}
bool Window::ask(std::string_view question, std::string_view title, QMessageBox::StandardButton yes,
                 QMessageBox::StandardButton no) {
    return showBox(this, QMessageBox::Warning, question, title, yes | no, no) == yes;
}

// The Tab key goes the way of the layouts, as the eye does.
void Window::orderTabs(const QLayout& layout, QWidget*& last) {
    for (int i = 0; i < layout.count(); ++i) {
        QLayoutItem& item = *layout.itemAt(i);
        if (item.layout()) orderTabs(*item.layout(), last);
        QWidget* widget = item.widget();
        if (!widget) continue;
        if (widget->focusPolicy() != Qt::NoFocus) {
            setTabOrder(last, widget);
            last = widget;
        }
        if (auto* area = qobject_cast<QScrollArea*>(widget)) widget = area->widget();
        if (widget && widget->layout()) orderTabs(*widget->layout(), last);
    }
}

bool Window::run() {
    QWidget* last = this;
    orderTabs(*layout(), last);
    fitToScreen();
    if (!parentWidget()) belongToHost();
    return exec() == Accepted;
}

bool Window::isAnyBusy() { return busyWindows > 0; }

void Window::closeEvent(QCloseEvent* event) {
    if (isBusy_) {
        event->ignore();
        if (stop_) stop_->click();
    } else {
        QDialog::closeEvent(event);
    }
}

void Window::reject() {
    if (!isBusy_) {
        QDialog::reject();
    } else if (stop_) {
        stop_->click();
    }
}

// The host's window, which this one then stays above. With a number that names no window, or under
// another window system than X11, it merely has no owner.
void Window::belongToHost() {
    if (QGuiApplication::platformName() != "xcb") return;
    const int number = driver_.Get<int>("ParentWnd");
    QWindow* const owner = number > 0 ? QWindow::fromWinId(number) : nullptr;
    if (!owner) return;
    winId();  // makes the window known to the system, which an owner needs
    connect(this, &QObject::destroyed, owner, &QObject::deleteLater);
    windowHandle()->setTransientParent(owner);
    // Qt would leave it in the corner.
    move(screen()->availableGeometry().center() - rect().center());
}

// The frame around the window needs room too.
void Window::fitToScreen() {
    const QSize room = screen()->availableSize() - QSize(16, 48);
    resize(sizeHint().boundedTo(room));
}

}  // namespace talvex
