// Saving all settings tables of a register to a file, and bringing them into another one.

#include <algorithm>

#include "commands/FiscalPrinter.h"
#include "commands/tables/PrinterTableFormats.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

constexpr int lastTable = 255;

// The register has seen the value and does not want it, or it cannot be sent at all.
bool isRefusal(int code) { return code > 0 || code == result::InvalidProperty; }

}  // namespace

// The list ends where the register says that it has no more.
int TFiscalPrinter::readTableList(TPrinterTables& tables) {
    for (TableNumber = 1; TableNumber <= lastTable; ++TableNumber) {
        const int code = GetTableStruct();
        if (code == refusal::NoSuchTable) break;
        if (code != result::Success) return code;
        tables.Add({GetTableName(TableName), TableNumber, RowNumber, FieldNumber});
    }
    return ClearResult();
}

int TFiscalPrinter::readFields(TPrinterTable& table) {
    TableNumber = table.Number;
    for (FieldNumber = 1; FieldNumber <= table.FieldCount; ++FieldNumber)
        for (RowNumber = 1; RowNumber <= table.RowCount; ++RowNumber) {
            if (const int code = ReadTable()) return code;
            table.Fields
                .Add({TableNumber, RowNumber, FieldNumber, GetTableName(FieldName), FieldSize,
                      FieldType, static_cast<std::int64_t>(fieldMin_),
                      static_cast<std::int64_t>(fieldMax_)})
                .Value = ValueOfFieldString;
        }
    return result::Success;
}

int TFiscalPrinter::ExportTables() try {
    TPrinterTables tables;
    if (const int code = readTableList(tables)) return code;
    for (TPrinterTable& table : tables.Items)
        if (const int code = readFields(table)) return code;
    TCsvPrinterTableFormat().SaveToFile(FileName, tables);
    return ClearResult();
} catch (const std::exception& error) {
    return HandleException(error);
}

int TFiscalPrinter::ImportTables() try {
    if (!std::filesystem::exists(FileName))
        RaiseError(result::FileNotFound, GetRes(text::FileNotFound));
    TPrinterTables tables;
    if (const int code = readTableList(tables)) return code;
    logger_.Debug("Import tables from {}", FileName);
    TCsvPrinterTableFormat().LoadFromFile(FileName, tables);
    logger_.Debug("Tables count = {}", tables.Items.size());
    if (!tables.HasSelected())
        RaiseError(result::OtherFailure,
                   Format(GetRes(text::NoFieldsInFile), left(tables.UnreadLine, 80)));
    for (const TPrinterTable& table : tables.Items)
        if (const int code = WriteFields(table)) return code;
    return ClearResult();
} catch (const std::exception& error) {
    return HandleException(error);
}

// Only what differs is written. A value that the register refuses costs only itself; without the
// register there is nothing left to do.
int TFiscalPrinter::WriteFields(const TPrinterTable& table) {
    for (const TField& field : table.Fields.Items) {
        TableNumber = field.Table, RowNumber = field.Row, FieldNumber = field.Number;
        int code = ReadTable();
        if (code == result::Success && ValueOfFieldString == field.Value) continue;
        if (code == result::Success || isRefusal(code)) {
            ValueOfFieldString = field.Value;
            code = WriteTable();
        }
        if (isRefusal(code)) {
            logger_.Error("Error writing table {}, {}", code, ResultCodeDescription);
        } else if (code != result::Success) {
            return code;
        }
    }
    return result::Success;
}

}  // namespace talvex
