// Fields of the register's tables that an operation changes for its own time, or that may keep
// their new values only when it succeeds. A value that the register does not take back is
// remembered, and the device puts it back before its next operation. Two programs do this in turns.
//
//     FieldChanges changes(device);
//     changes.Write(table::Storage, 1, 9, address);
//     ...
//     changes.Keep();
#pragma once

#include <string_view>

#include "onec/device/Device1C.h"
#include "commands/documents/RegisterMemory.h"
#include "platform/NamedLock.h"

namespace talvex {

class FieldChanges {
  public:
    // What becomes of them when the program ends in the middle. Lasting ones may belong to a
    // document that was made.
    enum class Kind { Temporary, Lasting };

    explicit FieldChanges(TDevice1C& device, Kind kind = Kind::Temporary)
        : device_(device), kind_(kind) {}
    ~FieldChanges();
    FieldChanges(const FieldChanges&) = delete;
    FieldChanges& operator=(const FieldChanges&) = delete;

    // A field that has the value already is left alone. Raises when the register refuses.
    void Write(int table, int row, int field, std::string_view value);
    void Write(int table, int row, int field, int value);

    void Keep() { settle({}); }
    void PutBack();  // never raises

  private:
    void waitForOthers();
    void note(TableField former);
    void settle(const std::vector<TableField>& left);

    TDevice1C& device_;
    Kind kind_;
    std::optional<NamedLock> lock_;
    std::vector<TableField> former_;
};

// What earlier operations could not put back: the driver does it when it connects.
void PutBackFields(TDevice1C& device);

}  // namespace talvex
