#include "onec/device/FieldChanges.h"

#include <algorithm>
#include <cctype>
#include <mutex>
#include <utility>

#include "onec/Texts1C.h"

namespace talvex {

namespace {

void write(TDevice1C& device, const TableField& to) {
    if (const auto* number = std::get_if<int>(&to.value)) {
        device.WriteTableInt(to.table, to.row, to.field, *number);
    } else {
        device.WriteTableStr(to.table, to.row, to.field, std::get<std::string>(to.value));
    }
}

// Held by the program whose document needs the changed fields. It is free as soon as that has
// ended.
NamedLock LockOf(const TDevice1C& device) {
    std::string name = "Fields" + device.FSerialNumber;
    std::erase_if(name, [](unsigned char c) { return !std::isalnum(c); });
    return NamedLock(name);
}

// The last change first. Gives those that are still to be done.
std::vector<TableField> putBack(TDevice1C& device, std::vector<TableField> fields) {
    while (!fields.empty()) try {
            device.SetAdminPassword();
            write(device, fields.back());
            fields.pop_back();
        } catch (const std::exception& error) {
            const TableField& field = fields.back();
            device.Logger().Error("Field {}.{}.{} keeps a value of its own: {}", field.table,
                                  field.row, field.field, error.what());
            break;
        }
    return fields;
}

}  // namespace

// Until then a field may have a value that another program has given it for its own document.
void FieldChanges::waitForOthers() {
    if (lock_) return;
    lock_.emplace(LockOf(device_));
    if (!lock_->lockFor(deviceWaits.printing)) {
        lock_.reset();
        throw std::runtime_error(std::string(text::NotReady));
    }
}

FieldChanges::~FieldChanges() {
    PutBack();
    if (lock_) lock_->unlock();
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

void FieldChanges::PutBack() { settle(putBack(device_, former_)); }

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

void PutBackFields(TDevice1C& device) try {
    if (recall(device.FSerialNumber).fields.empty()) return;
    NamedLock lock = LockOf(device);
    if (!lock.lockFor(std::chrono::milliseconds(0))) return;  // who has changed them still works
    const std::unique_lock held(lock, std::adopt_lock);
    const auto left = putBack(device, recall(device.FSerialNumber).fields);
    remember(device.FSerialNumber, [&](RegisterMemory& memory) { memory.fields = left; });
} catch (const std::exception& error) {
    device.Logger().Error("{}", error.what());
}

}  // namespace talvex
