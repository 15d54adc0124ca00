// Saving all settings tables of a register to a file, and bringing them into another one.
#pragma once

namespace talvex {

class TFiscalPrinter;
struct TPrinterTable;
struct TPrinterTables;

namespace tables {

int ExportTables(TFiscalPrinter& p);  // to the CSV file FileName
int ImportTables(TFiscalPrinter& p);  // what the register would take, but not now, is a failure
int WriteFields(TFiscalPrinter& p, const TPrinterTable& table);  // what differs from the register's

int ReadTables(TFiscalPrinter& p, TPrinterTables& tables);  // all that the register has
// The same as ImportTables, and then `refused` has the values that the register would take, but not
// now.
int RestoreTables(TFiscalPrinter& p, TPrinterTables& refused);

}  // namespace tables
}  // namespace talvex
