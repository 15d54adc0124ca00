// Where a window shows one of its pages at a time. It is as large as the largest needs, scrolls
// where the screen is smaller, and loads, checks and stores them together.
#pragma once

#include <QLabel>
#include <QListWidget>
#include <QScrollArea>
#include <memory>
#include <vector>

#include "dialogs/frame/Page.h"

namespace talvex {

class PageArea final : public QScrollArea {
  public:
    explicit PageArea(Window& window);

    Page& add(const std::function<void(Page&)>& build);
    int count() const { return static_cast<int>(pages_.size()); }
    Page* shown() const;   // null when none is, or says why it cannot be
    void show(int index);  // outside the list: no page

    // A page that cannot be loaded says why in its place, and is neither checked nor stored.
    void load(std::optional<int> storageType = {});
    void check();  // brings the page with the wrong entry to the front, then throws
    void store();
    ObjectCalls undoing() const;  // sets the driver back to what it has now

    // Tells that another page came to the front.
    std::function<void(int)> onShow = [](int) {};

    QSize sizeHint() const override;

  private:
    void showPages();

    Window& window_;

    struct Entry {
        std::unique_ptr<Page> page;
        QLabel* reason;  // in its place when it cannot be loaded
        bool isLoaded = true;
    };
    std::vector<Entry> pages_;
    int index_ = -1;
};

// The numbered list beside it, for windows in which a person chooses the page.
class PageList final : public QListWidget {
  public:
    explicit PageList(const QString& title);

    void add(int number, std::string_view caption);
};

}  // namespace talvex
