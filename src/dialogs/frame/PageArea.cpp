#include "dialogs/frame/PageArea.h"

#include <QScrollBar>

#include "dialogs/frame/Window.h"

namespace talvex {

PageArea::PageArea(Window& window)
    : QScrollArea(&window), window_(window), stack_(new QStackedWidget) {
    stack_->addWidget(new QWidget);  // what stands there while no page does
    setWidget(stack_);
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
}

Page& PageArea::add(const std::function<void(Page&)>& build) {
    pages_.push_back(std::make_unique<Page>(window_, build));
    pages_.back()->reloadAll = [this] { load(); };
    stack_->addWidget(pages_.back()->widget());
    return *pages_.back();
}

Page* PageArea::shown() const { return index_ < 0 ? nullptr : pages_[index_].get(); }

void PageArea::show(int index) {
    index_ = index >= 0 && index < count() ? index : -1;
    stack_->setCurrentIndex(index_ + 1);
    verticalScrollBar()->setValue(0);
    onShow(index_);
}

// A page that cannot be loaded says so and leaves the others their turn.
void PageArea::load() {
    for (const auto& page : pages_) window_.guard([&] { page->load(); });
}

void PageArea::check() {
    for (int i = 0; i < count(); ++i) try {
            pages_[i]->check();
        } catch (const WrongInput&) {
            show(i);
            pages_[i]->check();  // a field takes the focus only when it is shown
        }
}

void PageArea::store() {
    for (const auto& page : pages_) page->store();
}

QSize PageArea::sizeHint() const {
    const int width = stack_->sizeHint().width();
    int height = 0;
    for (const auto& page : pages_) {
        const QWidget& widget = *page->widget();
        const int needed =
            widget.hasHeightForWidth() ? widget.heightForWidth(width) : widget.sizeHint().height();
        height = std::max(height, needed);
    }
    return {width + verticalScrollBar()->sizeHint().width(), height + 2};
}

}  // namespace talvex
