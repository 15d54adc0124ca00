#include "plugins/receipt_copy/CopyFiles.h"

#include <fmt/format.h>

#include <mutex>
#include <thread>

#include "foundation/Log.h"
#include "foundation/StorageRoot.h"
#include "platform/Machine.h"
#include "plugins/receipt_copy/StorageFiles.h"

namespace talvex {

namespace {

const TLogger logger("TDBReceiptFilePlugin");

constexpr std::chrono::seconds longestWait{1};

std::string textFileName(const TReceiptDBRec& document, const std::string& storage) {
    const DateTime today = localNow().time;
    return fmt::format("{}_{:04}{:02}{:02}_{:04}.txt", StorageFileName(storage), today.year,
                       today.month, today.day, document.SessionNumber);
}

}  // namespace

void CopyFiles::WriteDB(const TReceiptDBRec& document, const std::string& storage) {
    logger.Debug("WriteDB");
    logger.Debug("{}", document.RecText);
    if (Params.EnabledTxt) writeText(document, storage);
    if (Params.EnabledDB) writeRow(document, storage);
}

void CopyFiles::writeText(const TReceiptDBRec& document, const std::string& storage) try {
    const Path folder = Params.FilePathTxt;
    createFolder(folder, salesAccess());
    const Path file = folder / textFileName(document, storage);
    if (NamedLock lock = LockOfFolder(file); !exists(file) && lock.lockFor(longestWait)) {
        const std::lock_guard guard(lock, std::adopt_lock);
        ProvideFile(file);
    }
    textFile_.SetFileName(file);
    if (textFile_.Write(document.RecText + "\r\n\r\n")) {
        logger.Debug("Write TextFile. OK {}", file.string());
    } else {
        logger.Error("Error Write Text file {}", file.string());
    }
} catch (const std::exception& error) {
    logger.Error("Error Write Text file {}: {}", Params.FilePathTxt, error.what());
}

void CopyFiles::writeRow(const TReceiptDBRec& document, const std::string& storage) const try {
    constexpr int attempts = 3;
    constexpr std::chrono::milliseconds pause{300};
    const Path folder = Params.FilePathDB;
    createFolder(folder, salesAccess());
    TRecDB database(folder / (StorageFileName(storage) + ".db"));
    for (int attempt = 1; !database.PostReceipt(document); ++attempt) {
        if (attempt == attempts) {
            logger.Error("ERROR SQLITE BUSY. can't write");
            return;
        }
        logger.Debug("SQLITE BUSY. REPEAT ");
        std::this_thread::sleep_for(pause);
    }
    logger.Debug("Write DB. OK {}", database.FileName().string());
} catch (const std::exception& error) {
    logger.Error("Error Write to DB {}: {}", Params.FilePathDB, error.what());
}

}  // namespace talvex
