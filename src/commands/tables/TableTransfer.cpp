/*
 * Copies a register's settings to a CSV file and back, using the properties of TFiscalPrinter as
 * the channel: table, row and field numbers are set there, and replies are picked up there. An
 * export lists the tables, reads them cell by cell and saves the lot. An import also starts from
 * the register's own list, has it filled from the file and writes the cells that differ. Failures
 * travel as result codes, and ExportTables and RestoreTables turn exceptions into such codes.
 */
#include "commands/tables/TableTransfer.h"

#include "commands/FiscalPrinter.h"
#include "commands/tables/PrinterTableFormats.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/PrinterError.h"
#include "foundation/Text.h"
#include "foundation/Texts.h"

namespace talvex::tables {

namespace {

// The table number is sent as a single byte, so the search ends here even if the register does not
// report the end of its list.
constexpr int lastTable = 255;

// The register has seen the value and does not want it, or it cannot be sent at all.
bool isRefusal(int code) { return code > 0 || code == result::InvalidProperty; }

// The list ends where the register says that it has no more.
int readTableList(TFiscalPrinter& p, TPrinterTables& tables) {
    for (p.TableNumber = 1; p.TableNumber <= lastTable; ++p.TableNumber) {
        const int code = p.GetTableStruct();
        if (code == refusal::NoSuchTable) break;
        if (code != result::Success) return code;
        // After GetTableStruct, RowNumber and FieldNumber are counts, not a position.
        tables.Add({GetTableName(p.TableName), p.TableNumber, p.RowNumber, p.FieldNumber});
    }
    // The refusal that ended the loop is expected and must not remain as the result.
    return p.ClearResult();
}

int readFields(TFiscalPrinter& p, TPrinterTable& table) {
    p.TableNumber = table.Number;
    for (p.FieldNumber = 1; p.FieldNumber <= table.FieldCount; ++p.FieldNumber)
        for (p.RowNumber = 1; p.RowNumber <= table.RowCount; ++p.RowNumber) {
            // The field's description is asked for at its first row and found in the cache for the
            // others: 3 fields of 30 rows take 3 descriptions and 90 reads.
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

// Only what differs is written. A value that the register refuses costs only itself, and stays in
// the table if it may be taken another time; without the register there is nothing left to do.
int writeFields(TFiscalPrinter& p, TPrinterTable& table) {
    std::vector<TField> refused;
    for (const TField& field : table.Fields.Items) {
        p.TableNumber = field.Table, p.RowNumber = field.Row, p.FieldNumber = field.Number;
        const int known = p.ReadTable();
        int code = known;
        // The texts are compared, so `05` against `5` counts as a difference and is written.
        if (code == result::Success && p.ValueOfFieldString == field.Value) continue;
        // A refused read does not rule out the write, so it is still tried. Any other failure
        // skips it and ends the whole run below.
        if (code == result::Success || isRefusal(code)) {
            p.ValueOfFieldString = field.Value;
            code = p.WriteTable();
        }
        if (isRefusal(code)) {
            p.Log().Error("Error writing table {}, {}", code, p.ResultCodeDescription);
            const bool isNever = code == refusal::ReadOnlyField ||
                                 code == result::InvalidProperty ||
                                 known == refusal::Parameters;  // there is no such field any more
            if (!isNever) refused.emplace_back(field).Refusal = code;
        } else if (code != result::Success) {
            return code;
        }
    }
    // Replaced only after the loop, which runs over this very list. When the run is broken off,
    // the table keeps all its fields.
    table.Fields.Items = std::move(refused);
    table.Selected = !table.Fields.Items.empty();
    return result::Success;
}

}  // namespace

int ReadTables(TFiscalPrinter& p, TPrinterTables& tables) {
    if (const int code = readTableList(p, tables)) return code;
    for (TPrinterTable& table : tables.Items)
        if (const int code = readFields(p, table)) return code;
    return p.ClearResult();
}

int ExportTables(TFiscalPrinter& p) try {
    TPrinterTables tables;
    if (const int code = ReadTables(p, tables)) return code;
    TCsvPrinterTableFormat().SaveToFile(p.FileName, tables);
    return p.ClearResult();
} catch (const std::exception& error) {
    return p.HandleException(error);
}

int ImportTables(TFiscalPrinter& p) {
    TPrinterTables refused;
    if (const int code = RestoreTables(p, refused)) return code;
    // Only the first refused value is reported, as the host gets one result.
    for (const TPrinterTable& table : refused.Items)
        for (const TField& field : table.Fields.Items)
            return p.setResult(field.Refusal,
                               Format(GetRes(text::FieldRefused),
                                      GetErrorDescription(field.Refusal, p.KnownModel().GetCapFN()),
                                      field.Table, field.Row, field.Number));
    return result::Success;
}

int RestoreTables(TFiscalPrinter& p, TPrinterTables& refused) try {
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
    for (TPrinterTable& table : tables.Items)
        if (const int code = writeFields(p, table)) return code;
    // Handed over only once every table has been gone through; after a failure the caller's object
    // is unchanged.
    refused = std::move(tables);
    return p.ClearResult();
} catch (const std::exception& error) {
    return p.HandleException(error);
}

// Works on a copy because writeFields reduces the list to the refused values. These vanish with
// the copy, so refusals do not show in the returned code.
int WriteFields(TFiscalPrinter& p, const TPrinterTable& table) {
    TPrinterTable copy = table;
    return writeFields(p, copy);
}

}  // namespace talvex::tables
