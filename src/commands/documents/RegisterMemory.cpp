#include "commands/documents/RegisterMemory.h"

#include <fmt/format.h>

#include <algorithm>
#include <mutex>
#include <nlohmann/json.hpp>

#include "foundation/Format.h"
#include "foundation/Log.h"
#include "foundation/Sha256.h"
#include "foundation/StorageRoot.h"
#include "foundation/Texts.h"
#include "platform/HttpsClient.h"
#include "platform/Machine.h"

using nlohmann::json;

template <class Value>
struct nlohmann::adl_serializer<std::optional<Value>> {
    static void to_json(json& to, const std::optional<Value>& from) {
        if (from) to = *from;
    }
    static void from_json(const json& from, std::optional<Value>& to) {
        if (!from.is_null()) to = from.get<Value>();
    }
};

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

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(Currency, units)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(ExpectedDocument, types, operation, total, counter)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(NumberedDocument, number, storage, money)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(OwedDocument, call, expected, before, made)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(CardPayment, call, document, kopecks, startedAt,
                                                lastRRN, isDone, rrn, slip, terminal)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(CloudDocument, id, sentAt)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(TableField, table, row, field, value)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(RegisterMemory, documents, payments, isDamaged,
                                                cloudDocuments, hasReceiptOpen, fields)

namespace {

using namespace std::chrono_literals;

// What the files do not take lives as long as the process. Nothing else happens under this mutex.
auto& mutex = lockedWhileForking(*new std::mutex);
auto& unwritten = *new std::map<std::string, RegisterMemory>;
thread_local std::string callOfThread;

constexpr std::string_view filePrefix = "receipt-";

Path fileOf(const std::string& serialNumber) {
    constexpr std::size_t longest = 100;  // the address of a service may be longer
    std::string name = percentEncode(serialNumber);
    if (name.size() > longest) name = Sha256(bytesOf(name));
    return settingsFolder() / receiptNotes / fmt::format("{}{}.json", filePrefix, name);
}

// Earlier versions kept all but the payments in each user's settings.
constexpr std::string_view earlierPlace = "SOFTWARE\\Veltaria\\Talvex\\Params1C\\Registers";

std::optional<std::string> textOfEarlier(const std::string& serialNumber) try {
    const SettingsKey store = readSettings(SettingsRoot::User);
    const SettingsKey* key = store.find(earlierPlace);
    return key ? key->get<std::string>(serialNumber) : std::nullopt;
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, error.what());
    return std::nullopt;
}

RegisterMemory readEarlier(const std::string& serialNumber) {
    const auto text = textOfEarlier(serialNumber);
    if (!text) return {};
    const json record = json::parse(*text);
    RegisterMemory memory = record;
    for (const char* name : {"document", "cashMovement"})
        if (record.contains(name) && !record[name].is_null())
            memory.documents.push_back(record[name]);
    for (const json& sale : record.value("sales", json::array())) {
        const NumberedDocument made = sale.at("document");
        memory.documents.push_back({sale.at("call"),
                                    {{fiscal::Receipt, fiscal::StrictForm, fiscal::Correction}},
                                    {made.number - 1, made.storage},
                                    made.number});
    }
    return memory;
}

void keep(const std::string& serialNumber, const std::optional<RegisterMemory>& memory) {
    const std::lock_guard guard(mutex);
    unwritten.erase(serialNumber);
    if (memory) unwritten.emplace(serialNumber, *memory);
}

std::optional<RegisterMemory> kept(const std::string& serialNumber) {
    const std::lock_guard guard(mutex);
    const auto found = unwritten.find(serialNumber);
    return found == unwritten.end() ? std::nullopt : std::optional(found->second);
}

std::string write(const std::string& serialNumber, const RegisterMemory& memory) try {
    const Path file = fileOf(serialNumber);
    const json record = memory;
    if (record == json(RegisterMemory())) {
        std::filesystem::remove(file);
    } else {
        replaceFile(file, bytesOf(record.dump()), salesAccess());
    }
    if (textOfEarlier(serialNumber))
        changeSettings(SettingsRoot::User, [&](SettingsKey& store) {
            store.make(earlierPlace).values.erase(serialNumber);
        });
    keep(serialNumber, std::nullopt);
    return {};
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, fmt::format("Ошибка записи параметров: {}", error.what()));
    keep(serialNumber, memory);
    return error.what();
}

}  // namespace

RegisterMemory recall(const std::string& serialNumber) try {
    if (const auto memory = kept(serialNumber)) return *memory;
    const Path file = fileOf(serialNumber);
    const auto data = readFileIfAny(file);
    if (!data) return readEarlier(serialNumber);
    try {
        const json record = json::parse(*data);
        RegisterMemory memory = record;
        // Earlier versions kept nothing but a payment there.
        if (record.contains("kopecks")) memory.payments.push_back(record);
        return memory;
    } catch (const json::exception& error) {
        Logger().Write(LogLevel::Error, fmt::format("{}: {}", file.string(), error.what()));
        std::filesystem::rename(file, file.string() + ".damaged");
        const RegisterMemory memory{.isDamaged = true};
        write(serialNumber, memory);
        return memory;
    }
} catch (const std::exception& error) {
    Logger().Write(LogLevel::Error, fmt::format("Ошибка чтения параметров: {}", error.what()));
    return {};
}

std::string CallOf(std::string_view operation, std::string_view package) {
    return Sha256(bytesOf(std::string(operation).append("\n").append(package)));
}

std::string remember(const std::string& serialNumber,
                     const std::function<void(RegisterMemory&)>& change) {
    std::unique_lock<NamedLock> held;
    const Path file = fileOf(serialNumber);
    NamedLock lock = NamedLock::besideFile(file);
    try {
        createFolder(file.parent_path(), salesAccess());
        if (lock.lockFor(1s)) held = std::unique_lock(lock, std::adopt_lock);
    } catch (const std::exception& error) {
        Logger().Write(LogLevel::Error, error.what());  // the writing tells whether it matters
    }
    RegisterMemory memory = recall(serialNumber);
    const json known = memory;
    change(memory);
    return json(memory) == known ? std::string() : write(serialNumber, memory);
}

std::vector<std::string> rememberedRegisters() {
    std::vector<std::string> numbers;
    {
        const std::lock_guard guard(mutex);
        for (const auto& [number, memory] : unwritten) numbers.push_back(number);
    }
    std::error_code error;  // without a folder there are none
    for (const auto& file :
         std::filesystem::directory_iterator(settingsFolder() / receiptNotes, error)) {
        const std::string name = file.path().stem().string();
        if (name.starts_with(filePrefix) && file.path().extension() == ".json")
            numbers.push_back(name.substr(filePrefix.size()));
    }
    return numbers;
}

void forget(const std::string& serialNumber, const std::string& call) {
    remember(serialNumber, [&](RegisterMemory& memory) {
        std::erase_if(memory.documents, [&](const auto& owed) { return owed.call == call; });
        std::erase_if(memory.payments, [&](const auto& paid) { return paid.call == call; });
        memory.cloudDocuments.erase(call);
    });
}

NamedLock lockOfFields(const std::string& serialNumber) {
    const Path file = fileOf(serialNumber);
    createFolder(file.parent_path(), salesAccess());
    return NamedLock::besideFile(file.string() + ".fields");
}

CardPaysFor::CardPaysFor(const std::string& call) { callOfThread = call; }
CardPaysFor::~CardPaysFor() { callOfThread.clear(); }
const std::string& CardPaysFor::call() { return callOfThread; }

std::string withPayment(const std::string& failure, const std::string& serialNumber,
                        const std::string& call) {
    const auto payments = recall(serialNumber).payments;
    const auto payment = std::ranges::find(payments, call, &CardPayment::call);
    if (payment == payments.end()) return failure;
    return Format(GetRes(payment->isDone ? text::PaidByCard : text::CardUnsettled), failure,
                  CurrencyToStr({payment->kopecks * 100}));
}

}  // namespace talvex
