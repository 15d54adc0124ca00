#include "dialogs/frame/PageArea.h"

#include <QScrollBar>

#include "dialogs/frame/Window.h"
#include "foundation/Log.h"

namespace talvex {

PageArea::PageArea(Window& window)
    : QScrollArea(&window), window_(window), stack_(new QStackedWidget) {
    stack_->addWidget(new QWidget);  // what stands there while no page does
    setWidget(stack_);
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
}

Page& PageArea::add(const std::function<void(Page&)>& build) {
    auto* place = new QStackedWidget;
    QLabel* reason = newLabel("");
    pages_.push_back({std::make_unique<Page>(window_, build), place, reason});
    Page& page = *pages_.back().page;
    page.reloadAllFrom = [this](int storageType) { load(storageType); };
    place->addWidget(page.widget());
    place->addWidget(reason);
    stack_->addWidget(place);
    return page;
}

Page* PageArea::shown() const {
    return index_ < 0 || !pages_[index_].isLoaded() ? nullptr : pages_[index_].page.get();
}

void PageArea::show(int index) {
    index_ = index >= 0 && index < count() ? index : -1;
    stack_->setCurrentIndex(index_ + 1);
    verticalScrollBar()->setValue(0);
    onShow(index_);
}

void PageArea::load(std::optional<int> storageType) {
    for (const Entry& entry : pages_) try {
            entry.page->load(storageType);
            entry.place->setCurrentWidget(entry.page->widget());
        } catch (const std::exception& error) {
            Logger().Write(LogLevel::Error, error.what());
            entry.reason->setText(toQt(error.what()));
            entry.place->setCurrentWidget(entry.reason);
        }
    onShow(index_);
}

void PageArea::check() {
    for (int i = 0; i < count(); ++i) {
        if (!pages_[i].isLoaded()) continue;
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
            if (entry.isLoaded() && entry.page->hasOwnSettings() == own) entry.page->store();
}

QSize PageArea::sizeHint() const {
    const int width = stack_->sizeHint().width();
    int height = 0;
    for (const Entry& entry : pages_) {
        const QWidget& widget = *entry.page->widget();
        const int needed =
            widget.hasHeightForWidth() ? widget.heightForWidth(width) : widget.sizeHint().height();
        height = std::max(height, needed);
    }
    return {width + verticalScrollBar()->sizeHint().width(), height + 2};
}

}  // namespace talvex
