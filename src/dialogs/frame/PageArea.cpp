#include "dialogs/frame/PageArea.h"

#include <QScrollBar>
#include <QVBoxLayout>

#include "dialogs/frame/Window.h"
#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Texts.h"

namespace talvex {

PageArea::PageArea(Window& window) : QScrollArea(&window), window_(window) {
    setWidget(new QWidget);
    auto* column = new QVBoxLayout(widget());
    column->setContentsMargins({});
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::NoFocus);  // its fields come to sight when the Tab key reaches them
}

Page& PageArea::add(const std::function<void(Page&)>& build) {
    QLabel* reason = newLabel("");
    reason->setAlignment(Qt::AlignTop);
    pages_.push_back({std::make_unique<Page>(window_, build), reason});
    Page& page = *pages_.back().page;
    page.reloadAllFrom = [this](int storageType) { load(storageType); };
    for (QWidget* place : {page.widget(), static_cast<QWidget*>(reason)}) {
        place->hide();
        widget()->layout()->addWidget(place);
    }
    return page;
}

Page* PageArea::shown() const {
    return index_ < 0 || !pages_[index_].isLoaded ? nullptr : pages_[index_].page.get();
}

void PageArea::show(int index) {
    index_ = index >= 0 && index < count() ? index : -1;
    showPages();
    verticalScrollBar()->setValue(0);
}

// Only what is seen takes room.
void PageArea::showPages() {
    for (const Entry& entry : pages_) {
        entry.page->widget()->hide();
        entry.reason->hide();
    }
    if (index_ >= 0) {
        const Entry& entry = pages_[index_];
        (entry.isLoaded ? entry.page->widget() : entry.reason)->show();
    }
    onShow(index_);
}

void PageArea::load(std::optional<int> storageType) {
    for (Entry& entry : pages_) try {
            entry.page->load(storageType);
            entry.isLoaded = true;
        } catch (const std::exception& error) {
            Logger().Write(LogLevel::Error, error.what());
            entry.reason->setText(toQt(error.what()));
            entry.isLoaded = false;
        }
    showPages();
}

void PageArea::check() {
    for (int i = 0; i < count(); ++i) {
        if (!pages_[i].isLoaded) continue;
        try {
            pages_[i].page->check();
        } catch (const WrongInput&) {
            show(i);
            pages_[i].page->check();  // a field takes the focus only when it is shown
        }
    }
}

// Settings that pages keep themselves come last: by then the driver knows where they belong.
void PageArea::store() {
    for (const bool own : {false, true})
        for (const Entry& entry : pages_)
            if (entry.isLoaded && entry.page->hasOwnSettings() == own) entry.page->store();
}

ObjectCalls PageArea::undoing() const {
    std::vector<std::string> names;
    for (const Entry& entry : pages_)
        if (entry.isLoaded) entry.page->addProperties(names);
    ObjectCalls reading, setting;
    for (const std::string& name : names) reading.push_back(Get(name));
    const ObjectAnswer now = window_.driver().Run(reading);
    for (std::size_t i = 0; i < names.size(); ++i) setting.push_back(Set(names[i], now.values[i]));
    return setting;
}

QSize PageArea::sizeHint() const {
    int width = 0, height = 0;
    for (const Entry& entry : pages_)
        width = std::max(width, entry.page->widget()->sizeHint().width());
    for (const Entry& entry : pages_) {
        const QWidget& page = *entry.page->widget();
        height = std::max(height, page.hasHeightForWidth() ? page.heightForWidth(width)
                                                           : page.sizeHint().height());
    }
    return {width + verticalScrollBar()->sizeHint().width(), height + 2};
}

PageList::PageList(const QString& title) {
    setObjectName("ListBox");
    setAccessibleName(title);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
}

// As wide as its longest caption.
void PageList::add(int number, std::string_view caption) {
    constexpr int room = 24;  // for the scroll bar
    addItem(toQt(Format("%.2d. %s", number, GetRes(caption))));
    setFixedWidth(sizeHintForColumn(0) + 2 * frameWidth() + room);
}

}  // namespace talvex
