// Brings the settings tables of a register into memory and back. It has no window: what a long
// operation has to ask a person goes through a small interface. One thread at a time.
#pragma once

#include "commands/tables/PrinterTableFormats.h"
#include "dialogs/frame/Driver.h"
#include "dialogs/tables/TableReport.h"

namespace talvex {

// Whoever watches a long operation; called on the operation's thread.
class ITableProgress {
  public:
    virtual ~ITableProgress() = default;
    virtual void Start(std::string_view text, int steps) = 0;
    virtual void Step() = 0;
    virtual void Stop() = 0;
    virtual bool TakeStopRequest() = 0;  // since the last time
    virtual bool Ask(const std::string& question) = 0;
};

class TTableManager {
  public:
    explicit TTableManager(Driver& driver) : driver_(driver) {}

    TPrinterTables Tables;
    TPrinterTableFormats Formats;
    TTableReport TableReport;  // of the last writing
    std::string FileName;      // proposed to the person

    // Long operations. False when the person has ended one; an exception when the register cannot
    // be asked at all.
    bool ReadTableDefs(ITableProgress& progress);
    bool ReadTable(ITableProgress& progress, TPrinterTable& table);
    // Of the selected tables. Only those that were read whole keep their cells and stay selected.
    bool ReadSelected(ITableProgress& progress);
    // A cell that the register refuses costs only itself and goes into the report.
    bool WriteSelected(ITableProgress& progress);

    // Single steps; what the register refuses is an EDriverError.
    void ReadField(TField& field);
    void WriteField(TField& field, const std::string& value);
    void InitTables();

    void ClearFields();
    bool IsEmpty() const;  // no table has a cell

    void LoadFromFile(const Path& file, int format);
    void SaveToFile(const Path& file, int format);

  private:
    std::vector<std::string> readTablesHeader();
    bool readFields(ITableProgress& progress, TPrinterTable& table);
    bool writeField(ITableProgress& progress, const TField& field);
    void report(const TField& field, const std::string& current, const ObjectAnswer& refused);

    Driver& driver_;
};

}  // namespace talvex
