#include "dialogs/frame/Choosing.h"
#include "dialogs/frame/Page.h"
#include "foundation/LogFileName.h"
#include "foundation/Texts.h"
#include "platform/Files.h"
#include "platform/Guid.h"

namespace talvex {

namespace {

constexpr int filesAndMegabytes = 10;

void createLogFolder(const Path& folder) try {
    if (folder.empty()) throw std::runtime_error(GetRes("Каталог не найден"));
    createFolder(folder, Access::OwnerOnly);
    std::filesystem::create_directories(folder);  // says why it is not there
} catch (const std::exception& error) {
    throw std::runtime_error(GetRes("Невозможно создать каталог: ") + error.what());
}

void writeTestFile(const Path& folder) try {
    const Path file = folder / (newGuid() + ".tmp");
    replaceFile(file, bytesOf("ABC"));
    std::error_code ignored;
    std::filesystem::remove(file, ignored);
} catch (const std::exception& error) {
    throw std::runtime_error(GetRes("Не удается создать файл для записи: ") + error.what());
}

}  // namespace

void TfmLogParams(Page& page) {
    Setting& isOn = page.add(CheckBox{"chbComLog", "Вести лог", "LogOn"});
    // The log itself never creates more than one folder, and says nothing when it cannot write.
    const auto setFile = [&page](const Variant& file) {
        if (page.driver().Get<bool>("LogOn")) createLogFolder(Path(file.utf8()).parent_path());
        page.driver().Set("ComLogFile", file);
    };
    const auto getFile = [&page] { return Variant(page.driver().Get<std::string>("ComLogFile")); };
    Setting& file = page.add(TextEdit{"edtLogFileName", "Имя файла:", {getFile, setFile}}).wide();
    const auto folder = [&file] { return Path(file.text()).parent_path(); };
    QWidget* const choose =
        addFileButton(page, "btnLogFileName", file, "Log files (*.log);;All files (*.*)");
    Setting& size = page.add(
        NumberEdit{"edtMaxFileSize", "Максимальный размер файла, Мб:", "LogMaxFileSize", 0, 32767});
    Setting& count = page.add(NumberEdit{
        "edtMaxFileCount", "Максимальное количество файлов:", "LogMaxFileCount", 0, 32767});
    QWidget* const select = page.addNote("lblSelect", "Выбьрать один из системных каталогов:");
    Page::Rows rows = {
        {isOn.widget()}, {file.widget(), choose}, {size.widget()}, {count.widget()}, {select}};

    const auto addPath = [&](const char* name, std::string_view caption, const Path& logs) {
        const auto use = [&file, logs] {
            const Path name = Path(file.text()).filename();
            file.show(Variant((logs / (name.empty() ? "Talvex.log" : name)).string()));
        };
        rows.push_back({page.addButton(name, caption, use, logs.string())});
    };
    addPath("btnUseCommonAppData", "Использовать %commonappdata%", commonDataFolder() / "Logs");
    addPath("btnUseTemp", "Использовать %temp%",
            std::filesystem::temp_directory_path() / "Veltaria" / "Logs");
    addPath("btnUseDefault", "По умолчанию: %userappdata%", userDataFolder() / "Logs");

    rows.push_back({page.addButton(
        "btnCheckLog", "Проверить доступность каталога для записи", [&page, folder] {
            createLogFolder(folder());
            writeTestFile(folder());
            page.showMessage(GetRes("Запись в данный каталог прошла успешно"));
        })});
    rows.push_back({page.addButton("btnOpenFolder", "Открыть каталог в проводнике", [folder] {
        if (!std::filesystem::exists(folder()))
            throw std::runtime_error(GetRes("Каталог не найден"));
        showFolder(folder().string());
    })});
    page.arrange(rows);

    // At once, unlike those of other pages.
    page.onDefaults([&page] {
        page.work([&] {
            page.driver().Run({Set("LogOn", false), Set("ComLogFile", GetDefaultLogFileName()),
                               Set("LogMaxFileSize", filesAndMegabytes),
                               Set("LogMaxFileCount", filesAndMegabytes)});
        });
        page.load();
    });
}

}  // namespace talvex
