// A page of settings, as a window shows it. A page is a function that says what stands on it, in
// the order in which it is stored, and whose buttons do what; the rest is the same for all pages.
// See dialogs/options for short ones. Lives on the window's thread.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "dialogs/frame/Driver.h"
#include "dialogs/frame/Setting.h"

class QWidget;

namespace talvex {

class Page;
class Window;
using PageBuilder = void (*)(Page&);

class Page {
  public:
    Page(Window& window, const std::function<void(Page&)>& build);
    ~Page();
    Page(const Page&) = delete;
    Page& operator=(const Page&) = delete;

    // What a builder says. A control is found by its name, everything else by the setting.
    template <class Description>
    Setting& add(const Description& description) {
        return addSetting(newSetting(description));
    }
    QWidget* addNote(const char* name, std::string_view text);
    QWidget* addButton(const char* name, std::string_view caption, std::function<void()> handler,
                       std::string_view hint = {});
    // Any other control, which the page neither loads nor stores.
    template <class Widget>
    Widget* addWidget(const char* name, Widget* widget) {
        widget->setObjectName(name);
        addRow(widget);
        return widget;
    }

    // Rows from top to bottom, for a page where that is not the order of its description. What
    // follows the first in a row stands beside it.
    using Rows = std::vector<std::vector<QWidget*>>;
    void arrange(Rows rows);
    void putBeside(QWidget* first, QWidget* second);  // which was added on its own

    // Rows with a frame around them, and a caption if they need one. Of parts that are put together
    // the person sees one at a time.
    QWidget* addGroup(const char* name, std::string_view caption, const Rows& rows);
    QWidget* addParts(const std::vector<QWidget*>& parts);
    static void showPart(QWidget* parts, int index);

    // A settings object of the page's own, which lives as long as the page. Its functions run
    // beside the window's thread, before the fields are loaded and after they are stored. What they
    // read and write lies where the driver keeps its settings.
    template <class Settings>
    Settings& own() {
        auto object = std::make_shared<Settings>();
        owned_.push_back(object);
        return *object;
    }
    void keepIn(std::function<void()> read, std::function<void()> write);

    // What there is to do once the controls show what was loaded.
    void onLoad(std::function<void()> handler) { onLoad_ = std::move(handler); }
    void onChange(const std::function<void()>& handler);  // of any setting

    // What no single setting can tell; throws WrongInput.
    void onCheck(std::function<void()> handler) { onCheck_ = std::move(handler); }

    // Beside the settings' own standard values.
    void onDefaults(std::function<void()> handler) { onDefaults_ = std::move(handler); }

    // For what changes by itself: while the page can be seen, `look` runs again and again beside
    // the window's thread, and then `show` on it. They share nothing with `work`.
    void watch(std::function<void()> look, std::function<void()> show);

    // What handlers use.
    Window& window() { return window_; }
    Driver& driver();
    void work(const std::function<void()>& job);  // see Window
    void setNote(QWidget* note, std::string_view text);
    void showMessage(std::string_view text, std::string_view title = {});

    // What windows use. Storing begins when check() has passed on every page.
    void load(std::optional<int> storageType = {});  // the driver's unless told otherwise
    void check();  // puts the focus on a wrong entry and throws WrongInput
    void store();
    void addProperties(std::vector<std::string>& names) const;  // of the driver, that it stores
    bool hasOwnSettings() const { return write_ != nullptr; }
    bool hasDefaults() const;
    void setDefaults();  // in the controls: "OK" stores them
    QWidget* widget() const { return widget_; }
    void setFieldWidth(int characters);  // so that pages above each other have straight edges

    // After an action that changed many settings at once. PageArea sets it.
    std::function<void(int storageType)> reloadAllFrom;

  private:
    Setting& addSetting(std::unique_ptr<Setting> setting);
    void addRow(QWidget* widget);
    const Setting* settingOf(const QWidget* widget) const;
    void runOwn(const std::function<void()>& job, std::optional<int> storageType = {});
    void layOut(QWidget& widget, const Rows& rows);

    Window& window_;
    QWidget* widget_;
    std::vector<std::unique_ptr<Setting>> settings_;  // stored are those with a place
    std::vector<std::shared_ptr<void>> owned_;
    Rows rows_;
    std::function<void()> read_, write_, onLoad_, onCheck_, onDefaults_;
};

}  // namespace talvex
