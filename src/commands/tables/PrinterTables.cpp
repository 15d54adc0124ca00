#include "commands/tables/PrinterTables.h"

#include <fmt/format.h>

#include <algorithm>
#include <atomic>

#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

std::atomic<std::int32_t> lastField, lastTable;

template <class Items, class Condition>
auto findFirst(Items& items, Condition condition) -> decltype(items.data()) {
    const auto found = std::find_if(items.begin(), items.end(), condition);
    return found == items.end() ? nullptr : &*found;
}

}  // namespace

TField::TField(TFieldRec description) : TFieldRec(std::move(description)), ID(++lastField) {}

std::string TField::FieldTypeText() const {
    const std::string type = IsInteger() ? GetRes("число") : IsString() ? GetRes("строка") : "";
    return Format(GetRes("Тип: %s"), type);
}

std::string TField::Range() const {
    return IsInteger() ? fmt::format("{}{}..{}", GetRes("Диапазон:"), MinValue, MaxValue) : "";
}

std::string TField::MaxLen() const {
    return Format(GetRes(IsString() ? "Максимальная длина: %d" : "Размер, байт: %d"), Size);
}

TField* TFields::ItemByID(std::int32_t id) {
    return findFirst(Items, [=](const TField& field) { return field.ID == id; });
}

TField* TFields::Find(std::int32_t number, std::int32_t row) {
    return findFirst(
        Items, [=](const TField& field) { return field.Number == number && field.Row == row; });
}

TPrinterTable::TPrinterTable(TPrinterTableRec description)
    : TPrinterTableRec(std::move(description)), ID(++lastTable) {}

void TPrinterTable::SetFieldValue(TField& field, std::string_view value) const {
    if (value == field.Value) return;
    if (field.IsInteger()) {
        const std::string start =
            fmt::format("{} \"{}\"", GetRes(text::InvalidFieldValue), field.Name);
        const auto number = textToInteger(value);
        if (!number)
            RaiseError(result::InvalidProperty, fmt::format("{}\r\n\"{}\" {}", start, value,
                                                            GetRes("не является целым числом")));
        if (*number < field.MinValue || *number > field.MaxValue)
            RaiseError(result::InvalidProperty,
                       fmt::format("{} ({}).\r\n{} {}..{}.", start, *number,
                                   GetRes(text::AllowedValues), field.MinValue, field.MaxValue));
    }
    field.Value = value;
}

TPrinterTable* TPrinterTables::ItemByNumber(std::int32_t number) {
    return findFirst(Items, [=](const TPrinterTable& table) { return table.Number == number; });
}

int TPrinterTables::GetSelectedCount() const {
    return static_cast<int>(std::count_if(
        Items.begin(), Items.end(), [](const TPrinterTable& table) { return table.Selected; }));
}

int TPrinterTables::GetSelectedFieldCount() const {
    std::size_t count = 0;
    for (const TPrinterTable& table : Items)
        if (table.Selected) count += table.Fields.Items.size();
    return static_cast<int>(count);
}

}  // namespace talvex
