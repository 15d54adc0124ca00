#include "maintenance/firmware/LocalFirmware.h"

#include <fmt/format.h>

#include <charconv>
#include <optional>
#include <stdexcept>

#include "foundation/Log.h"
#include "maintenance/firmware/FirmwareFile.h"
#include "maintenance/firmware/FirmwareStore.h"
#include "platform/Date.h"

namespace talvex {

namespace {

const TLogger logger("LocalFolder");

std::optional<DATE> StrToDat(std::string_view name) {
    const bool isNumber = name.size() == 8 && name.find_first_not_of("0123456789") == name.npos;
    if (!isNumber) return std::nullopt;
    int number = 0;
    std::from_chars(name.data(), name.data() + name.size(), number);
    return toDate({.year = number / 10'000, .month = number / 100 % 100, .day = number % 100});
}

struct Dated {
    DATE date;
    Path folder;
};

Dated GetCurrentFirmwarePath(const Path& path) {
    if (!std::filesystem::is_directory(path))
        throw std::runtime_error("Cannot find directory for firmware update " + path.string());
    std::optional<Dated> newest;
    for (const auto& entry : std::filesystem::directory_iterator(path)) {
        const auto date = StrToDat(entry.path().filename().string());
        std::error_code error;  // of a link that leads to itself
        if (date && entry.is_directory(error) && (!newest || *date > newest->date))
            newest = {*date, entry.path()};
    }
    if (!newest) throw std::runtime_error("Cannot find folders with firmware in " + path.string());
    return *newest;
}

TLocalFolderUpdateRec check(const Path& path, bool withKeys, DATE firmwareDate) {
    const auto [date, folder] = GetCurrentFirmwarePath(path);
    if (firmwareDate >= date)
        throw std::runtime_error(fmt::format("No update needed: Last found ver: {}. KKT ver: {}",
                                             ShortDate(date), ShortDate(firmwareDate)));
    const Path file = folder / FirmwareFileName(withKeys);
    std::error_code error;
    if (!std::filesystem::is_regular_file(std::filesystem::symlink_status(file, error)))
        throw std::runtime_error("Cannot find firmware file " + file.string());
    const bool isCritical = std::filesystem::exists(folder / "critical.ini", error);
    logger.Debug("Update available {}", file.string());
    if (isCritical) logger.Debug("Critical update");
    return {true, isCritical, date, file};
}

}  // namespace

TLocalFolderUpdateRec LocalFolderCheckForUpdate(const Path& folder, bool withKeys,
                                                DATE firmwareDate) try {
    logger.Debug("Check for local folder update: fwversion: {}", ShortDate(firmwareDate));
    return check(folder, withKeys, firmwareDate);
} catch (const std::exception& error) {
    logger.Error("Local folder update: {}", error.what());
    return {};
}

Bytes ReadLocalFirmware(const Path& file) {
    const TFirmwareFile firmware(file);
    if (IsText(firmware.Data())) throw std::runtime_error(file.string() + " is a text");
    return firmware.Data();
}

}  // namespace talvex
