#include "dialogs/tables/TableManager.h"

#include <algorithm>

#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"
#include "foundation/Version.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

constexpr int lastTable = 255;

class Progress {
  public:
    Progress(ITableProgress& progress, std::string_view text, int steps) : progress_(progress) {
        progress_.Start(text, steps);
    }
    ~Progress() { progress_.Stop(); }
    Progress(const Progress&) = delete;
    Progress& operator=(const Progress&) = delete;

  private:
    ITableProgress& progress_;
};

bool isStopped(ITableProgress& progress) {
    return progress.TakeStopRequest() && progress.Ask(GetRes("Прервать выполнение ?"));
}

bool goesOn(ITableProgress& progress, const ObjectAnswer& failure) {
    return progress.Ask(Format("%s: (%d) %s\r\n%s", GetRes("Ошибка"), failure.code, failure.text,
                               GetRes("Продолжить выполнение ?")));
}

// Nobody knows whether the register has done it. A value that does not even fit its field never
// left the driver.
bool isLost(int code) { return code < 0 && code != result::InvalidProperty; }

int cellsIn(const TPrinterTable& table) { return table.RowCount * table.FieldCount; }

int selectedCells(const TPrinterTables& tables) {
    int count = 0;
    for (const TPrinterTable& table : tables.Items)
        if (table.Selected) count += cellsIn(table);
    return count;
}

ObjectCalls onCell(const TFieldRec& cell, const ObjectCalls& calls) {
    ObjectCalls all = {Set("TableNumber", cell.Table), Set("RowNumber", cell.Row),
                       Set("FieldNumber", cell.Number)};
    all.insert(all.end(), calls.begin(), calls.end());
    return all;
}

std::string onOneLine(std::string text) {
    for (std::size_t at; (at = text.find("\r\n")) != std::string::npos;) text.replace(at, 2, " ");
    return text;
}

// The driver would take "abc" for 0.
void checkNumber(const std::string& name, const std::string& value) {
    if (!textToInteger(value))
        RaiseError(result::InvalidProperty,
                   Format("%s \"%s\"\r\n\"%s\" %s", GetRes(text::InvalidFieldValue), name, value,
                          GetRes("не является целым числом")));
}

std::string dateText(const DateTime& t) { return Format("%.2d.%.2d.%.4d", t.day, t.month, t.year); }

}  // namespace

// The list ends where the register says that it has no more.
bool TTableManager::ReadTableDefs(ITableProgress& progress) {
    Tables.Items.clear();
    for (int number = 1; number <= lastTable;) {
        if (isStopped(progress)) return false;
        const auto answer = driver_.Run({Set("TableNumber", number), Call("GetTableStruct"),
                                         Get("TableName"), Get("RowNumber"), Get("FieldNumber")});
        if (answer.code == refusal::NoSuchTable) return true;
        if (answer.code == result::Success) {
            Tables.Add({GetTableName(answer.value<std::string>(0)), number, answer.value<int>(1),
                        answer.value<int>(2)});
            ++number;
        } else if (!goesOn(progress, answer)) {
            return false;
        }
    }
    return true;
}

bool TTableManager::ReadTable(ITableProgress& progress, TPrinterTable& table) {
    const Progress shown(progress, "Чтение таблицы", cellsIn(table));
    return readFields(progress, table);
}

bool TTableManager::readFields(ITableProgress& progress, TPrinterTable& table) {
    table.Fields.Items.clear();
    TFields fields;
    TFieldRec cell;
    cell.Table = table.Number;
    for (cell.Number = 1; cell.Number <= table.FieldCount; ++cell.Number)
        for (cell.Row = 1; cell.Row <= table.RowCount;) {
            if (isStopped(progress)) return false;
            const auto answer = driver_.Run(onCell(
                cell, {Call("ReadTable"), Get("FieldName"), Get("FieldSize"), Get("FieldType"),
                       Get("MINValueOfField"), Get("MAXValueOfField"), Get("ValueOfFieldString")}));
            if (answer.code != result::Success) {
                if (!goesOn(progress, answer)) return false;
                continue;
            }
            cell.Name = GetTableName(answer.value<std::string>(0));
            cell.Size = answer.value<int>(1);
            cell.FieldType = answer.value<bool>(2);
            cell.MinValue = static_cast<std::uint32_t>(answer.value<int>(3));
            cell.MaxValue = static_cast<std::uint32_t>(answer.value<int>(4));
            fields.Add(cell).Value = answer.value<std::string>(5);
            progress.Step();
            ++cell.Row;
        }
    table.Fields = std::move(fields);
    return true;
}

bool TTableManager::ReadSelected(ITableProgress& progress) {
    Tables.Header = readTablesHeader();
    const int steps = selectedCells(Tables);
    if (steps == 0) return true;
    const Progress shown(progress, "Чтение таблиц", steps);
    std::vector<TPrinterTable*> wanted;
    for (TPrinterTable& table : Tables.Items)
        if (std::exchange(table.Selected, false)) wanted.push_back(&table);
    for (TPrinterTable* table : wanted)
        if (!(table->Selected = readFields(progress, *table))) return false;
    return true;
}

bool TTableManager::WriteSelected(ITableProgress& progress) {
    TableReport.Items.clear();
    const int steps = Tables.GetSelectedFieldCount();
    if (steps == 0) return true;
    const Progress shown(progress, "Запись таблиц", steps);
    for (const TPrinterTable& table : Tables.Items) {
        if (!table.Selected) continue;
        for (const TField& field : table.Fields.Items) {
            if (!writeField(progress, field)) return false;
            progress.Step();
        }
    }
    return true;
}

// After a lost answer the cell is read again, so nothing is written twice.
bool TTableManager::writeField(ITableProgress& progress, const TField& field) {
    while (!isStopped(progress)) {
        const auto read = driver_.Run(onCell(field, {Call("ReadTable"), Get("ValueOfFieldString"),
                                                     Get("FieldType"), Get("FieldName")}));
        if (isLost(read.code)) {
            if (!goesOn(progress, read)) return false;
            continue;
        }
        const bool isRead = read.code == result::Success;
        const std::string current =
            isRead ? read.value<std::string>(0)
                   : Format("%s %d %s", GetRes("Ошибка чтения"), read.code, read.text);
        if (isRead && current == field.Value) return true;
        ObjectAnswer written;
        try {
            if (isRead && !read.value<bool>(1))
                checkNumber(GetTableName(read.value<std::string>(2)), field.Value);
            written = driver_.Run(
                onCell(field, {Set("ValueOfFieldString", field.Value), Call("WriteTable")}));
        } catch (const EDriverError& error) {
            written.code = error.ErrorCode();
            written.text = error.what();
        }
        if (isLost(written.code)) {
            if (!goesOn(progress, written)) return false;
            continue;
        }
        if (written.code != result::Success) report(field, current, written);
        return true;
    }
    return false;
}

void TTableManager::report(const TField& field, const std::string& current,
                           const ObjectAnswer& refused) {
    TableReport.Items.push_back({field.Table, field.Row, field.Number, onOneLine(current),
                                 field.Value,
                                 Format("%s (%d)", onOneLine(refused.text), refused.code)});
}

void TTableManager::ReadField(TField& field) {
    const auto answer =
        driver_.Check(onCell(field, {Call("ReadTable"), Get("ValueOfFieldString")}));
    field.Value = trimRight(answer.value<std::string>(0));  // in front they centre a text
}

// The register has the last word on what became of the text.
void TTableManager::WriteField(TField& field, const std::string& value) {
    if (field.IsInteger()) checkNumber(field.Name, value);
    driver_.Check(onCell(field, {Set("ValueOfFieldString", value), Call("WriteTable")}));
    field.Value = value;
    ReadField(field);
}

void TTableManager::InitTables() { driver_.Check({Call("InitTable")}); }

void TTableManager::ClearFields() {
    for (TPrinterTable& table : Tables.Items) table.Fields.Items.clear();
}

bool TTableManager::IsEmpty() const {
    return std::all_of(Tables.Items.begin(), Tables.Items.end(),
                       [](const TPrinterTable& table) { return table.Fields.Items.empty(); });
}

void TTableManager::LoadFromFile(const Path& file, int format) {
    Formats.Item(format).LoadFromFile(file, Tables);
    FileName = file;
}

void TTableManager::SaveToFile(const Path& file, int format) {
    Formats.Item(format).SaveToFile(file, Tables);
    FileName = file;
}

std::vector<std::string> TTableManager::readTablesHeader() {
    const auto answer = driver_.Check({Call("GetDeviceMetrics"), Call("GetECRStatus"),
                                       Get("UDescription"), Get("SerialNumber"),
                                       Get("ECRSoftVersion"), Get("ECRBuild"), Get("ECRSoftDate")});
    const auto model = answer.value<std::string>(0), number = answer.value<std::string>(1);
    FileName = model + "_№" + number;
    std::replace(FileName.begin(), FileName.end(), '/', '_');
    const DateTime made = fromDate(answer.value<double>(4)).value_or(DateTime());
    const DateTime now = localNow().time;
    return {Format("%s: %s", text::Product, GetFileVersionInfoStr()),
            Format("%s: %s; №%s", GetRes("Модель"), model, number),
            Format("%s: %s.%d (%s)", GetRes("Версия ПО"), answer.value<std::string>(2),
                   answer.value<int>(3), dateText(made)),
            Format("%s: %s %.2d:%.2d:%.2d", GetRes("Текущая дата"), dateText(now), now.hour,
                   now.minute, now.second)};
}

}  // namespace talvex
