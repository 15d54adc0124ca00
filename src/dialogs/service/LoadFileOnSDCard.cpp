// A loader or a firmware on the register's SD card, block by block.

#include <QProgressBar>
#include <atomic>

#include "dialogs/frame/FileDialog.h"
#include "dialogs/frame/Page.h"
#include "dialogs/frame/Window.h"
#include "foundation/CodePage.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr std::size_t blockSize = 128;
constexpr std::size_t largestFile = 0x10000 * blockSize;  // blocks have a number of two bytes

struct FileType {
    int number;
    std::size_t leastSize;
};
constexpr FileType loader = {0, 0x7000}, firmware = {1, 0x78000};

class CardLoading {
  public:
    void build(Page& page);

  private:
    void choose(const FileType& type);
    void write(const Path& file, const FileType& type);
    void send(const Bytes& data, int type);  // beside the window's thread
    void showProgress(int percent);

    Page* page_ = nullptr;
    QWidget *outcome_ = nullptr, *state_ = nullptr;
    QAbstractButton* stop_ = nullptr;
    QProgressBar* progress_ = nullptr;
    std::atomic<bool> isStopped_ = false;
    FileDialog files_;
};

void CardLoading::build(Page& page) {
    page_ = &page;
    page.addButton("btnWriteLoader", "Загрузить файл загрузчика на SD-карту...",
                   [this] { choose(loader); });
    page.addButton("btnWriteFirmware", "Загрузить файл прошивки на SD-карту...",
                   [this] { choose(firmware); });
    state_ = page.addNote("lblLoading", "Загрузка: 0%");
    progress_ = page.addWidget("Progress", new QProgressBar);
    progress_->setValue(0);
    stop_ = static_cast<QAbstractButton*>(
        page.addButton("btnStop", "Прервать", [this] { isStopped_ = true; }));
    stop_->setEnabled(false);
    outcome_ = page.addNote("lblSuccess", "");
}

void CardLoading::choose(const FileType& type) {
    const auto chosen = files_.open(page_->window(), {{"*.bin", ""}, {"*.*", ""}});
    if (!chosen) return;
    showProgress(0);
    page_->setNote(outcome_, "");
    isStopped_ = false;
    stop_->setEnabled(true);
    const auto off = qScopeGuard([this] { stop_->setEnabled(false); });
    try {
        write(chosen->file, type);
        page_->setNote(outcome_, GetRes("Запись прошла успешно"));
    } catch (const std::exception& error) {
        const std::string text = GetRes("Ошибка: ") + error.what();
        page_->setNote(outcome_, text);
        throw std::runtime_error(text);
    }
}

void CardLoading::write(const Path& file, const FileType& type) {
    const auto size = std::filesystem::file_size(file);
    if (size < type.leastSize || size > largestFile)
        throw std::runtime_error(GetRes("Invalid file size"));
    page_->window().work([&] { send(readFile(file), type.number); }, stop_);
}

void CardLoading::send(const Bytes& data, int type) {
    const ByteView all(data);
    for (std::size_t at = 0; at < all.size(); at += blockSize) {
        const ByteView block = all.subspan(at, std::min(blockSize, all.size() - at));
        page_->driver().Do({Keep("FileType"), Keep("BlockNumber"), Keep("BlockData"),
                            Set("FileType", type),
                            Set("BlockNumber", static_cast<int>(at / blockSize)),
                            Set("BlockData", decode(block, AnsiPage)), Call("LoadBlockOnSDCard")});
        const std::size_t done = (at + block.size() + 1) * 100 / all.size();
        QMetaObject::invokeMethod(
            progress_, [this, done] { showProgress(std::min(100, static_cast<int>(done))); });
        if (isStopped_) throw std::runtime_error(GetRes("Операция отменена"));
    }
}

void CardLoading::showProgress(int percent) {
    progress_->setValue(percent);
    page_->setNote(state_, GetRes("Загрузка: ") + std::to_string(percent) + "%");
}

}  // namespace

void TfmLoadFileOnSDCard(Page& page) { page.own<CardLoading>().build(page); }

}  // namespace talvex
