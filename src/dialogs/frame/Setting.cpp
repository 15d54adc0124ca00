#include "dialogs/frame/Setting.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QRadioButton>
#include <QSpinBox>
#include <QWheelEvent>

#include "dialogs/frame/Window.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

template <class Value>
std::optional<Variant> asVariant(const std::optional<Value>& value) {
    if (!value) return {};
    return Variant(*value);
}

void name(QWidget& widget, const char* objectName, std::string_view caption,
          std::string_view hint = {}) {
    widget.setObjectName(objectName);
    widget.setAccessibleName(translated(caption));
    if (!hint.empty()) widget.setToolTip(translated(hint));
}

// The wheel changes a field that the person is in. Over any other it scrolls the page.
template <class Base>
class Scrolled final : public Base {
  public:
    explicit Scrolled(bool ignoresWheel = false) : ignoresWheel_(ignoresWheel) {
        this->setFocusPolicy(Qt::StrongFocus);
    }

  protected:
    void wheelEvent(QWheelEvent* event) override {
        if (this->hasFocus() && !ignoresWheel_) {
            Base::wheelEvent(event);
        } else {
            event->ignore();
        }
    }

  private:
    bool ignoresWheel_;
};

class CheckBoxSetting final : public Setting {
  public:
    explicit CheckBoxSetting(const CheckBox& description)
        : Setting(description.place, asVariant(description.standard)),
          box_(new Wrapping<QCheckBox>(description.caption)),
          isNumber_(description.isNumber) {
        name(*box_, description.name, description.caption);
        widgets_ = {box_};
        QObject::connect(box_, &QCheckBox::toggled, box_, [this] { changed(); });
    }

    std::optional<Variant> value() const override {
        return isNumber_ ? Variant(LONG{box_->isChecked()}) : Variant(box_->isChecked());
    }
    void show(const Variant& value) override { box_->setChecked(valueAs<bool>(value)); }

  private:
    QCheckBox* box_;
    bool isNumber_;
};

std::string refusal(std::string_view field, const std::string& entered) {
    if (field.empty()) return Format(GetRes(text::NotAnInteger), entered);
    return Format("%s '%s'.", GetRes(text::InvalidFieldValue), GetRes(field)) + "\r\n\"" + entered +
           "\" " + GetRes("не является целым числом") + ".";
}

Variant wholeNumber(const Setting& setting, const QString& text, std::string_view field = {}) {
    const auto number = textToInteger(fromQt(text));
    if (!number || *number != static_cast<LONG>(*number))
        throw WrongInput(setting, refusal(field, fromQt(text)));
    return Variant(static_cast<LONG>(*number));
}

class EditSetting final : public Setting {
  public:
    explicit EditSetting(const NumberEdit& description)
        : Setting(description.place, asVariant(description.standard)),
          edit_(new DigitsEdit),
          isNumber_(true),
          most_(description.most) {
        unit_ = description.unit;
        refusedAs_ = description.refusedAs;
        edit_->setMaxLength(10);
        prepare(description);
    }
    explicit EditSetting(const TextEdit& description, bool isAddress = false)
        : Setting(description.place, asVariant(description.standard)),
          edit_(new QLineEdit),
          isNumber_(false),
          isAddress_(isAddress) {
        edit_->setReadOnly(description.isReadOnly);
        prepare(description);
    }

    std::optional<Variant> value() const override {
        if (isAddress_) return Variant(fromQt(edit_->text().trimmed()));
        if (!isNumber_) return Variant(fromQt(edit_->text()));
        const Variant number = wholeNumber(*this, edit_->text(), refusedAs_);
        if (most_ && number.lVal > *most_)
            throw WrongInput(*this, refusal(refusedAs_, fromQt(edit_->text())));
        return number;
    }
    void show(const Variant& value) override { edit_->setText(toQt(value.utf8())); }

  private:
    void prepare(const auto& description) {
        caption_ = description.caption;
        name(*edit_, description.name, description.caption, description.hint);
        if (description.isSecret) hideText(*edit_);
        widgets_ = {edit_};
        QObject::connect(edit_, &QLineEdit::textChanged, edit_, [this] { changed(); });
    }

    QLineEdit* edit_;
    bool isNumber_, isAddress_ = false;
    std::optional<int> most_;
    std::string_view refusedAs_;
};

// The arrows keep to the range; a value from outside it stays what it is.
class SpinSetting final : public Setting {
  public:
    explicit SpinSetting(const NumberEdit& description)
        : Setting(description.place, asVariant(description.standard)),
          box_(new Scrolled<QSpinBox>),
          least_(*description.least),
          most_(*description.most) {
        caption_ = description.caption;
        unit_ = description.unit;
        name(*box_, description.name, description.caption, description.hint);
        box_->setRange(least_, most_);
        widgets_ = {box_};
        QObject::connect(box_, &QSpinBox::textChanged, box_, [this] { changed(); });
    }

    std::optional<Variant> value() const override { return wholeNumber(*this, box_->text()); }
    void show(const Variant& value) override {
        const int number = valueAs<int>(value);
        box_->setRange(std::min(least_, number), std::max(most_, number));
        box_->setValue(number);
    }

  private:
    QSpinBox* box_;
    int least_, most_;
};

class ListSetting final : public Setting {
  public:
    explicit ListSetting(const DropDownList& description)
        : Setting(description.place, asVariant(description.standard)),
          box_(new Scrolled<QComboBox>(description.actsAtOnce)) {
        caption_ = description.caption;
        name(*box_, description.name, description.caption);
        int value = 0;
        for (const std::string_view text : description.texts)
            box_->addItem(translated(text), value++);
        box_->setCurrentIndex(-1);
        widgets_ = {box_};
        QObject::connect(box_, &QComboBox::currentIndexChanged, box_, [this] { changed(); });
    }

    std::optional<Variant> value() const override {
        if (box_->currentIndex() < 0) return {};
        return Variant(LONG{box_->currentData().toInt()});
    }
    void show(const Variant& value) override {
        wanted_ = valueAs<int>(value);
        box_->setCurrentIndex(box_->findData(wanted_));
    }
    void setItems(const std::vector<ListItem>& items) override {
        const QSignalBlocker quiet(box_);
        box_->clear();
        for (const ListItem& item : items) box_->addItem(toQt(item.text), item.value);
        box_->setCurrentIndex(box_->findData(wanted_));
    }

  private:
    QComboBox* box_;
    int wanted_ = -1;
};

class RadioSetting final : public Setting {
  public:
    explicit RadioSetting(const RadioButtons& description)
        : Setting(description.place, asVariant(description.standard)) {
        for (const RadioButton& row : description.buttons) {
            auto* button = new Wrapping<QRadioButton>(row.caption);
            name(*button, row.name, row.caption);
            group_.addButton(button, row.value);
            widgets_.push_back(button);
        }
        QObject::connect(&group_, &QButtonGroup::idToggled, &group_, [this](int, bool isOn) {
            if (isOn) changed();
        });
    }

    std::optional<Variant> value() const override {
        if (!group_.checkedButton()) return {};
        return Variant(LONG{group_.checkedId()});
    }
    void show(const Variant& value) override {
        QAbstractButton* button = group_.button(valueAs<int>(value));
        (button ? button : group_.buttons().back())->setChecked(true);
    }

  private:
    QButtonGroup group_;
};

}  // namespace

void Setting::changed() {
    for (const auto& handler : handlers_) guarded(widget(), handler);
}

Setting& Setting::onlyWith(Setting& box) {
    const auto follow = [this, &box] {
        for (QWidget* widget : widgets_) widget->setEnabled(box.isTicked());
    };
    box.onChange(follow);
    follow();
    return *this;
}

std::unique_ptr<Setting> newSetting(const CheckBox& description) {
    return std::make_unique<CheckBoxSetting>(description);
}
std::unique_ptr<Setting> newSetting(const NumberEdit& description) {
    if (description.least) return std::make_unique<SpinSetting>(description);
    return std::make_unique<EditSetting>(description);
}
std::unique_ptr<Setting> newSetting(const TextEdit& description) {
    return std::make_unique<EditSetting>(description);
}
std::unique_ptr<Setting> newSetting(const AddressEdit& description) {
    return std::make_unique<EditSetting>(description, true);
}
std::unique_ptr<Setting> newSetting(const DropDownList& description) {
    return std::make_unique<ListSetting>(description);
}
std::unique_ptr<Setting> newSetting(const RadioButtons& description) {
    return std::make_unique<RadioSetting>(description);
}

}  // namespace talvex
