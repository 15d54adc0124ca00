/*
 * Keeps fetched firmware on the disk and decides when it has to be fetched again. FetchFirmware
 * takes a lock shared between programs, asks isUsable about the file that is there, and otherwise
 * fetches a new one and puts a JSON record of its hash, source and serial number beside it. The
 * other functions give names, dates and the folder, or tell text from firmware.
 */
#include "maintenance/firmware/FirmwareStore.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <mutex>
#include <nlohmann/json.hpp>
#include <stdexcept>

#include "foundation/Sha256.h"
#include "foundation/Text.h"
#include "platform/Date.h"
#include "platform/NamedLock.h"

namespace talvex {

namespace {

Path recordOf(const Path& file) { return file.string() + ".json"; }

std::string describe(ByteView data, const TFirmwareOrigin& origin) {
    const nlohmann::json record = {
        {"sha256", Sha256(data)}, {"source", origin.Source}, {"serial", origin.Serial}};
    // By default dump throws on invalid UTF-8; replacing such bytes keeps an odd source or serial
    // number from stopping the fetch. Equal input gives equal text, on which the comparison in
    // isUsable relies.
    return record.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

bool isUsable(const Path& file, const TFirmwareOrigin& origin) {
    std::error_code error;
    // On an error file_size returns the largest possible number, so a missing file is unusable as
    // well.
    if (std::filesystem::file_size(file, error) > LargestFirmware || error) return false;
    const auto record = readFileIfAny(recordOf(file));
    // Without a record neither age nor origin matters.
    if (!record) return true;
    const auto age = std::chrono::file_clock::now() - std::filesystem::last_write_time(file);
    // One comparison of text covers changed contents, another source and another register.
    return age < std::chrono::hours(24) &&
           charactersOf(*record) == describe(readFile(file), origin);
}

}  // namespace

// A dash anywhere means no keys; an empty field counts as with keys.
bool IsWithKeys(std::string_view field) { return trim(field).find('-') == field.npos; }

std::string_view FirmwareFileName(bool withKeys) {
    return withKeys ? "upd_app.bin" : "upd_app_for_old_frs.bin";
}

std::string DateFolderName(DATE date) {
    const DateTime day = fromDate(date).value_or(DateTime());
    return fmt::format("{:04}{:02}{:02}", day.year, day.month, day.day);
}

std::string ShortDate(DATE date) {
    const DateTime day = fromDate(date).value_or(DateTime());
    return fmt::format("{:02}.{:02}.{:04}", day.day, day.month, day.year);
}

Path GetFirmwarePath() { return userDataFolder() / "Firmware"; }

bool IsText(ByteView data) {
    // Tab to carriage return (9 to 13) and bytes from 0x80 up pass as text, and so does empty
    // data.
    return std::ranges::none_of(data, [](std::uint8_t byte) {
        return (byte < ' ' && (byte < '\t' || byte > '\r')) || byte == 0x7F;
    });
}

bool FetchFirmware(const Path& file, const TFirmwareOrigin& origin, const std::stop_token& stop,
                   FunctionRef<void(IncomingFile&)> fetch) {
    createFolder(file.parent_path(), Access::OwnerOnly);
    // The lock belongs to the folder above the file's own, so fetches into neighbouring folders
    // wait for each other. Waiting in steps of 100 ms lets a stop request end it.
    NamedLock lock = NamedLock::besideFile(file.parent_path().parent_path());
    while (!lock.lockFor(std::chrono::milliseconds(100))) CheckAborted(stop);
    // The loop has already taken the lock; the guard only gives it back.
    const std::lock_guard guard(lock, std::adopt_lock);
    // Asked under the lock, so that a program that had to wait finds what the other one has just
    // fetched.
    if (isUsable(file, origin)) return false;

    IncomingFile incoming(file);
    fetch(incoming);
    // The record comes first: a program that ends in between leaves one that fits no file, and not
    // a file that seems to be put there by hand.
    replaceFile(recordOf(file), bytesOf(describe(readFile(incoming.unfinished()), origin)));
    incoming.keep();
    return true;
}

void CheckAborted(const std::stop_token& stop) {
    if (stop.stop_requested()) throw std::runtime_error("Aborted");
}

}  // namespace talvex
