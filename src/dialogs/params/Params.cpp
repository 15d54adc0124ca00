// The driver's settings dialog: a numbered list of pages on the left, the chosen one on the right.

#include <QGridLayout>

#include "dialogs/frame/PageArea.h"
#include "dialogs/frame/Window.h"
#include "dialogs/params/ParamPages.h"

namespace talvex {

namespace {

class TfmParams final : public Window {
  public:
    TfmParams(Driver& driver, QWidget* owner);

  private:
    void choose(int row);
    void store();

    PageList* list_ = new PageList(windowTitle());
    PageArea* pages_ = new PageArea(*this);
    Button* defaults_;
};

TfmParams::TfmParams(Driver& driver, QWidget* owner)
    : Window(driver, "Дополнительные параметры", owner) {
    for (const ParamPage& page : paramPages()) {
        list_->add(list_->count() + 1, page.caption);
        pages_->add(page.build);
    }
    defaults_ =
        newButton("btnSetDefault", "По умолчанию", [this] { pages_->shown()->setDefaults(); });
    Button* const ok = newButton("btnOK", "OK", [this] { store(); });
    ok->setDefault(true);
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(defaults_);
    buttons->addStretch();
    buttons->addWidget(ok);
    buttons->addWidget(newButton("btnCancel", "Отмена", [this] { reject(); }));
    auto* grid = new QGridLayout(this);
    grid->addWidget(list_, 0, 0);
    grid->addWidget(pages_, 0, 1);
    grid->addLayout(buttons, 1, 0, 1, 2);
    grid->setColumnStretch(1, 1);

    pages_->onShow = [this](int row) {
        const QSignalBlocker quiet(list_);
        list_->setCurrentRow(row);
        Page* const page = pages_->shown();
        defaults_->setEnabled(page && page->hasDefaults());
    };
    pages_->load();
    guard([&] { pages_->show(this->driver().Get<int>("ParamsPageIndex")); });
    connect(list_, &QListWidget::currentRowChanged, this,
            [this](int row) { guard([&] { choose(row); }); });
}

// The next dialog opens on the same page.
void TfmParams::choose(int row) {
    pages_->show(row);
    if (row >= 0) driver().Set("ParamsPageIndex", row);
}

// Nothing is written while any page has a wrong entry. What could not be saved leaves the driver as
// it was: the person may cancel now, and the next start must not look into an empty place.
void TfmParams::store() {
    pages_->check();
    const ObjectCalls undoing = pages_->undoing();
    try {
        pages_->store();
        work([this] { driver().Do({Call("SaveParams")}); });
    } catch (const std::exception&) {
        driver().Run(undoing);
        throw;
    }
    accept();
}

}  // namespace

void ShowParams(Driver& driver, QWidget* owner) { TfmParams(driver, owner).run(); }

}  // namespace talvex
