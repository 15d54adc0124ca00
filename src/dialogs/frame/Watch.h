// Looks at something that changes by itself, while the widget can be seen: `look` runs beside the
// window's thread, then `show` on it. Belongs to the widget.
#pragma once

#include <QTimer>
#include <QWidget>
#include <functional>
#include <thread>

namespace talvex {

class Watch final : public QTimer {
  public:
    Watch(QWidget& widget, std::function<void()> look, std::function<void()> show);

    bool eventFilter(QObject* widget, QEvent* event) override;  // begins when it comes to sight

  private:
    void begin();

    std::function<void()> look_, show_;
    std::jthread thread_;  // its end is waited for
    bool isLooking_ = false;
};

}  // namespace talvex
