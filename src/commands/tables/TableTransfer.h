// Saving all settings tables of a register to a file, and bringing them into another one.
#pragma once

namespace talvex {

class TFiscalPrinter;
struct TPrinterTable;

namespace tables {

int ExportTables(TFiscalPrinter& p);  // to the CSV file FileName
int ImportTables(TFiscalPrinter& p);
int WriteFields(TFiscalPrinter& p, const TPrinterTable& table);  // what differs from the register's

}  // namespace tables
}  // namespace talvex
