#include "dialogs/frame/Choosing.h"

#include <QDesktopServices>
#include <QFileDialog>
#include <QUrl>

#include "dialogs/frame/Window.h"

namespace talvex {

namespace {

constexpr std::string_view choose = "Выбрать";

}  // namespace

// The file may be one that is yet to be written.
QWidget* addFileButton(Page& page, const char* name, Setting& field, std::string_view files) {
    return page.addButton(
        name, "...",
        [&page, &field, files] {
            const QString chosen = QFileDialog::getSaveFileName(
                &page.window(), translated(choose), toQt(field.text()), translated(files), nullptr,
                QFileDialog::DontConfirmOverwrite);
            if (!chosen.isEmpty()) field.show(Variant(fromQt(chosen)));
        },
        choose);
}

QWidget* addFolderButton(Page& page, const char* name, Setting& field) {
    return page.addButton(
        name, "...",
        [&page, &field] {
            const QString chosen = QFileDialog::getExistingDirectory(
                &page.window(), translated(choose), toQt(field.text()));
            if (!chosen.isEmpty()) field.show(Variant(fromQt(chosen)));
        },
        choose);
}

void showFolder(std::string_view folder) {
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(toQt(folder))))
        throw std::runtime_error(fromQt(translated("Не удалось открыть папку")));
}

}  // namespace talvex
