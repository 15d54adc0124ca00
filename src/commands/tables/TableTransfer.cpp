#include "commands/tables/TableTransfer.h"

#include "commands/FiscalPrinter.h"
#include "commands/tables/PrinterTableFormats.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex::tables {

namespace {

constexpr int lastTable = 255;

// The register has seen the value and does not want it, or it cannot be sent at all.
bool isRefusal(int code) { return code > 0 || code == result::InvalidProperty; }

// The list ends where the register says that it has no more.
int readTableList(TFiscalPrinter& p, TPrinterTables& tables) {
    for (p.TableNumber = 1; p.TableNumber <= lastTable; ++p.TableNumber) {
        const int code = p.GetTableStruct();
        if (code == refusal::NoSuchTable) break;
        if (code != result::Success) return code;
        tables.Add({GetTableName(p.TableName), p.TableNumber, p.RowNumber, p.FieldNumber});
    }
    return p.ClearResult();
}

int readFields(TFiscalPrinter& p, TPrinterTable& table) {
    p.TableNumber = table.Number;
    for (p.FieldNumber = 1; p.FieldNumber <= table.FieldCount; ++p.FieldNumber)
        for (p.RowNumber = 1; p.RowNumber <= table.RowCount; ++p.RowNumber) {
            if (const int code = p.ReadTable()) return code;
            const TFieldStruct& field = *p.FindCachedField(p.TableNumber, p.FieldNumber);
            table.Fields
                .Add({field.TableNumber, p.RowNumber, field.FieldNumber,
                      GetTableName(field.FieldName), field.FieldSize, field.FieldType,
                      static_cast<std::int64_t>(field.MinValue),
                      static_cast<std::int64_t>(field.MaxValue)})
                .Value = p.ValueOfFieldString;
        }
    return result::Success;
}

}  // namespace

int ExportTables(TFiscalPrinter& p) try {
    TPrinterTables tables;
    if (const int code = readTableList(p, tables)) return code;
    for (TPrinterTable& table : tables.Items)
        if (const int code = readFields(p, table)) return code;
    TCsvPrinterTableFormat().SaveToFile(p.FileName, tables);
    return p.ClearResult();
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int ImportTables(TFiscalPrinter& p) try {
    if (!std::filesystem::exists(p.FileName))
        RaiseError(result::FileNotFound, GetRes(text::FileNotFound));
    TPrinterTables tables;
    if (const int code = readTableList(p, tables)) return code;
    p.Log().Debug("Import tables from {}", p.FileName);
    TCsvPrinterTableFormat().LoadFromFile(p.FileName, tables);
    p.Log().Debug("Tables count = {}", tables.Items.size());
    if (!tables.HasSelected())
        RaiseError(result::OtherFailure,
                   Format(GetRes(text::NoFieldsInFile), left(tables.UnreadLine, 80)));
    for (const TPrinterTable& table : tables.Items)
        if (const int code = WriteFields(p, table)) return code;
    return p.ClearResult();
} catch (const std::exception& error) {
    return p.HandleException(error);
}

// Only what differs is written. A value that the register refuses costs only itself; without the
// register there is nothing left to do.
int WriteFields(TFiscalPrinter& p, const TPrinterTable& table) {
    for (const TField& field : table.Fields.Items) {
        p.TableNumber = field.Table, p.RowNumber = field.Row, p.FieldNumber = field.Number;
        int code = p.ReadTable();
        if (code == result::Success && p.ValueOfFieldString == field.Value) continue;
        if (code == result::Success || isRefusal(code)) {
            p.ValueOfFieldString = field.Value;
            code = p.WriteTable();
        }
        if (isRefusal(code)) {
            p.Log().Error("Error writing table {}, {}", code, p.ResultCodeDescription);
        } else if (code != result::Success) {
            return code;
        }
    }
    return result::Success;
}

}  // namespace talvex::tables
