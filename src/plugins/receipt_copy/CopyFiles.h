// Stores finished copies: in the database of their fiscal storage and in a text file for each day
// and shift. The till goes on whatever happens here, so failures are logged, and what a database
// does not take now is written later.
#pragma once

#include <chrono>
#include <deque>
#include <map>
#include <string>
#include <string_view>

#include "foundation/TextFile.h"
#include "plugins/receipt_copy/CopyParams.h"
#include "plugins/receipt_copy/RecDB.h"

namespace talvex {

// "FS0000000000001234", by which the files of a fiscal storage begin. A number that could lead out
// of their folder is refused: -9 naming SerialNumber.
std::string StorageFileName(std::string_view serialNumber);

class CopyFiles {
  public:
    CopyFiles() = default;
    ~CopyFiles();
    CopyFiles(const CopyFiles&) = delete;
    CopyFiles& operator=(const CopyFiles&) = delete;

    TDBReceiptFileParams Params;

    void WriteDB(const TReceiptDBRec& document, const std::string& storage);

    bool IsLate() const;  // with copies that it is time to try again
    void WriteLate();

  private:
    using Clock = std::chrono::steady_clock;

    void writeText(const TReceiptDBRec& document, const std::string& storage);
    void writeRows(std::deque<TReceiptDBRec>& documents, const std::string& name,
                   std::chrono::milliseconds patience) const;
    bool hasWaiting() const;
    void writeWaiting(std::chrono::milliseconds patience);

    std::map<std::string, std::deque<TReceiptDBRec>> waiting_;  // for each database
    Clock::time_point lastTry_;
    TTextFile textFile_;
};

}  // namespace talvex
