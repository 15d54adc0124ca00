#include "dialogs/frame/Watch.h"

#include <QEvent>

#include "foundation/Log.h"

namespace talvex {

namespace {

constexpr std::chrono::milliseconds pause{500};

}  // namespace

Watch::Watch(QWidget& widget, std::function<void()> look, std::function<void()> show)
    : QTimer(&widget), look_(std::move(look)), show_(std::move(show)) {
    widget.installEventFilter(this);
    callOnTimeout([this, &widget] {
        if (widget.isVisible()) begin();
    });
    start(pause);
}

bool Watch::eventFilter(QObject* widget, QEvent* event) {
    if (event->type() == QEvent::Show) begin();
    return QTimer::eventFilter(widget, event);
}

void Watch::begin() {
    if (isLooking_) return;
    isLooking_ = true;
    thread_ = std::jthread([this] {
        try {
            look_();
        } catch (const std::exception& error) {
            Logger().Write(LogLevel::Debug, error.what());
        }
        QMetaObject::invokeMethod(
            this,
            [this] {
                isLooking_ = false;
                show_();
            },
            Qt::QueuedConnection);
    });
}

}  // namespace talvex
