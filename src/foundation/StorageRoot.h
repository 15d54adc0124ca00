// Where the driver's settings lie: in the tree of one user or in that of the machine. The choice is
// the storage type, kept in the file Talvex.xml and read once in a process. Who chooses the
// machine's and may write its folder chooses for all accounts. Everything else is in the settings
// store under `settingsKey`. Any thread may call.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/Files.h"
#include "platform/SettingsStore.h"

namespace talvex {

inline constexpr std::string_view settingsKey = "SOFTWARE\\Veltaria\\Talvex";

// 0 is the machine, any other value the user.
int GetStorageType();
void SetStorageType(int value);  // throws, and changes nothing, when the file cannot be written

// Whoever reads or writes settings does it under GetRegRootKey(GetStorageType()).
constexpr SettingsRoot GetRegRootKey(int storageType) {
    return storageType == 0 ? SettingsRoot::Machine : SettingsRoot::User;
}

// As long as this lives, its thread finds and keeps settings there, whatever the process does.
class StorageTypeHere {
  public:
    explicit StorageTypeHere(int value);
    ~StorageTypeHere();
    StorageTypeHere(const StorageTypeHere&) = delete;
    StorageTypeHere& operator=(const StorageTypeHere&) = delete;
};

// Files that belong to the settings lie beside them, for the same accounts.
Path settingsFolder();
Access settingsAccess();

// What every sale writes has folders of its own in there, where each of those accounts may write:
// notes of documents, card payments and firmware updates, and copies of receipts.
inline constexpr std::string_view receiptNotes = "Pinpad", updateNotes = "Updates",
                                  copiesInDatabases = "Documents/DB",
                                  copiesAsText = "Documents/TXT";
Access salesAccess();
// For a MachineLock or MachineMark. Only the accounts that use the machine's settings have one.
std::optional<Path> locksFolder();

int LoadStorageType();  // from the file; what is wrong with it is logged and gives 1
void SaveStorageType(int value);

// One saved logical device as it stood when this was made, by its position in the saved list.
class SavedLogicalDevice {
  public:
    explicit SavedLogicalDevice(int position);

    // Missing values are "", -1 and false.
    std::string ReadStringValue(std::string_view name) const;
    std::int32_t ReadIntegerValue(std::string_view name) const;
    bool ReadBoolValue(std::string_view name) const;

  private:
    SettingsKey values_;
};

// Where the editing window of a register table last stood.
struct TableWindow {
    std::int32_t left = 0, top = 0, width = 0, height = 0;
};
std::optional<TableWindow> ReadTableWindowParams(int tableNumber);
void SaveTableWindowParams(int tableNumber, const TableWindow& window);

}  // namespace talvex
