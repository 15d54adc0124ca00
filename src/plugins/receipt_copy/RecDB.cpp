#include "plugins/receipt_copy/RecDB.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <mutex>
#include <stdexcept>

#include "foundation/Log.h"
#include "foundation/StorageRoot.h"
#include "platform/NamedLock.h"
#include "plugins/receipt_copy/DatabaseFiles.h"

namespace talvex {

namespace {

const TLogger logger("TRecDB");

constexpr const char* newDatabase =
    "CREATE TABLE receipts (id INTEGER PRIMARY KEY,fdnumber INTEGER, rectext TEXT, "
    "fiscalsign INTEGER, recdatetime INTEGER, rectype INTEGER,session INTEGER,recinsession INTEGER,"
    "recnumber INTEGER,operator TEXT,summ UNSIGNED BIG INT,taxtype INTEGER,"
    "tax1 UNSIGNED BIG INT,tax2 UNSIGNED BIG INT,tax3 UNSIGNED BIG INT,tax4 UNSIGNED BIG INT,"
    "tax5 UNSIGNED BIG INT,tax6 UNSIGNED BIG INT,data TEXT);"
    "CREATE TABLE format (version INTEGER);"
    "INSERT INTO format (version) VALUES (1);";

class EDatabaseError : public std::runtime_error {
  public:
    explicit EDatabaseError(sqlite3* database)
        : runtime_error(fmt::format("SQLite3 error: {}", sqlite3_errmsg(database))),
          code_(sqlite3_errcode(database) & 0xFF) {}

    bool isBusy() const { return code_ == SQLITE_BUSY; }
    // No waiting mends a database that takes no copies, or never comes to an end with one.
    bool isDamage() const {
        constexpr int damages[] = {SQLITE_CORRUPT, SQLITE_NOTADB,   SQLITE_ERROR,
                                   SQLITE_SCHEMA,  SQLITE_MISMATCH, SQLITE_CONSTRAINT,
                                   SQLITE_TOOBIG,  SQLITE_INTERRUPT};
        return std::ranges::find(damages, code_) != std::end(damages);
    }

  private:
    int code_;
};

class Statement {
  public:
    Statement(sqlite3* database, const char* sql) : database_(database) {
        if (sqlite3_prepare_v2(database, sql, -1, &statement_, nullptr) != SQLITE_OK)
            throw EDatabaseError(database);
    }
    ~Statement() { sqlite3_finalize(statement_); }
    Statement(const Statement&) = delete;
    Statement& operator=(const Statement&) = delete;

    // The values of its question marks, in their order.
    Statement& add(std::int64_t value) {
        return check(sqlite3_bind_int64(statement_, ++bound_, value));
    }
    Statement& add(const std::string& value) {
        return check(sqlite3_bind_text(statement_, ++bound_, value.data(),
                                       static_cast<int>(value.size()), SQLITE_TRANSIENT));
    }

    bool step() {  // whether there is a row
        const int code = sqlite3_step(statement_);
        if (code != SQLITE_ROW && code != SQLITE_DONE) throw EDatabaseError(database_);
        return code == SQLITE_ROW;
    }
    std::int64_t number(int column) const { return sqlite3_column_int64(statement_, column); }
    std::string text(int column) const {
        const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
        const int size = sqlite3_column_bytes(statement_, column);
        return text ? std::string(text, size) : std::string();
    }

  private:
    Statement& check(int code) {
        if (code != SQLITE_OK) throw EDatabaseError(database_);
        return *this;
    }

    sqlite3* const database_;
    sqlite3_stmt* statement_ = nullptr;
    int bound_ = 0;
};

// An open database. Other accounts may have made it, so nothing runs that they have written there.
class Database {
  public:
    Database(const Path& file, int flags, int mostSteps, std::chrono::milliseconds patience)
        : files_(file) {
        const int code = sqlite3_open_v2(files_.name(), &opened_, flags, files_.name());
        if (code != SQLITE_OK) {
            const EDatabaseError error(opened_);
            sqlite3_close(opened_);
            throw error;
        }
        for (const int setting : {SQLITE_DBCONFIG_ENABLE_TRIGGER, SQLITE_DBCONFIG_ENABLE_VIEW,
                                  SQLITE_DBCONFIG_TRUSTED_SCHEMA})
            sqlite3_db_config(opened_, setting, 0, nullptr);
        constexpr int longestValue = 16 << 20;
        sqlite3_limit(opened_, SQLITE_LIMIT_LENGTH, longestValue);
        const auto giveUp = [](void*) { return 1; };
        sqlite3_progress_handler(opened_, mostSteps, giveUp, nullptr);
        sqlite3_busy_timeout(opened_, static_cast<int>(patience.count()));
    }
    ~Database() { sqlite3_close(opened_); }
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;

    sqlite3* get() const { return opened_; }
    void execute(const char* sql) const {
        if (sqlite3_exec(opened_, sql, nullptr, nullptr, nullptr) != SQLITE_OK)
            throw EDatabaseError(opened_);
    }

  private:
    DatabaseFiles files_;
    sqlite3* opened_ = nullptr;
};

std::unique_ptr<Database> openToRead(const Path& file) {
    constexpr int mostSteps = 1'000'000'000;  // some seconds
    constexpr std::chrono::seconds patience{1};
    auto reader = std::make_unique<Database>(file, SQLITE_OPEN_READONLY, mostSteps, patience);
    sqlite3_exec(reader->get(), "SELECT 1 FROM sqlite_master", nullptr, nullptr, nullptr);
    // What a killed program has half written is taken back first, for which a reader may not do.
    if (sqlite3_extended_errcode(reader->get()) != SQLITE_READONLY_ROLLBACK) return reader;
    return std::make_unique<Database>(file, SQLITE_OPEN_READWRITE, mostSteps, patience);
}

// Together, so that nobody ever finds a part of them.
void provideTables(const Database& database) {
    constexpr const char* isThere = "SELECT 1 FROM sqlite_master WHERE name='receipts'";
    if (Statement(database.get(), isThere).step()) return;
    logger.Debug("CreateDB");
    database.execute("BEGIN IMMEDIATE");
    database.execute(newDatabase);
    database.execute("COMMIT");
}

// The files count from here, which is not midnight.
constexpr DATE firstSecond = 25'569 + 1.0 / 24;  // 1 January 1970, one o'clock
constexpr double secondsOfDay = 24 * 60 * 60;
constexpr int unitsOfKopeck = 100;

std::int64_t toSeconds(DATE date) { return std::llrint((date - firstSecond) * secondsOfDay); }
DATE fromSeconds(std::int64_t seconds) {
    return firstSecond + static_cast<double>(seconds) / secondsOfDay;
}
std::int64_t toKopecks(Currency sum) {  // halves to even
    return std::llrint(static_cast<double>(sum.units) / unitsOfKopeck);
}

#define COLUMNS "fdnumber, rectext, fiscalsign, recdatetime, rectype, session, summ"

std::optional<TReceiptDBRec> readRow(Statement& statement, int first = 0) {
    if (!statement.step()) return std::nullopt;
    const auto number = [&](int column) { return statement.number(first + column); };
    TReceiptDBRec receipt;
    receipt.FDNumber = static_cast<std::uint32_t>(number(0));
    receipt.RecText = statement.text(first + 1);
    receipt.FiscalSign = static_cast<std::uint32_t>(number(2));
    receipt.RecDateTime = fromSeconds(number(3));
    receipt.RecType = static_cast<std::int32_t>(number(4));
    receipt.SessionNumber = static_cast<std::int32_t>(number(5));
    receipt.Summ = {number(6) * unitsOfKopeck};
    return receipt;
}

}  // namespace

void TRecDB::insert(const TReceiptDBRec& receipt, std::chrono::milliseconds patience) const {
    if (!exists(file_)) replaceFile(file_, {}, salesAccess());
    constexpr int mostSteps = 1'000'000;  // a copy takes some hundred
    const Database database(file_, SQLITE_OPEN_READWRITE, mostSteps, patience);
    provideTables(database);
    Statement(database.get(),
              "INSERT INTO receipts (fdnumber, rectext, fiscalsign, recdatetime, rectype, session, "
              "summ, recinsession, recnumber, operator, taxtype ) "
              "VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)")
        .add(receipt.FDNumber)
        .add(receipt.RecText)
        .add(receipt.FiscalSign)
        .add(toSeconds(receipt.RecDateTime))
        .add(receipt.RecType)
        .add(receipt.SessionNumber)
        .add(toKopecks(receipt.Summ))
        .add(receipt.RecInSession)
        .add(receipt.RecNumber)
        .add(receipt.Operator)
        .add(receipt.TaxType)
        .step();
}

// With its journal, which would spoil the next one.
void TRecDB::putAside() const {
    std::string aside;
    for (int number = 1; aside.empty() || exists(Path(aside)); ++number)
        aside = fmt::format("{}.damaged{}", file_.string(), number);
    std::error_code missing;
    for (const char* part : {"-journal", "-wal", "-shm", ""})
        std::filesystem::rename(file_.string() + part, aside + part, missing);
}

bool TRecDB::PostReceipt(const TReceiptDBRec& receipt, std::chrono::milliseconds patience) try {
    logger.Debug("Post Receipt in {}", file_.string());
    NamedLock lock = NamedLock::besideFile(file_.parent_path() / "TALVEXDBLOCK");
    if (!lock.lockFor(patience)) return false;
    const std::lock_guard guard(lock, std::adopt_lock);
    try {
        insert(receipt, patience);
    } catch (const EDatabaseError& error) {
        if (!error.isDamage()) throw;
        logger.Error("{} is put aside: {}", file_.string(), error.what());
        putAside();
        insert(receipt, patience);
    }
    return true;
} catch (const EDatabaseError& error) {
    if (!error.isBusy()) throw;
    return false;
}

std::optional<TReceiptDBRec> TRecDB::FindReceipt(std::uint32_t number) const {
    logger.Debug("FindReceipt {} in {}", number, file_.string());
    const auto database = openToRead(file_);
    Statement found(database->get(),
                    "SELECT " COLUMNS " FROM receipts WHERE fdnumber=? ORDER BY id");
    return readRow(found.add(number));
}

void TRecDB::StartSessionRequest(int session) {
    logger.Debug("StartSessionRequest {} in {}", session, file_.string());
    last_ = end_ = 0;
    const auto database = openToRead(file_);
    Statement range(database->get(), "SELECT min(id) - 1, max(id) FROM receipts WHERE session=?");
    range.add(session).step();
    session_ = session;
    last_ = range.number(0);
    end_ = range.number(1);
}

std::optional<TReceiptDBRec> TRecDB::GetNextDocument() {
    if (last_ >= end_) return std::nullopt;
    const auto database = openToRead(file_);
    Statement next(database->get(),
                   "SELECT id, " COLUMNS
                   " FROM receipts WHERE session=? AND id>? AND id<=? ORDER BY id");
    auto receipt = readRow(next.add(session_).add(last_).add(end_), 1);
    last_ = receipt ? next.number(0) : end_;
    return receipt;
}

}  // namespace talvex
