#include "onec/device/FieldChanges.h"

#include <algorithm>
#include <utility>

namespace talvex {

namespace {

void write(TDevice1C& device, const TableField& to) {
    if (const auto* number = std::get_if<int>(&to.value)) {
        device.WriteTableInt(to.table, to.row, to.field, *number);
    } else {
        device.WriteTableStr(to.table, to.row, to.field, std::get<std::string>(to.value));
    }
}

// The last change first. Gives those that are still to be done.
std::vector<TableField> putBack(TDevice1C& device, std::vector<TableField> fields) {
    while (!fields.empty() && !device.FIsGone) try {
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

void FieldChanges::Write(int table, int row, int field, std::string_view value) {
    std::string former = device_.ReadTableStr(table, row, field);
    if (former == value) return;
    note({table, row, field, std::move(former)});
    device_.WriteTableStr(table, row, field, value);
}

void FieldChanges::Write(int table, int row, int field, int value) {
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

void PutBackFields(TDevice1C& device) {
    const auto owed = recall(device.FSerialNumber).fields;
    if (owed.empty()) return;
    const auto left = putBack(device, owed);
    remember(device.FSerialNumber, [&](RegisterMemory& memory) { memory.fields = left; });
}

}  // namespace talvex
