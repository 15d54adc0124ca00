/*
 * Writes each finished copy to the text file at once and puts it at the end of a queue for its
 * database. The queues are then emptied from the front as far as the databases take rows within a
 * short time. What remains is tried again with the next copy, by WriteLate once IsLate says so,
 * and a last time in the destructor. Exceptions of a write end in the log.
 */
#include "plugins/receipt_copy/CopyFiles.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/DriverError.h"
#include "foundation/Log.h"
#include "foundation/StorageRoot.h"
#include "foundation/Text.h"
#include "platform/Machine.h"

namespace talvex {

namespace {

const TLogger logger("TDBReceiptFilePlugin");

using namespace std::chrono_literals;

constexpr auto aLittle = 300ms;     // that a till may wait for its copies
constexpr auto pause = 1s;          // between two tries to write what is late
constexpr std::size_t most = 1000;  // documents that wait for one database

std::string textFileName(const TReceiptDBRec& document, const std::string& storage) {
    // The day is that of this machine's clock, not of the document; shift 7 ends the name with
    // _0007.
    const DateTime today = localNow().time;
    return fmt::format("{}_{:04}{:02}{:02}_{:04}.txt", StorageFileName(storage), today.year,
                       today.month, today.day, document.SessionNumber);
}

}  // namespace

std::string StorageFileName(std::string_view serialNumber) {
    constexpr std::size_t digits = 16;
    const auto isPlain = [](char c) {
        return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    };
    if (!std::ranges::all_of(serialNumber, isPlain)) throw InvalidProperty("SerialNumber");
    return "FS" + padLeft(serialNumber, digits, '0');
}

CopyFiles::~CopyFiles() {
    // Each database gets up to a second here; what is still queued afterwards exists only in
    // memory and goes with the object.
    writeWaiting(1s);
    for (const auto& [name, documents] : waiting_)
        if (!documents.empty()) logger.Error("{} copies of {} are lost", documents.size(), name);
}

void CopyFiles::WriteDB(const TReceiptDBRec& document, const std::string& storage) try {
    logger.Debug("WriteDB");
    logger.Debug("{}", document.RecText);
    // writeText catches its own failures, so a bad text folder does not keep the copy out of the
    // database.
    if (Params.EnabledTxt) writeText(document, storage);
    if (!Params.EnabledDB) return;
    // Whoever kept it waiting once may do so all day.
    const bool isLate = hasWaiting();
    // Asked for after hasWaiting, since the new copy would otherwise count as a late one itself.
    auto& documents = waiting_[StorageFileName(storage) + ".db"];
    // A full queue gives up its oldest copy, so it never holds more than 1000.
    if (documents.size() == most) documents.pop_front();
    documents.push_back(document);
    writeWaiting(isLate ? 0ms : aLittle);
} catch (const std::exception& error) {
    logger.Error("Error Write to DB {}: {}", Params.FilePathDB, error.what());
}

bool CopyFiles::hasWaiting() const {
    // A queue stays in the map after its last copy is written, so the map's size says nothing.
    return std::ranges::any_of(waiting_, [](const auto& some) { return !some.second.empty(); });
}

bool CopyFiles::IsLate() const {
    return Params.EnabledDB && hasWaiting() && Clock::now() > lastTry_ + pause;
}

void CopyFiles::WriteLate() { writeWaiting(0ms); }

void CopyFiles::writeWaiting(std::chrono::milliseconds patience) {
    if (!Params.EnabledDB) return;
    for (auto& [name, documents] : waiting_) writeRows(documents, name, patience);
    // Set after the writing, so the pause runs from the end of a try, however long that took.
    lastTry_ = Clock::now();
}

void CopyFiles::writeText(const TReceiptDBRec& document, const std::string& storage) try {
    const Path folder = Params.FilePathTxt;
    createFolder(folder, salesAccess());
    const Path file = folder / textFileName(document, storage);
    textFile_.SetFileName(file);
    if (textFile_.Write(document.RecText + "\r\n\r\n", salesAccess())) {
        logger.Debug("Write TextFile. OK {}", file.string());
    } else {
        logger.Error("Error Write Text file {}", file.string());
    }
} catch (const std::exception& error) {
    logger.Error("Error Write Text file {}: {}", Params.FilePathTxt, error.what());
}

void CopyFiles::writeRows(std::deque<TReceiptDBRec>& documents, const std::string& name,
                          std::chrono::milliseconds patience) const try {
    const Path folder = Params.FilePathDB;
    // Even with no patience for a busy database, a willing one gets 300 ms to take as many rows as
    // it can.
    const auto end = Clock::now() + std::max(patience, aLittle);
    while (!documents.empty() && Clock::now() < end) {
        createFolder(folder, salesAccess());
        TRecDB database(folder / name);
        if (!database.PostReceipt(documents.front(), patience))
            return logger.Debug("SQLITE BUSY. REPEAT ");
        // Removed only once it is stored: a refusal or an exception leaves it in front, and the
        // order is kept.
        documents.pop_front();
        logger.Debug("Write DB. OK {}", database.FileName().string());
    }
} catch (const std::exception& error) {
    logger.Error("Error Write to DB {}: {}", Params.FilePathDB, error.what());
}

}  // namespace talvex
