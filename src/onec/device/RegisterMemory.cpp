/*
 * Keeps a record for each register as JSON text in the user's settings, under its serial number.
 * recall reads it; remember reads, changes and writes it under one lock, so threads of this
 * process do not lose each other's changes. A record that could not be written stays in memory,
 * where later reads find it first.
 */
#include "onec/device/RegisterMemory.h"

#include <fmt/format.h>

#include <map>
#include <mutex>
#include <nlohmann/json.hpp>

#include "foundation/Log.h"
#include "foundation/Sha256.h"
#include "platform/Files.h"
#include "platform/SettingsStore.h"

using nlohmann::json;

// An empty value is stored as null. Reading null leaves the target as it was, which is empty in a
// newly made record.
template <class Value>
struct nlohmann::adl_serializer<std::optional<Value>> {
    static void to_json(json& to, const std::optional<Value>& from) {
        if (from) to = *from;
    }
    static void from_json(const json& from, std::optional<Value>& to) {
        if (!from.is_null()) to = from.get<Value>();
    }
};

// The JSON type tells the alternatives apart: 5 is read as a number, "5" as a string.
template <>
struct nlohmann::adl_serializer<std::variant<int, std::string>> {
    static void to_json(json& to, const std::variant<int, std::string>& from) {
        std::visit([&](const auto& value) { to = value; }, from);
    }
    static void from_json(const json& from, std::variant<int, std::string>& to) {
        if (from.is_number()) to = from.get<int>();
        if (from.is_string()) to = from.get<std::string>();
    }
};

namespace talvex {

// The member names are the keys in the stored text. Reading raises when one is missing, so after a
// member is added or renamed, read logs an error for older records and gives an empty one.
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(Currency, units)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(ExpectedDocument, types, operation, total, counter)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(NumberedDocument, number, storage)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(UnsettledDocument, call, before, expected)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(UnclaimedSale, call, document)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(CloudDocument, id, sentAt)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(TableField, table, row, field, value)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(RegisterMemory, document, cashMovement, sales, cloudDocuments,
                                   hasReceiptOpen, fields)

namespace {

constexpr std::string_view place = "SOFTWARE\\Veltaria\\Talvex\\Params1C\\Registers";

// Guards unwritten and the settings together. read and write expect it to be held.
std::mutex mutex;
auto& unwritten = *new std::map<std::string, RegisterMemory>;  // lives as long as the process

RegisterMemory read(const std::string& serialNumber) try {
    // Looked up first, since it is newer than what the settings hold.
    const auto kept = unwritten.find(serialNumber);
    if (kept != unwritten.end()) return kept->second;
    const SettingsKey store = readSettings(SettingsRoot::User);
    const SettingsKey* key = store.find(place);
    const auto text = key ? key->get<std::string>(serialNumber) : std::nullopt;
    return text ? json::parse(*text).get<RegisterMemory>() : RegisterMemory();
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, fmt::format("Ошибка чтения параметров: {}", error.what()));
    return {};
}

void write(const std::string& serialNumber, const RegisterMemory& memory) try {
    changeSettings(SettingsRoot::User, [&](SettingsKey& store) {
        auto& registers = store.make(place).values;
        const json record = memory;
        // A record with nothing in it is removed instead of stored; reading gives the same empty
        // record either way.
        if (record == json(RegisterMemory())) {
            registers.erase(serialNumber);
        } else {
            registers.insert_or_assign(serialNumber, record.dump());
        }
    });
    // Dropped only after the settings were changed. A failure is not raised, and the record then
    // lasts no longer than the process.
    unwritten.erase(serialNumber);
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, fmt::format("Ошибка записи параметров: {}", error.what()));
    unwritten.insert_or_assign(serialNumber, memory);
}

}  // namespace

// The line break keeps the parts apart: "ab" with "c" and "a" with "bc" would otherwise give the
// same hash.
std::string CallOf(std::string_view operation, std::string_view package) {
    return Sha256(bytesOf(std::string(operation).append("\n").append(package)));
}

RegisterMemory recall(const std::string& serialNumber) {
    const std::lock_guard guard(mutex);
    return read(serialNumber);
}

// The change runs under the lock, which cannot be taken twice, so it must not call recall or
// remember. When the JSON comes out the same, nothing is written.
void remember(const std::string& serialNumber, const std::function<void(RegisterMemory&)>& change) {
    const std::lock_guard guard(mutex);
    RegisterMemory memory = read(serialNumber);
    const json known = memory;
    change(memory);
    if (json(memory) != known) write(serialNumber, memory);
}

}  // namespace talvex
