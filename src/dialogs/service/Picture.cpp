// A picture in the register's graphics memory, line by line.

#include <QImage>
#include <QLabel>
#include <QPixmap>
#include <QProgressBar>

#include "dialogs/frame/FileDialog.h"
#include "dialogs/frame/Page.h"
#include "dialogs/frame/Window.h"
#include "dialogs/service/ServiceSteps.h"
#include "foundation/CodePage.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr QSize largest(320, 200);  // dots

// The part of the picture that the register takes, in black and white.
QImage printable(const QImage& picture) {
    const QImage source = picture.copy({{0, 0}, picture.size().boundedTo(largest)})
                              .convertToFormat(QImage::Format_ARGB32);
    QImage result(source.size(), QImage::Format_RGB32);
    for (int y = 0; y < source.height(); ++y)
        for (int x = 0; x < source.width(); ++x) {
            const QRgb dot = source.pixel(x, y);
            const bool isBlack = qGray(dot) < 128 && qAlpha(dot) >= 128;
            result.setPixel(x, y, isBlack ? qRgb(0, 0, 0) : qRgb(255, 255, 255));
        }
    return result;
}

// The dot at the left is the lowest bit.
Bytes lineOf(const QImage& picture, int y) {
    Bytes line((picture.width() + 7) / 8);
    for (int x = 0; x < picture.width(); ++x)
        if (qGray(picture.pixel(x, y)) == 0) line[x / 8] |= 1 << x % 8;
    return line;
}

class PictureLoading {
  public:
    void build(Page& page);

  private:
    void open();
    void send();
    void print();

    Page* page_ = nullptr;
    QLabel* view_ = nullptr;
    QProgressBar* progress_ = nullptr;
    QWidget *send_ = nullptr, *print_ = nullptr;
    FileDialog files_;
    QImage picture_;
};

void PictureLoading::build(Page& page) {
    page_ = &page;
    view_ = page.addWidget("Image", new QLabel);
    view_->setFrameStyle(QFrame::Panel | QFrame::Sunken);
    view_->setAlignment(Qt::AlignCenter);
    view_->setMinimumSize(largest + QSize(4, 4));
    page.addButton("btnOpen", "Открыть файл", [this] { open(); });
    send_ = page.addButton("btnDownload", "Записать в ФР", [this] { send(); });
    print_ = page.addButton("btnTestPrint", "Пробная печать", [this] { print(); });
    progress_ = page.addWidget("ProgressBar", new QProgressBar);
    progress_->setValue(0);
    send_->setEnabled(false);
    print_->setEnabled(false);
}

void PictureLoading::open() {
    const auto chosen = files_.open(page_->window(), {{"Bitmaps (*.bmp)", ""}});
    if (!chosen) return;
    const QImage picture(toQt(chosen->file.string()));
    if (picture.isNull()) throw std::runtime_error(GetRes("Файл не является картинкой"));
    picture_ = printable(picture);
    view_->setPixmap(QPixmap::fromImage(picture_));
    send_->setEnabled(true);
    print_->setEnabled(true);
}

void PictureLoading::send() {
    Driver& driver = page_->driver();
    const auto sendLines = [&] {
        for (int y = 0; y < picture_.height(); ++y) {
            driver.Check({Keep("LineNumber"), Keep("LineData"), Set("LineNumber", y),
                          Set("LineData", decode(lineOf(picture_, y), AnsiPage)),
                          Call("LoadLineDataEx")});
            const int done = picture_.height() == 1 ? 100 : y * 100 / (picture_.height() - 1);
            QMetaObject::invokeMethod(progress_, [this, done] { progress_->setValue(done); });
        }
    };
    const auto reset = qScopeGuard([this] {
        QMetaObject::invokeMethod(progress_, &QProgressBar::reset, Qt::QueuedConnection);
    });
    page_->work([&] { WithLockedPort(driver, sendLines); });
}

void PictureLoading::print() {
    Driver& driver = page_->driver();
    page_->work([&] {
        WithLockedPort(driver, [&] {
            driver.Check({Keep("FirstLineNumber"), Keep("LastLineNumber"),
                          Set("FirstLineNumber", 0), Set("LastLineNumber", picture_.height() - 1),
                          Call("Draw")});
        });
    });
}

}  // namespace

void TfmPicture(Page& page) { page.own<PictureLoading>().build(page); }

}  // namespace talvex
