#include "dialogs/frame/Page.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QRadioButton>
#include <QVBoxLayout>
#include <algorithm>

#include "dialogs/frame/Watch.h"
#include "dialogs/frame/Window.h"
#include "foundation/StorageRoot.h"

namespace talvex {

Page::Page(Window& window, const std::function<void(Page&)>& build)
    : window_(window), widget_(new QWidget(&window)) {
    build(*this);
    layOut(*widget_, rows_);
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
    note->setHidden(text.empty());
    addRow(note);
    return note;
}

QWidget* Page::addButton(const char* name, std::string_view caption, std::function<void()> handler,
                         std::string_view hint) {
    Button* button = window_.newButton(name, caption, std::move(handler));
    if (!hint.empty()) {
        button->setToolTip(translated(hint));
        if (caption == "...") button->setAccessibleName(translated(hint));
    }
    addRow(button);
    return button;
}

void Page::addRow(QWidget* widget) {
    widget->setParent(widget_);
    rows_.push_back({widget});
}

void Page::arrange(Rows rows) { rows_ = std::move(rows); }

void Page::putBeside(QWidget* first, QWidget* second) {
    std::erase(rows_, std::vector{second});
    for (auto& row : rows_)
        if (row.front() == first) row.push_back(second);
}

QWidget* Page::addGroup(const char* name, std::string_view caption, const Rows& rows) {
    auto* group = new QGroupBox(translated(caption));
    group->setObjectName(name);
    for (const auto& row : rows)
        for (QWidget* widget : row) std::erase(rows_, std::vector{widget});
    layOut(*group, rows);
    addRow(group);
    return group;
}

QWidget* Page::addParts(const std::vector<QWidget*>& parts) {
    auto* place = new QWidget;
    auto* column = new QVBoxLayout(place);
    column->setContentsMargins({});
    for (QWidget* part : parts) {
        std::erase(rows_, std::vector{part});
        column->addWidget(part);
        part->hide();
    }
    addRow(place);
    return place;
}

void Page::showPart(QWidget* parts, int index) {
    const QLayout& column = *parts->layout();
    for (int i = 0; i < column.count(); ++i) column.itemAt(i)->widget()->setVisible(i == index);
}

const Setting* Page::settingOf(const QWidget* widget) const {
    const auto found = std::find_if(settings_.begin(), settings_.end(),
                                    [&](const auto& it) { return it->widget() == widget; });
    return found == settings_.end() ? nullptr : found->get();
}

// Captions on the left, fields on the right; what has no caption takes the whole line.
void Page::layOut(QWidget& widget, const Rows& rows) {
    auto* grid = new QGridLayout(&widget);
    grid->setColumnStretch(0, 1);
    int line = 0;
    bool isFull = false;  // something takes all the height there is
    for (const std::vector<QWidget*>& row : rows) {
        const Setting* setting = settingOf(row.front());
        int column = 0;
        if (setting && !setting->caption().empty()) {
            QLabel* label = newLabel(setting->caption());
            label->setBuddy(row.front());
            column = setting->isWide() ? 0 : 1;
            grid->addWidget(label, line, 0, 1, 2 - column);
            if (column == 0) ++line;
        }
        auto* fields = new QHBoxLayout;
        for (QWidget* field : row) fields->addWidget(field, field == row.front());
        // It is the caption of what it chooses.
        if (row.size() > 1 && qobject_cast<QRadioButton*>(row.front())) {
            fields->removeWidget(row.front());
            grid->addWidget(row.front(), line, 0);
            column = 1;
        }
        if (setting && !setting->unit().empty()) fields->addWidget(newLabel(setting->unit()));
        if (qobject_cast<QPushButton*>(row.front())) {
            fields->setStretch(0, 0);
            fields->addStretch(1);
        }
        const bool isTall = row.front()->sizePolicy().verticalPolicy() == QSizePolicy::Expanding;
        grid->setRowStretch(line, isTall);
        isFull = isFull || isTall;
        grid->addLayout(fields, line++, column, 1, 2 - column);
    }
    grid->setRowStretch(line, !isFull);
}

void Page::keepIn(std::function<void()> read, std::function<void()> write) {
    read_ = std::move(read);
    write_ = std::move(write);
}

void Page::watch(std::function<void()> look, std::function<void()> show) {
    new Watch(*widget_, std::move(look), std::move(show));
}

void Page::onChange(const std::function<void()>& handler) {
    for (const auto& setting : settings_) setting->onChange(handler);
}

Driver& Page::driver() { return window_.driver(); }
void Page::work(const std::function<void()>& job) { window_.work(job); }
void Page::setNote(QWidget* note, std::string_view text) {
    static_cast<QLabel*>(note)->setText(toQt(text));
    note->setHidden(text.empty());
}
void Page::showMessage(std::string_view text, std::string_view title) {
    window_.showMessage(text, title);
}

// The driver may have changed its place since this program began.
void Page::runOwn(const std::function<void()>& job, std::optional<int> storageType) {
    if (!job) return;
    const StorageTypeHere here(storageType ? *storageType : driver().Get<int>("SaveSettingsType"));
    job();
}

// Properties of the driver travel as one message.
void Page::load(std::optional<int> storageType) {
    std::vector<std::optional<Variant>> values(settings_.size());
    work([&] {
        runOwn(read_, storageType);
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
    if (onLoad_) onLoad_();
}

void Page::check() try {
    for (const auto& setting : settings_)
        if (setting->place()) setting->value();
    if (onCheck_) onCheck_();
} catch (const WrongInput& input) {
    input.setting->widget()->setFocus();
    if (auto* edit = qobject_cast<QLineEdit*>(input.setting->widget())) edit->selectAll();
    throw;
}

void Page::store() {
    std::vector<std::optional<Variant>> values;
    for (const auto& setting : settings_)
        values.push_back(setting->place() ? setting->value() : std::nullopt);
    work([&] {
        ObjectCalls calls;
        for (std::size_t i = 0; i < settings_.size(); ++i) {
            const Place& place = settings_[i]->place();
            if (!values[i]) continue;
            if (!place.property.empty())
                calls.push_back({ObjectCall::Kind::Set, place.property, *values[i]});
            if (!place.write) continue;
            driver().Run(std::exchange(calls, {}));
            place.write(*values[i]);
        }
        driver().Run(calls);
        runOwn(write_);
    });
}

void Page::addProperties(std::vector<std::string>& names) const {
    for (const auto& setting : settings_)
        if (!setting->place().property.empty()) names.push_back(setting->place().property);
}

void Page::setFieldWidth(int characters) {
    auto* grid = static_cast<QGridLayout*>(widget_->layout());
    grid->setColumnMinimumWidth(1, characters * widget_->fontMetrics().averageCharWidth());
}

bool Page::hasDefaults() const {
    return onDefaults_ || std::any_of(settings_.begin(), settings_.end(),
                                      [](const auto& it) { return it->standard().has_value(); });
}

void Page::setDefaults() {
    for (const auto& setting : settings_)
        if (setting->standard()) setting->show(*setting->standard());
    if (onDefaults_) onDefaults_();
}

}  // namespace talvex
