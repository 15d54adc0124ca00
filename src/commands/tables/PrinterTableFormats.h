// The two kinds of files that settings tables are saved to: lines of items, and an INI file. Both
// hold the values as they are. What tables a register has comes from the register: a reader fills
// only tables that are there, and selects them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "commands/tables/PrinterTables.h"
#include "platform/Files.h"

namespace talvex {

class TPrinterTableFormat {
  public:
    virtual ~TPrinterTableFormat() = default;
    virtual std::string Extension() const = 0;     // with its dot
    virtual std::string FilterString() const = 0;  // for a file dialog: description|mask|

    // Both throw when the file cannot be written or read; a missing one is not read.
    virtual void SaveToFile(const Path& file, const TPrinterTables& tables) const = 0;
    virtual void LoadFromFile(const Path& file, TPrinterTables& tables) const = 0;
};

class TCsvPrinterTableFormat : public TPrinterTableFormat {
  public:
    std::string Extension() const override { return ".csv"; }
    std::string FilterString() const override;
    void SaveToFile(const Path& file, const TPrinterTables& tables) const override;
    void LoadFromFile(const Path& file, TPrinterTables& tables) const override;
};

// Restores values only: the cells it reads have no names, sizes or ranges.
class TIniPrinterTableFormat : public TPrinterTableFormat {
  public:
    std::string Extension() const override { return ".txt"; }
    std::string FilterString() const override;
    void SaveToFile(const Path& file, const TPrinterTables& tables) const override;
    void LoadFromFile(const Path& file, TPrinterTables& tables) const override;
};

class TPrinterTableFormats {
  public:
    TPrinterTableFormats();  // CSV, then INI

    int Count() const { return static_cast<int>(formats_.size()); }
    const TPrinterTableFormat& Item(int index) const;  // raises for another index

  private:
    std::vector<std::unique_ptr<TPrinterTableFormat>> formats_;
};

}  // namespace talvex
