/*
 * Keeps one card payment per register as a JSON file whose name comes from the register's number.
 * The constructor only works out the path; the other methods touch the disk, and nothing is
 * cached. A missing file reads as no payment, while a damaged one throws until putAside or remove
 * takes it away.
 */
#include "plugins/pinpad/CardNote.h"

#include <fmt/format.h>

#include <nlohmann/json.hpp>
#include <stdexcept>

#include "foundation/StorageRoot.h"
#include "platform/HttpsClient.h"

namespace talvex {

// Encoding keeps characters such as a slash from changing the path.
CardNote::CardNote(const std::string& registerNumber)
    : file_(settingsFolder() / cardNotes / ("receipt-" + percentEncode(registerNumber) + ".json")) {
}

std::optional<CardPayment> CardNote::read() const try {
    const auto data = readFileIfAny(file_);
    if (!data) return std::nullopt;
    const auto note = nlohmann::json::parse(*data);
    // A missing key throws, except for the terminal, which becomes empty.
    return CardPayment{note.at("document"),       note.at("kopecks"), note.at("lastRRN"),
                       note.at("isDone"),         note.at("rrn"),     note.at("slip"),
                       note.value("terminal", "")};
} catch (const nlohmann::json::exception& error) {
    // Covers bad syntax, missing keys and wrong types alike, and adds which file it was.
    throw std::runtime_error(fmt::format("{}: {}", file_.string(), error.what()));
}

void CardNote::write(const CardPayment& payment) const {
    const nlohmann::json note = {{"document", payment.document}, {"kopecks", payment.kopecks},
                                 {"lastRRN", payment.lastRRN},   {"isDone", payment.isDone},
                                 {"rrn", payment.rrn},           {"slip", payment.slip},
                                 {"terminal", payment.terminal}};
    // Of the machine's settings others may go on with the receipt.
    createFolder(file_.parent_path(), salesAccess());
    replaceFile(file_, bytesOf(note.dump()), salesAccess());
}

// A file that doesn't exist is no error here, whereas putAside throws without one.
void CardNote::remove() const { std::filesystem::remove(file_); }

void CardNote::putAside() const { std::filesystem::rename(file_, file_.string() + ".damaged"); }

}  // namespace talvex
