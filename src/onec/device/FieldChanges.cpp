#include "onec/device/FieldChanges.h"

#include <algorithm>
#include <system_error>
#include <utility>

#include "onec/Texts1C.h"

namespace talvex {

// Until then a field may have a value that another program has given it for its own document. Where
// the lock's file cannot be opened, the sale goes on all the same.
void FieldChanges::waitForOthers() try {
    if (lock_) return;
    NamedLock lock = lockOfFields(device_.FSerialNumber);
    if (!lock.lockFor(deviceWaits.printing)) throw std::runtime_error(std::string(text::NotReady));
    lock_ = lock;
} catch (const std::system_error& error) {
    device_.Logger().Error("Other programs may change the same fields: {}", error.what());
}

void FieldChanges::Write(int table, int row, int field, std::string_view value) {
    waitForOthers();
    std::string former = device_.ReadTableStr(table, row, field);
    if (former == value) return;
    note({table, row, field, std::move(former)});
    device_.WriteTableStr(table, row, field, value);
}

void FieldChanges::Write(int table, int row, int field, int value) {
    waitForOthers();
    const int former = device_.ReadTableInt(table, row, field);
    if (former == value) return;
    note({table, row, field, former});
    device_.WriteTableInt(table, row, field, value);
}

// The last change first.
void FieldChanges::PutBack() {
    auto left = former_;
    while (!left.empty()) try {
            device_.SetAdminPassword();
            left.back().writeTo(device_);
            left.pop_back();
        } catch (const std::exception& error) {
            const TableField& field = left.back();
            device_.Logger().Error("Field {}.{}.{} keeps a value of its own: {}", field.table,
                                   field.row, field.field, error.what());
            break;
        }
    settle(left);
    if (lock_) std::exchange(lock_, std::nullopt)->unlock();
}

// Ahead of the change: the register may take a value whose answer is lost.
void FieldChanges::note(TableField former) {
    if (kind_ == Kind::Temporary)
        remember(device_.FSerialNumber,
                 [&](RegisterMemory& memory) { memory.fields.push_back(former); });
    former_.push_back(std::move(former));
}

// Of the fields that were noted, only `left` still have to get their values back.
void FieldChanges::settle(const std::vector<TableField>& left) {
    if (former_.empty()) return;
    remember(device_.FSerialNumber, [&](RegisterMemory& memory) {
        for (const TableField& field : former_) {
            const auto noted = std::ranges::find(memory.fields, field);
            if (noted != memory.fields.end()) memory.fields.erase(noted);
        }
        memory.fields.insert(memory.fields.end(), left.begin(), left.end());
    });
    former_.clear();
}

void PutBackFields(TDevice1C& device) {
    if (recall(device.FSerialNumber).fields.empty()) return;
    device.Driver().always(&ITalvex49::Disconnect);
    device.Driver().always(&ITalvex49::Connect);
}

}  // namespace talvex
