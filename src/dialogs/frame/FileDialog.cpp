#include "dialogs/frame/FileDialog.h"

#include <QFileDialog>

#include "dialogs/frame/Window.h"
#include "foundation/Text.h"

namespace talvex {

namespace {

void prepare(QFileDialog& dialog, const std::vector<FileKind>& kinds, const std::string& folder,
             const std::string& name) {
    QStringList filters;
    for (const FileKind& kind : kinds) filters << toQt(kind.text);
    dialog.setNameFilters(filters);
    if (!folder.empty()) dialog.setDirectory(toQt(folder));
    if (!name.empty()) dialog.selectFile(toQt(name));
}

std::optional<ChosenFile> ask(QFileDialog& dialog) {
    if (dialog.exec() != QDialog::Accepted) return {};
    const auto kind = dialog.nameFilters().indexOf(dialog.selectedNameFilter());
    return ChosenFile{fromQt(dialog.selectedFiles().front()), std::max(0, static_cast<int>(kind))};
}

}  // namespace

std::optional<ChosenFile> FileDialog::open(Window& owner, const std::vector<FileKind>& kinds,
                                           const std::string& name) {
    QFileDialog dialog(&owner);
    dialog.setFileMode(QFileDialog::ExistingFile);
    prepare(dialog, kinds, folder_, name);
    const auto chosen = ask(dialog);
    if (chosen) folder_ = chosen->file.parent_path();
    return chosen;
}

// Qt's own question would be about the name without its extension.
std::optional<ChosenFile> FileDialog::save(Window& owner, const std::vector<FileKind>& kinds,
                                           const std::string& name) {
    QFileDialog dialog(&owner);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    prepare(dialog, kinds, folder_, name);
    while (auto chosen = ask(dialog)) {
        const std::string& extension = kinds[chosen->kind].extension;
        if (!extension.empty() &&
            compareIgnoringCase(chosen->file.extension().string(), extension) != 0)
            chosen->file += extension;
        const QString question = QFileDialog::tr("%1 already exists.\nDo you want to replace it?")
                                     .arg(toQt(chosen->file.filename().string()));
        if (std::filesystem::exists(chosen->file) && !owner.ask(fromQt(question))) continue;
        folder_ = chosen->file.parent_path();
        return chosen;
    }
    return {};
}

}  // namespace talvex
