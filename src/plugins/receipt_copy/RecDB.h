// The database with the copies of everything that was printed while one fiscal storage was in the
// register: a SQLite file, which shops also read with programs of their own.
//
// Several programs may write it at once, and one may be killed meanwhile: what PostReceipt has
// reported as done is there. No connection stays open between two calls, since a reader would keep
// the writers out. Failures of the database are exceptions.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>

#include <talvex/automation.h>

#include "foundation/Currency.h"
#include "platform/Files.h"

namespace talvex {

struct TReceiptDBRec {
    std::uint32_t FDNumber = 0;  // of the fiscal document; 0 for what is none
    std::string RecText;         // lines that each end with CR LF
    std::uint32_t FiscalSign = 0;
    DATE RecDateTime = 0;
    std::int32_t RecType = 0;
    std::int32_t SessionNumber = 0;
    Currency Summ;

    // Only written
    std::int32_t RecInSession = 0;
    std::int32_t RecNumber = 0;
    std::string Operator;
    std::int32_t TaxType = 0;
};

class TRecDB {
  public:
    explicit TRecDB(Path file) : file_(std::move(file)) {}

    const Path& FileName() const { return file_; }

    // Makes the database when there is none, and puts a damaged one aside. False when others have
    // kept it busy all the time.
    bool PostReceipt(const TReceiptDBRec& receipt, std::chrono::milliseconds patience);

    std::optional<TReceiptDBRec> FindReceipt(std::uint32_t number) const;

    // The documents of a shift that are there now, in the order in which they came.
    void StartSessionRequest(int session);
    std::optional<TReceiptDBRec> GetNextDocument();

  private:
    void insert(const TReceiptDBRec& receipt, std::chrono::milliseconds patience) const;
    void putAside() const;

    Path file_;
    std::int64_t session_ = 0, last_ = 0, end_ = 0;  // rows of the walk: behind last_, up to end_
};

}  // namespace talvex
