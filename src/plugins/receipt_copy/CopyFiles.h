// Stores finished copies: in the database of their fiscal storage and in a text file for each day
// and shift. The till goes on whatever happens here, so failures are logged.
#pragma once

#include <string>

#include "foundation/TextFile.h"
#include "plugins/receipt_copy/CopyParams.h"
#include "plugins/receipt_copy/RecDB.h"

namespace talvex {

class CopyFiles {
  public:
    TDBReceiptFileParams Params;

    void WriteDB(const TReceiptDBRec& document, const std::string& storage);

  private:
    void writeText(const TReceiptDBRec& document, const std::string& storage);
    void writeRow(const TReceiptDBRec& document, const std::string& storage) const;

    TTextFile textFile_;
};

}  // namespace talvex
