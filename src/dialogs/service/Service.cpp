// What is done to a register by hand: a numbered list of pages on the left, the chosen one on the
// right.

#include <QGridLayout>

#include "dialogs/frame/PageArea.h"
#include "dialogs/frame/Window.h"

namespace talvex {

using Builder = std::remove_pointer_t<PageBuilder>;
Builder TfmServiceInitialize, TfmPicture, TfmLoadFont, TfmLoadFileOnSDCard;

namespace {

struct ServicePage {
    std::string_view caption;
    PageBuilder build;
};

constexpr ServicePage pages[] = {
    {"Инициализация ФР", TfmServiceInitialize},
    {"Загрузка изображения", TfmPicture},
    {"Загрузка шрифта", TfmLoadFont},
    {"Загрузка на SD карту", TfmLoadFileOnSDCard},
};

class TfmService final : public Window {
  public:
    TfmService(Driver& driver, QWidget* owner);

  private:
    PageList* list_ = new PageList(windowTitle());
    PageArea* pages_ = new PageArea(*this);
};

TfmService::TfmService(Driver& driver, QWidget* owner) : Window(driver, "Сервис", owner) {
    for (const ServicePage& page : pages) {
        list_->add(list_->count() + 1, page.caption);
        pages_->add(page.build);
    }
    auto* grid = new QGridLayout(this);
    grid->addWidget(list_, 0, 0);
    grid->addWidget(pages_, 0, 1);
    grid->addWidget(newButton("btnOK", "Закрыть", [this] { reject(); }), 1, 1, Qt::AlignRight);
    grid->setColumnStretch(1, 1);
    pages_->load();
    pages_->show(0);
    list_->setCurrentRow(0);
    connect(list_, &QListWidget::currentRowChanged, this, [this](int row) {
        pages_->show(row);
        guard([&] { this->driver().Set("ParamsPageIndex", row); });
    });
}

}  // namespace

// The administrator's password, typed there for the register, is not the one to sell with.
void ShowService(Driver& driver, QWidget* owner) {
    const int password = driver.Get<int>("Password");
    TfmService(driver, owner).run();
    driver.Set("Password", password);
}

}  // namespace talvex
