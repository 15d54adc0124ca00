#include "foundation/StorageRoot.h"

#include <fmt/format.h>

#include <atomic>
#include <limits>
#include <stdexcept>

#include "foundation/Log.h"
#include "foundation/Text.h"
#include "foundation/Xml.h"

namespace talvex {

namespace {

constexpr int userStorage = 1;

constexpr int unknown = std::numeric_limits<int>::min();
std::atomic<int> storageType = unknown;
thread_local std::optional<int> storageTypeHere;

Path commonFile() { return commonDataFolder() / "Talvex.xml"; }

// The common file, where there is one, decides for all users.
Path storageTypeFile() {
    std::error_code error;
    const Path common = commonFile();
    return std::filesystem::exists(common, error) ? common : userDataFolder() / "Talvex.xml";
}

int readStorageType(const Path& file) {
    if (!std::filesystem::exists(file)) throw std::runtime_error(file.string() + " not found");
    const pugi::xml_document document = ReadXmlFile(file);
    const pugi::xml_node root = document.child("Root");
    if (!root) throw std::runtime_error("Node Root not found");
    const pugi::xml_node node = root.child("StorageType");
    if (!node) throw std::runtime_error("Node StorageType not found");
    return static_cast<int>(textToInteger(node.text().get()).value_or(userStorage));
}

std::string deviceKey(int position) {
    return fmt::format("{}\\Logical Devices\\{}", settingsKey, position);
}

std::string tableWindowsKey() { return fmt::format("{}\\TableParams", settingsKey); }

// Cashiers may not create them in the machine's folder. Earlier versions let only one account write
// there, or the group also around them.
void provideSalesFolders() {
    for (const std::string_view name :
         {receiptNotes, updateNotes, copiesInDatabases, copiesAsText}) {
        const Path folder = commonDataFolder() / name;
        createFolder(folder, Access::GroupWrites);
        letGroupWrite(folder, true);
        letGroupWrite(folder.parent_path(), false);
    }
}

}  // namespace

StorageTypeHere::StorageTypeHere(int value) { storageTypeHere = value; }
StorageTypeHere::~StorageTypeHere() { storageTypeHere.reset(); }

int GetStorageType() {
    if (storageTypeHere) return *storageTypeHere;
    int known = storageType;
    if (known != unknown) return known;
    const int loaded = LoadStorageType();
    return storageType.compare_exchange_strong(known, loaded) ? loaded : known;
}

Path settingsFolder() { return GetStorageType() == 0 ? commonDataFolder() : userDataFolder(); }
Access settingsAccess() { return GetStorageType() == 0 ? Access::FolderGroup : Access::OwnerOnly; }

Access salesAccess() { return GetStorageType() == 0 ? Access::GroupWrites : Access::OwnerOnly; }

std::optional<Path> locksFolder() {
    if (GetStorageType() != 0) return std::nullopt;
    const Path folder = commonDataFolder() / receiptNotes;
    return isWritable(folder) ? std::optional(folder) : std::nullopt;
}

void SetStorageType(int value) {
    // Who may not change the file can still agree with it.
    if (LoadStorageType() != value) SaveStorageType(value);
    if (value == 0 && isWritable(commonDataFolder())) provideSalesFolders();
    storageType = value;
}

int LoadStorageType() try {
    return readStorageType(storageTypeFile());
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error,
                   fmt::format("Ошибка чтения параметров из файла:  {}", error.what()));
    return userStorage;
}

void SaveStorageType(int value) try {
    pugi::xml_document document;
    document.append_child("Root").append_child("StorageType").text().set(value);
    const bool isForAll = value == 0 && isWritable(commonDataFolder());
    WriteXmlFile(isForAll ? commonFile() : storageTypeFile(), document, Access::Everyone);
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error,
                   fmt::format("Ошибка записи параметров в файл:  {}", error.what()));
    throw;
}

SavedLogicalDevice::SavedLogicalDevice(int position) {
    const SettingsKey root = readSettings(GetRegRootKey(GetStorageType()));
    if (const SettingsKey* device = root.find(deviceKey(position))) values_ = *device;
}

std::string SavedLogicalDevice::ReadStringValue(std::string_view name) const {
    return values_.get<std::string>(name).value_or("");
}

std::int32_t SavedLogicalDevice::ReadIntegerValue(std::string_view name) const {
    return values_.get<std::int32_t>(name).value_or(-1);
}

bool SavedLogicalDevice::ReadBoolValue(std::string_view name) const {
    return values_.get<std::int32_t>(name).value_or(0) != 0;
}

std::optional<TableWindow> ReadTableWindowParams(int tableNumber) {
    const SettingsKey root = readSettings(GetRegRootKey(GetStorageType()));
    const SettingsKey* windows = root.find(tableWindowsKey());
    if (!windows) return std::nullopt;
    const auto read = [&](std::string_view name) {
        return windows->get<std::int32_t>(fmt::format("Table{}.{}", tableNumber, name));
    };
    const auto left = read("Left"), top = read("Top"), width = read("Width"),
               height = read("Heigth");
    if (!left || !top || !width || !height) return std::nullopt;
    return TableWindow{*left, *top, *width, *height};
}

void SaveTableWindowParams(int tableNumber, const TableWindow& window) {
    changeSettings(GetRegRootKey(GetStorageType()), [&](SettingsKey& root) {
        auto& values = root.make(tableWindowsKey()).values;
        const auto write = [&](std::string_view name, std::int32_t value) {
            values[fmt::format("Table{}.{}", tableNumber, name)] = value;
        };
        write("Left", window.left);
        write("Top", window.top);
        write("Width", window.width);
        write("Heigth", window.height);  // the spelling of the files that exist
    });
}

}  // namespace talvex
