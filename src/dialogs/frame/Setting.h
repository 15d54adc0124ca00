// One value that a person sets in a window: its control, caption, range and default, and where it
// lives. A page adds settings as plain descriptions:
//
//     page.add(CheckBox{"chkWrapStrings", "Переносить строки", "WrapStrings"});
//
// Loading, checking and storing are the page's and the same for all. Everything here lives on the
// window's thread except the functions of a Place, which run beside it.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "automation/ObjectCalls.h"

class QWidget;

namespace talvex {

// A property of the driver, a field of a settings object that the page reads and writes whole
// (Page::keepIn), or whatever two functions reach. Without any of these the page neither loads,
// checks nor stores the setting.
struct Place {
    Place() = default;
    Place(const char* property) : property(property) {}
    Place(std::function<Variant()> read, std::function<void(const Variant&)> write)
        : read(std::move(read)), write(std::move(write)) {}
    template <class Field>
    requires(std::is_arithmetic_v<Field> || std::is_same_v<Field, std::string>) Place(Field& field)
        : read([&field] { return Variant(field); }),
          write([&field](const Variant& value) { field = valueAs<Field>(value); }) {}

    explicit operator bool() const { return !property.empty() || write; }

    std::string property;
    std::function<Variant()> read;
    std::function<void(const Variant&)> write;
};

struct CheckBox {
    const char* name;
    std::string_view caption;
    Place place;
    std::optional<bool> standard = {};
    bool isNumber = false;  // the driver keeps it as 1 or 0
};

struct NumberEdit {
    const char* name;
    std::string_view caption;
    Place place;
    // With a range it has arrows, which keep to it; with a limit it refuses what is above.
    std::optional<int> least = {}, most = {};
    std::optional<int> standard = {};
    std::string_view unit = {};
    bool isSecret = false;
    std::string_view hint = {};
    std::string_view refusedAs = {};  // what a message about a wrong entry calls the field
};

struct TextEdit {
    const char* name;
    std::string_view caption;
    Place place;
    std::optional<std::string_view> standard = {};
    bool isSecret = false;
    std::string_view hint = {};
    bool isReadOnly = false;
};

// Where something is reached. Blanks around it, which nobody sees in what was pasted, are dropped.
struct AddressEdit : TextEdit {};

// What a person reads: results, several lines long.
struct TextView {
    const char* name;
    std::string_view caption;
};

// Rows of which a person selects one; the value is its number. Without columns it is a plain list.
struct Table {
    const char* name;
    std::string_view caption;
    Place place;
    std::vector<std::string_view> columns = {};
};
using TableRows = std::vector<std::vector<std::string>>;

struct ListItem {
    std::string text;
    int value;
};

// The values of plain texts count from 0.
struct DropDownList {
    const char* name;
    std::string_view caption;
    Place place;
    std::vector<std::string_view> texts;
    std::optional<int> standard = {};
    bool actsAtOnce = false;  // too much for the mouse wheel
};

struct RadioButton {
    const char* name;
    std::string_view caption;
    int value;
};

// Any value that no button has selects the last one.
struct RadioButtons {
    std::vector<RadioButton> buttons;
    Place place;
    std::optional<int> standard = {};
};

class Setting;

// What a person typed and the setting cannot take.
struct WrongInput : std::runtime_error {
    WrongInput(const Setting& setting, const std::string& text)
        : std::runtime_error(text), setting(&setting) {}
    const Setting* setting;
};

class Setting {
  public:
    explicit Setting(Place place, std::optional<Variant> standard)
        : place_(std::move(place)), standard_(std::move(standard)) {}
    virtual ~Setting() = default;
    Setting(const Setting&) = delete;
    Setting& operator=(const Setting&) = delete;

    // What the control shows. Nothing is shown for a value that the setting does not know, and
    // nothing is then stored over it. Throws WrongInput.
    virtual std::optional<Variant> value() const = 0;
    virtual void show(const Variant& value) = 0;

    int number() const { return valueAs<int>(value().value_or(Variant())); }
    bool isTicked() const { return valueAs<bool>(value().value_or(Variant())); }
    std::string text() const { return valueAs<std::string>(value().value_or(Variant())); }

    // Called after each change, by a person or by show().
    void onChange(std::function<void()> handler) { handlers_.push_back(std::move(handler)); }
    // The control is on only while that box is ticked.
    Setting& onlyWith(Setting& box);

    Setting& wide() {  // it needs the whole line, so its caption stands above
        isWide_ = true;
        return *this;
    }
    bool isWide() const { return isWide_; }

    // Of a list, which goes on showing the same value if it can.
    virtual void setItems(const std::vector<ListItem>& /*items*/) {}
    // Of a table; the same row stays selected, or else the first is.
    virtual void setRows(const TableRows& /*rows*/) {}

    const Place& place() const { return place_; }
    const std::optional<Variant>& standard() const { return standard_; }
    QWidget* widget() const { return widgets_.front(); }
    const std::vector<QWidget*>& widgets() const { return widgets_; }  // one for each radio button
    std::string_view caption() const { return caption_; }  // to stand before the control
    std::string_view unit() const { return unit_; }        // and after it

  protected:
    void changed();

    std::vector<QWidget*> widgets_;
    std::string_view caption_, unit_;

  private:
    Place place_;
    std::optional<Variant> standard_;
    bool isWide_ = false;
    std::vector<std::function<void()>> handlers_;
};

std::unique_ptr<Setting> newSetting(const CheckBox& description);
std::unique_ptr<Setting> newSetting(const NumberEdit& description);
std::unique_ptr<Setting> newSetting(const TextEdit& description);
std::unique_ptr<Setting> newSetting(const AddressEdit& description);
std::unique_ptr<Setting> newSetting(const TextView& description);
std::unique_ptr<Setting> newSetting(const Table& description);
std::unique_ptr<Setting> newSetting(const DropDownList& description);
std::unique_ptr<Setting> newSetting(const RadioButtons& description);

}  // namespace talvex
