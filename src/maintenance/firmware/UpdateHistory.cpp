#include "maintenance/firmware/UpdateHistory.h"

#include <mutex>
#include <nlohmann/json.hpp>

#include "platform/NamedLock.h"

namespace talvex::history {

namespace {

using nlohmann::json;

constexpr const char *sha256Name = "sha256", *before = "before", *isWritten = "isWritten",
                     *after = "after";

Path place() { return GetFirmwarePath() / "written.json"; }

// One that cannot be read costs no more than writing a file once again.
json read() {
    const auto data = readFileIfAny(place());
    json all = data ? json::parse(*data, nullptr, false) : json::object();
    return all.is_object() ? all : json::object();
}

void change(FunctionRef<void(json&)> work) {
    createFolder(place().parent_path(), Access::OwnerOnly);
    NamedLock lock = NamedLock::besideFile(place());
    const std::lock_guard guard(lock);
    const json known = read();
    json all = known;
    work(all);
    if (all != known) replaceFile(place(), bytesOf(all.dump()));
}

}  // namespace

void NoteStart(const TUpdatedRegister& device, const std::string& sha256) {
    change([&](json& all) {
        all[device.Serial] = {{sha256Name, sha256}, {before, ShortDate(device.FirmwareDate)}};
    });
}

void NoteSuccess(const std::string& serial) {
    change([&](json& all) {
        if (all.contains(serial)) all[serial][isWritten] = true;
    });
}

void NoteDate(const TUpdatedRegister& device) {
    if (!read().contains(device.Serial)) return;
    change([&](json& all) {
        json& entry = all[device.Serial];
        const std::string date = ShortDate(device.FirmwareDate);
        if (entry.value(after, date) != date) {
            all.erase(device.Serial);  // somebody has written another firmware since
        } else if (entry.value(isWritten, false) || entry.value(before, date) != date) {
            entry[isWritten] = true;
            entry[after] = date;
        }
    });
}

Outcome OutcomeOf(const std::string& serial, const std::string& sha256) {
    const json all = read();
    const auto entry = all.find(serial);
    if (entry == all.end() || entry->value(sha256Name, "") != sha256) return Outcome::None;
    return entry->value(isWritten, false) ? Outcome::Written : Outcome::Failed;
}

}  // namespace talvex::history
