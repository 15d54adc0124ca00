/*
 * Lets a test's thread work the Qt windows of the same process. The public methods reach the
 * widgets through there(), which queues a piece of work on the windows' thread and returns when it
 * has ended or when it has opened another window that waits. Inside such a piece front() picks the
 * window, find() the control by its name, check() refuses what a person could not use, and mouse
 * and keys go to the native window. Controls are looked up anew for each step, so no widget
 * pointer is kept between steps. Failures cross back to the test's thread as exceptions.
 */
#include "dialogs/Person.h"

#include <QAbstractButton>
#include <QAccessible>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QScrollArea>
#include <QSpinBox>
#include <QTableWidget>
#include <QTest>
#include <QWheelEvent>
#include <chrono>
#include <future>
#include <thread>

#include "dialogs/frame/Window.h"

using talvex::fromQt;
using talvex::toQt;

namespace {

// Each wait counts its own 20 seconds. Nested waits can take longer in all, as waitsFor() looks at
// the clock only between two calls of its condition.
constexpr std::chrono::seconds patience{20};

// On the windows' thread this must be thrown inside there(), which catches it and passes it on.
[[noreturn]] void fail(const std::string& what) { throw std::runtime_error(what); }

// Throws unless the widget could be used with the mouse, and scrolls it into view on the way. Has
// to run before a click, as a scrolled area changes the place to click at.
void check(QWidget& widget, const std::string& text) {
    if (!widget.isVisible()) fail("\"" + text + "\" is hidden");
    if (!widget.isEnabled()) fail("\"" + text + "\" is off");
    // As far as it takes
    for (QWidget* around = &widget; around; around = around->parentWidget())
        if (auto* area = qobject_cast<QScrollArea*>(around)) area->ensureWidgetVisible(&widget);
    // The topmost child at the widget's middle must be the widget or a part of it, such as the
    // viewport of a list. Where there is no child, as outside the window, childAt() gives null,
    // which counts as covered too.
    const QPoint middle = widget.rect().center();
    const QWidget* top = widget.window()->childAt(widget.mapTo(widget.window(), middle));
    if (top != &widget && !widget.isAncestorOf(top)) fail("\"" + text + "\" is covered");
}

}  // namespace

std::string nameOf(const QWidget& widget) {
    if (!widget.accessibleName().isEmpty()) return fromQt(widget.accessibleName());
    // Of a list this is the chosen item, with the label beside it as a relation.
    auto* reader = QAccessible::queryAccessibleInterface(const_cast<QWidget*>(&widget));
    // A combo box is found only by an accessible name of its own, for otherwise its name would
    // change with the choice.
    if (!reader || qobject_cast<const QComboBox*>(&widget)) return "";
    return fromQt(reader->text(QAccessible::Name));
}

// Queues the action and then keeps queueing small questions behind it. While the action runs, none
// is answered; if it opens a modal window, that window's event loop answers them, which shows that
// the action is waiting inside it. Must not be called on the windows' thread, which would then
// wait for answers that it has to give itself.
void Person::there(const std::function<void()>& action) {
    struct Progress {
        std::promise<void> done;
        QWidget* window = nullptr;  // in front when the action began
    };
    // Shared, because an action that has opened a window runs on after this method has returned.
    // For the same reason the action is copied, and it must not touch its caller's locals once it
    // has opened a window.
    auto progress = std::make_shared<Progress>();
    auto result = progress->done.get_future();
    const auto isDone = [&] {
        return result.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    };
    QMetaObject::invokeMethod(
        qApp,
        [progress, action] {
            // Noted when the action begins and not when it is queued, since earlier events may
            // still change the window in front.
            progress->window = QApplication::activeModalWidget();
            try {
                action();
                progress->done.set_value();
            } catch (...) {
                // An exception must not pass through Qt's event loop, so it is kept for the test's
                // thread.
                progress->done.set_exception(std::current_exception());
            }
        },
        Qt::QueuedConnection);
    // An action that opens a window ends only with it; but that window answers.
    const auto limit = std::chrono::steady_clock::now() + patience;
    for (bool isWaiting = false; !isDone() && !isWaiting;) {
        // Shared as well: after a time-out the question is still in the queue and may be answered
        // when this call is gone.
        auto answered = std::make_shared<std::promise<bool>>();
        auto answer = answered->get_future();
        QMetaObject::invokeMethod(
            qApp,
            [answered, progress] {
                // Work may have a question of its own.
                QWidget* front = QApplication::activeModalWidget();
                // True means that the person's turn has come: another window is in front and no
                // window is busy. A message box counts even during work, which would otherwise
                // wait for an answer that nobody gives.
                answered->set_value(
                    front != progress->window &&
                    (!talvex::Window::isAnyBusy() || qobject_cast<QMessageBox*>(front)));
            },
            Qt::QueuedConnection);
        // No answer at all means that the event loop stands still. Below, answers do come, but the
        // action neither ends nor waits for the person.
        if (answer.wait_until(limit) != std::future_status::ready) fail("the window hangs");
        isWaiting = answer.get();
        if (std::chrono::steady_clock::now() > limit) fail("the window is busy for ever");
        if (!isWaiting) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // Throws again here what the action threw. For an action still inside a window get() would
    // block until that window closes, hence the condition.
    if (isDone()) result.get();
}

QWidget& Person::front() {
    // An open menu or drop-down list lies over the modal window and takes the input first.
    if (QWidget* popup = QApplication::activePopupWidget()) return *popup;
    QWidget* window = QApplication::activeModalWidget();
    if (!window || !window->isVisible()) fail("no window is open");
    return *window;
}

// Of several with one text, such as a field of a hidden page, the visible one.
QWidget& Person::find(std::string_view text) {
    QWidget* found = nullptr;
    std::string others;
    for (QWidget* widget : front().findChildren<QWidget*>()) {
        // A label would match the name of the field beside it, and the inner editor of a spin box
        // would be found in place of the box.
        if (qobject_cast<QLabel*>(widget) || widget->objectName() == "qt_spinbox_lineedit")
            continue;
        const std::string name = nameOf(*widget);
        // The first match stays unless it is hidden and a later one is visible. With hidden
        // matches only, the first is returned, and the caller decides whether that is an error.
        if (name == text && (!found || (!found->isVisible() && widget->isVisible())))
            found = widget;
        if (!name.empty() && widget->isVisible()) others += "\n  " + name;
    }
    if (!found) fail("no control \"" + std::string(text) + "\" among" + others);
    return *found;
}

void Person::click(QWidget& widget) {
    // Near the left edge, where a check box has its mark and text: one that is 300 wide is clicked
    // at 10, a control that is 12 wide at 6.
    const QPoint place(std::min(10, widget.width() / 2), widget.height() / 2);
    QWidget* window = widget.window();
    QTest::mouseClick(window->windowHandle(), Qt::LeftButton, {}, widget.mapTo(window, place));
}

void Person::sees(std::string_view title) {
    const auto limit = std::chrono::steady_clock::now() + patience;
    std::string seen;
    while (std::chrono::steady_clock::now() < limit) {
        there([&] {
            QWidget* window = QApplication::activeModalWidget();
            // A window that is not visible yet counts as no window, so the loop goes on until it
            // is shown.
            seen = window && window->isVisible() ? fromQt(window->windowTitle()) : "";
        });
        if (seen == title) return;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    fail("instead of \"" + std::string(title) + "\" there is \"" + seen + "\"");
}

void Person::waitsFor(const std::function<bool()>& condition) {
    const auto limit = std::chrono::steady_clock::now() + patience;
    while (!condition()) {
        if (std::chrono::steady_clock::now() > limit) fail("it does not happen");
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
}

// Rejects the modal dialogs one by one from the front, including one that a closing dialog opens.
// A modal window that is no QDialog ends the loop as well.
void Person::leaves() {
    bool isOpen = true;
    while (isOpen)
        there([&isOpen] {
            auto* window = qobject_cast<QDialog*>(QApplication::activeModalWidget());
            isOpen = window;
            if (window) window->done(QDialog::Rejected);
        });
}

// A window that works on, after a message was read, can be used when it has done so.
void Person::clicks(std::string_view control) {
    // Only a disabled window is waited for. A control that is missing, hidden or off in a window
    // that is ready throws at once.
    waitsFor([text = std::string(control)] {
        bool isReady = false;
        there([&isReady, text] {
            // Written before the click, as the click may open a window and outlast this call; the
            // text is held by value for the same reason.
            isReady = front().isEnabled();
            if (!isReady) return;
            QWidget& widget = find(text);
            check(widget, text);
            click(widget);
        });
        return isReady;
    });
}

void Person::types(std::string_view text) {
    there([text = toQt(text)] {
        QWidget* window = &front();
        for (const QChar c : text) {
            // Enter may have closed the window; without a native window the rest of the text is
            // dropped.
            if (!window->windowHandle()) return;
            const auto key = c == '\n' ? Qt::Key_Return : c == '\t' ? Qt::Key_Tab : Qt::Key_unknown;
            if (key == Qt::Key_unknown) {
                // Key and text are given apart, as a plain char could not carry a Cyrillic letter:
                // "a" is sent as the key of "A" with the text "a".
                QTest::sendKeyEvent(QTest::Click, window->windowHandle(),
                                    Qt::Key(c.toUpper().unicode()), QString(c), {});
            } else {
                QTest::keyClick(window->windowHandle(), key);
            }
        }
    });
}

// The click gives the focus, and throws if the field cannot be used. An empty text leaves the
// field empty, and "\n" within the text presses Enter.
void Person::enters(std::string_view field, std::string_view text) {
    clicks(field);
    there([] { QTest::keySequence(front().windowHandle(), QKeySequence::SelectAll); });
    there([] { QTest::keyClick(front().windowHandle(), Qt::Key_Delete); });
    types(text);
}

void Person::pastes(std::string_view field, std::string_view text) {
    clicks(field);
    // The field gets the text in one piece instead of key by key. It stays on the clipboard
    // afterwards.
    there([text = toQt(text)] {
        QGuiApplication::clipboard()->setText(text);
        QTest::keySequence(front().windowHandle(), QKeySequence::SelectAll);
        QTest::keySequence(front().windowHandle(), QKeySequence::Paste);
    });
}

void Person::chooses(std::string_view list, std::string_view item) {
    there([list = std::string(list), item = toQt(item)] {
        QWidget& widget = find(list);
        check(widget, list);
        if (auto* box = qobject_cast<QComboBox*>(&widget)) {
            const int row = box->findText(item);
            if (row < 0) fail("no item \"" + fromQt(item) + "\" in \"" + list + "\"");
            // With the keys, whose way is the same under every style.
            box->setFocus();
            // From row 1 to row 3 this is Down twice. If a choice opens a window, the loop stands
            // inside keyClick() until that closes, while there() has already returned; so list and
            // item are held by value.
            while (box->currentIndex() != row)
                QTest::keyClick(box->window()->windowHandle(),
                                box->currentIndex() < row ? Qt::Key_Down : Qt::Key_Up);
            return;
        }
        // Generic, as tables and lists share the names of these methods but no base class that has
        // them.
        const auto clickRow = [&](auto& rows) {
            const auto found = rows.findItems(item, Qt::MatchExactly);
            if (found.empty()) fail("no item \"" + fromQt(item) + "\" in \"" + list + "\"");
            // Must come before the place is taken: an item out of view has a rectangle outside the
            // viewport, where a click would miss it.
            rows.scrollToItem(found.front());
            const QPoint place = rows.visualItemRect(found.front()).center();
            QTest::mouseClick(widget.window()->windowHandle(), Qt::LeftButton, {},
                              rows.viewport()->mapTo(widget.window(), place));
        };
        if (auto* table = qobject_cast<QTableWidget*>(&widget)) return clickRow(*table);
        if (auto* rows = qobject_cast<QListWidget*>(&widget)) return clickRow(*rows);
        fail("\"" + list + "\" is no list");
    });
}

void Person::turnsTheWheel(std::string_view control) {
    there([text = std::string(control)] {
        QWidget& widget = find(text);
        check(widget, text);
        const QPoint place = widget.mapTo(widget.window(), widget.rect().center());
        // Qt counts the wheel in eighths of a degree: 120 is one notch of 15 degrees, and the
        // minus turns it towards the person.
        constexpr QPoint notch(0, -120);
        QWheelEvent event(place, widget.window()->mapToGlobal(place), {}, notch, Qt::NoButton, {},
                          Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(widget.window()->windowHandle(), &event);
    });
}

std::string Person::reads(std::string_view control) {
    std::string result;
    there([&result, control = std::string(control)] {
        QWidget& widget = find(control);
        if (!widget.isVisible()) fail("\"" + control + "\" is hidden");
        // What is shown, so a field with a password gives its mask characters. Controls of other
        // kinds than those listed here give an empty text.
        if (auto* edit = qobject_cast<QLineEdit*>(&widget)) result = fromQt(edit->displayText());
        if (auto* view = qobject_cast<QPlainTextEdit*>(&widget))
            result = fromQt(view->toPlainText());
        if (auto* box = qobject_cast<QSpinBox*>(&widget)) result = fromQt(box->text());
        if (auto* box = qobject_cast<QComboBox*>(&widget)) result = fromQt(box->currentText());
        if (auto* button = qobject_cast<QAbstractButton*>(&widget))
            result = button->isChecked() ? "on" : "off";
    });
    return result;
}

std::vector<std::string> Person::readsList(std::string_view list) {
    std::vector<std::string> result;
    there([&result, list = std::string(list)] {
        QWidget& widget = find(list);
        if (auto* box = qobject_cast<QComboBox*>(&widget))
            for (int i = 0; i < box->count(); ++i) result.push_back(fromQt(box->itemText(i)));
        if (auto* rows = qobject_cast<QListWidget*>(&widget))
            for (int i = 0; i < rows->count(); ++i) result.push_back(fromQt(rows->item(i)->text()));
        if (auto* table = qobject_cast<QTableWidget*>(&widget))
            for (int row = 0; row < table->rowCount(); ++row) {
                QStringList cells;
                // Each cell must have an item, since item() gives null for a cell that was never
                // filled.
                for (int i = 0; i < table->columnCount(); ++i) cells << table->item(row, i)->text();
                result.push_back(fromQt(cells.join(" | ")));
            }
    });
    return result;
}

bool Person::isOn(std::string_view control) {
    bool result = false;
    // A disabled window switches off all controls in it, so this is false for them while their
    // window is disabled.
    there([&result, control = std::string(control)] { result = find(control).isEnabled(); });
    return result;
}

std::string Person::hasFocus() {
    std::string result;
    there([&result] {
        if (QWidget* widget = front().focusWidget()) result = nameOf(*widget);
    });
    return result;
}

std::string Person::readsMessage() {
    std::string result;
    there([&result] {
        auto* box = qobject_cast<QMessageBox*>(&front());
        if (!box) fail("no message is shown");
        // Read before the click, which may bring up the next window and so outlast this call and
        // its result.
        result = fromQt(box->text());
        click(*box->buttons().front());
    });
    return result;
}
