#include "dialogs/frame/Page.h"

#include <QGridLayout>
#include <QHBoxLayout>
#include <algorithm>

#include "dialogs/frame/Window.h"

namespace talvex {

Page::Page(Window& window, const std::function<void(Page&)>& build)
    : window_(window), widget_(new QWidget(&window)) {
    build(*this);
    layOut();
}

// The controls may live on in the window; what they would tell is gone.
Page::~Page() { delete widget_; }

Setting& Page::addSetting(std::unique_ptr<Setting> setting) {
    settings_.push_back(std::move(setting));
    for (QWidget* widget : settings_.back()->widgets()) addRow(widget);
    return *settings_.back();
}

QWidget* Page::addNote(const char* name, std::string_view text) {
    QLabel* note = newLabel(text);
    note->setObjectName(name);
    addRow(note);
    return note;
}

QWidget* Page::addButton(const char* name, std::string_view caption,
                         std::function<void()> handler) {
    Button* button = window_.newButton(name, caption, std::move(handler));
    addRow(button);
    return button;
}

void Page::addRow(QWidget* widget) {
    widget->setParent(widget_);
    rows_.push_back({widget});
}

void Page::arrange(std::vector<std::vector<QWidget*>> rows) { rows_ = std::move(rows); }

void Page::layOut() {
    auto* grid = new QGridLayout(widget_);
    grid->setColumnStretch(0, 1);
    int line = 0;
    for (const std::vector<QWidget*>& row : rows_) {
        const auto setting = std::find_if(settings_.begin(), settings_.end(), [&](const auto& it) {
            return it->widget() == row.front() && !it->caption().empty();
        });
        std::vector<QWidget*> widgets = row;
        if (setting != settings_.end()) {
            QLabel* label = newLabel((*setting)->caption());
            label->setBuddy(row.front());
            widgets.insert(widgets.begin(), label);
        }
        if (widgets.size() == 1) {
            const bool isButton = qobject_cast<QPushButton*>(widgets.front());
            grid->addWidget(widgets.front(), line++, 0, 1, 2,
                            isButton ? Qt::AlignLeft : Qt::Alignment());
            continue;
        }
        grid->addWidget(widgets.front(), line, 0);
        auto* fields = new QHBoxLayout;
        for (std::size_t i = 1; i < widgets.size(); ++i) fields->addWidget(widgets[i]);
        grid->addLayout(fields, line++, 1);
    }
    grid->setRowStretch(line, 1);
}

void Page::keepIn(std::function<void()> read, std::function<void()> write) {
    read_ = std::move(read);
    write_ = std::move(write);
}

Driver& Page::driver() { return window_.driver(); }
void Page::work(const std::function<void()>& job) { window_.work(job); }
void Page::setNote(QWidget* note, std::string_view text) {
    static_cast<QLabel*>(note)->setText(toQt(text));
}
void Page::showMessage(std::string_view text, std::string_view title) {
    window_.showMessage(text, title);
}

// Properties of the driver travel as one message.
void Page::load() {
    std::vector<std::optional<Variant>> values(settings_.size());
    work([&] {
        if (read_) read_();
        ObjectCalls calls;
        for (const auto& setting : settings_)
            if (!setting->place().property.empty()) calls.push_back(Get(setting->place().property));
        const ObjectAnswer answer = calls.empty() ? ObjectAnswer() : driver().Run(calls);
        auto property = answer.values.begin();
        for (std::size_t i = 0; i < settings_.size(); ++i) {
            const Place& place = settings_[i]->place();
            if (!place.property.empty()) values[i] = *property++;
            if (place.read) values[i] = place.read();
        }
    });
    for (std::size_t i = 0; i < settings_.size(); ++i)
        if (values[i]) settings_[i]->show(*values[i]);
}

void Page::check() const {
    for (const auto& setting : settings_) setting->value();
}

void Page::store() {
    std::vector<std::optional<Variant>> values;
    for (const auto& setting : settings_) values.push_back(setting->value());
    work([&] {
        ObjectCalls calls;
        for (std::size_t i = 0; i < settings_.size(); ++i) {
            const Place& place = settings_[i]->place();
            if (!values[i]) continue;
            if (!place.property.empty())
                calls.push_back({ObjectCall::Kind::Set, place.property, *values[i]});
            if (place.write) place.write(*values[i]);
        }
        if (!calls.empty()) driver().Run(calls);
        if (write_) write_();
    });
}

bool Page::has(const Setting& setting) const {
    return std::any_of(settings_.begin(), settings_.end(),
                       [&](const auto& it) { return it.get() == &setting; });
}

void Page::focus(const Setting& setting) {
    setting.widget()->setFocus();
    if (auto* edit = qobject_cast<QLineEdit*>(setting.widget())) edit->selectAll();
}

bool Page::hasDefaults() const {
    return std::any_of(settings_.begin(), settings_.end(),
                       [](const auto& it) { return it->standard().has_value(); });
}

void Page::setDefaults() {
    for (const auto& setting : settings_)
        if (setting->standard()) setting->show(*setting->standard());
}

}  // namespace talvex
