#include "dialogs/firmware/FirmwareSources.h"

#include "foundation/Format.h"
#include "foundation/Texts.h"
#include "maintenance/firmware/LocalFirmware.h"
#include "maintenance/firmware/QuomClient.h"
#include "maintenance/firmware/UpdateServerClient.h"

namespace talvex {

namespace {

enum class Asked { Date, Everything };

TUpdatedRegister readRegister(Driver& driver, Asked asked = Asked::Everything) {
    constexpr int keys = 23, keyField = 11;
    ObjectCalls calls = {Keep("TableNumber"),        Keep("RowNumber"),    Keep("FieldNumber"),
                         Keep("ValueOfFieldString"), Call("GetECRStatus"), Get("ECRSoftDate")};
    if (asked == Asked::Everything)
        for (const ObjectCall& call :
             {Set("TableNumber", keys), Set("RowNumber", 1), Set("FieldNumber", keyField),
              Call("ReadTable"), Get("ValueOfFieldString"), Call("ReadSerialNumber"),
              Get("SerialNumber")})
            calls.push_back(call);
    const ObjectAnswer answer = driver.Run(calls);
    driver.Call("Disconnect");
    if (answer.code != 0)
        throw std::runtime_error(
            Format("%s%d, %s", GetRes("Ошибка ККТ: "), answer.code, answer.text));
    TUpdatedRegister device;
    device.FirmwareDate = answer.value<double>(0);
    if (asked == Asked::Everything) {
        device.WithKeys = IsWithKeys(answer.value<std::string>(1));
        device.Serial = answer.value<std::string>(2);
    }
    return device;
}

class Lines {
  public:
    explicit Lines(const TUpdatedRegister& device) {
        add("Текущая прошивка: ", ShortDate(device.FirmwareDate));
    }
    void add(std::string_view name, std::string_view value = {}) {
        text_ += GetRes(name).append(value) + "\n";
    }
    void add(std::string_view name, std::int64_t value) { add(name, std::to_string(value)); }
    void add(std::string_view name, bool value) { add(name, GetRes(value ? "Да" : "Нет")); }

    const std::string& text() const { return text_; }

  private:
    std::string text_;
};

FirmwareAnswer askServer(Driver& driver, const std::string& url) {
    const TUpdatedRegister device = readRegister(driver, Asked::Date);
    const TUpdateServerClient server;
    const TUpdateServerRec offer = server.USCheckForUpdate(url, device.FirmwareDate);
    Lines lines(device);
    lines.add("Ответ сервера:");
    lines.add(" Наличие обновления: ", offer.UpdateAvailable);
    if (!offer.UpdateAvailable) return {lines.text()};
    lines.add(" Критическое обновление: ", offer.Critical);
    lines.add(" Версия прошивки: ", std::int64_t{offer.Version});
    lines.add(" Описание: ", offer.Description);
    lines.add(" URL для скачивания: ", offer.DownloadUrl);
    lines.add(" URL для скачивания (без ключей): ", offer.DownloadUrlOld);
    return {lines.text(),
            [=, &driver] { return server.GetFirmware(url, offer, readRegister(driver)); }};
}

FirmwareAnswer askFolder(Driver& driver, const Path& folder) {
    const TUpdatedRegister device = readRegister(driver);
    const TLocalFolderUpdateRec found =
        LocalFolderCheckForUpdate(folder, device.WithKeys, device.FirmwareDate);
    Lines lines(device);
    lines.add(" Наличие обновления: ", found.UpdateAvailable);
    if (!found.UpdateAvailable) return {lines.text()};
    lines.add(" Критическое обновление: ", found.Critical);
    lines.add(" Версия прошивки: ", ShortDate(found.Version));
    lines.add(" Путь к файлу: ", found.FileName.string());
    return {lines.text(), [=] { return found.FileName; }};
}

FirmwareAnswer askQuom(Driver& driver, const std::string& host, int port) {
    const TUpdatedRegister device = readRegister(driver);
    const TQuomAnswerRec answer = TQuomClient(host, port).CheckForUpdate(device);
    Lines lines(device);
    lines.add("Ответ сервера:");
    if (answer.ErrorCode != 0) {
        lines.add(" Ошибка: ", answer.ErrorCode);
        return {lines.text()};
    }
    lines.add("  Флаги: ", answer.FlagsServer);
    lines.add("  Номер док: ", answer.KKMDocNumber);
    if (!answer.FirmwareVersion) return {lines.text()};
    lines.add("  Версия прошивки: ", ShortDate(*answer.FirmwareVersion));
    if (ShortDate(*answer.FirmwareVersion) == ShortDate(device.FirmwareDate)) return {lines.text()};
    return {lines.text(), [=, &driver] {
                const Path file =
                    TQuomClient(host, port).GetFirmware(readRegister(driver)).FileName;
                if (file.empty()) throw std::runtime_error(GetRes(text::FileNotFound));
                return file;
            }};
}

}  // namespace

FirmwareAnswer askForFirmware(Driver& driver, const TFirmwareUpdateParams& params) {
    switch (params.FWUpdateSource) {
        case updatesource::Server:
            return askServer(driver, params.ServerUrl);
        case updatesource::LocalFolder:
            return askFolder(driver, params.LocalPath);
        default:
            return askQuom(driver, params.LocalQuomServerAddress, params.LocalQuomServerPort);
    }
}

}  // namespace talvex
