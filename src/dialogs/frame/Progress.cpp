#include "dialogs/frame/Progress.h"

#include <QVBoxLayout>

namespace talvex {

TfmProgress::TfmProgress(Window& owner) : Window(owner.driver(), "Прогресс операции", &owner) {
    setWindowModality(Qt::WindowModal);
    description_->setObjectName("Description");
    bar_->setObjectName("ProgressBar");
    auto* column = new QVBoxLayout(this);
    column->addWidget(description_);
    column->addWidget(bar_);
    column->addWidget(newButton("btnBreak", "Отмена", [this] { StopFlag = true; }), 0,
                      Qt::AlignRight);
}

void TfmProgress::StartProgress(std::string_view text, int max) {
    StopFlag = false;
    description_->setText(translated(text));
    bar_->setRange(0, max);
    bar_->setValue(0);
    show();
}

void TfmProgress::StepProgress() {
    QMetaObject::invokeMethod(
        bar_, [bar = bar_] { bar->setValue(bar->value() + 1); }, Qt::QueuedConnection);
}

void TfmProgress::StopProgress() { hide(); }

}  // namespace talvex
