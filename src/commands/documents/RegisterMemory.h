// What must outlive the driver's object, the program and a till that loses its power: documents of
// which nobody has been told yet, what a card has paid for one, and fields of a register that have
// to get their values back. Each register has one file, by its serial number, which all accounts
// that may use the register share. A cloud service that stands in for one has its address there.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "commands/documents/Outcome.h"
#include "platform/NamedLock.h"

namespace talvex {

// The operation and what is handed over with it tell whether a call is the same one again. That may
// be long and name the customer, so only its digest is kept.
std::string CallOf(std::string_view operation, std::string_view package);

struct OwedDocument {
    std::string call;
    ExpectedDocument expected;
    NumberedDocument before;  // the last one ahead of it
    std::uint32_t made = 0;   // its number; 0 while nobody knows whether it is there
};

// What a card has paid, or may have paid, for a receipt that is not closed yet.
struct CardPayment {
    static constexpr int noReceipt = -1, lostReceipt = -2;

    std::string call;  // that hands over the whole receipt; nothing when the host makes it itself
    int document = noReceipt;  // the number of the open receipt
    std::int64_t kopecks = 0;
    std::int64_t startedAt = 0;  // seconds of the system's clock; waits for paper move it on
    std::int64_t lastRRN = 0;    // the terminal's, before this operation
    bool isDone = false;         // false: nobody has seen how it ended
    std::int64_t rrn = 0;
    std::string slip;
    std::string terminal;  // its address, unless it has forgotten how it ended

    bool operator==(const CardPayment&) const = default;
};

// A document that was sent to a cloud service.
struct CloudDocument {
    std::string id;
    std::int64_t sentAt = 0;  // seconds of the system's clock
};

struct TableField {
    int table = 0, row = 0, field = 0;
    std::variant<int, std::string> value;

    bool operator==(const TableField&) const = default;

    // By the driver object, or by a device of 1C.
    template <class Register>
    void writeTo(Register& device) const {
        if (const auto* number = std::get_if<int>(&value)) {
            device.WriteTableInt(table, row, field, *number);
        } else {
            device.WriteTableStr(table, row, field, std::get<std::string>(value));
        }
    }
};

struct RegisterMemory {
    std::vector<OwedDocument> documents;
    std::vector<CardPayment> payments;                    // one for a call
    bool isDamaged = false;                               // what cards have paid is not known
    std::map<std::string, CloudDocument> cloudDocuments;  // by their calls and identifiers
    bool hasReceiptOpen = false;                          // that nobody will go on with
    std::vector<TableField> fields;  // with the values that they are to get back
};

// Any thread may ask. Neither raises: what cannot be written, the program remembers. Then the
// second one gives the reason.
RegisterMemory recall(const std::string& serialNumber);
std::string remember(const std::string& serialNumber,
                     const std::function<void(RegisterMemory&)>& change);
std::vector<std::string> rememberedRegisters();  // by their serial numbers

// The caller has got the answer to its call: the next one like it is another.
void forget(const std::string& serialNumber, const std::string& call);

// Held by the program whose document needs changed fields.
NamedLock lockOfFields(const std::string& serialNumber);

// While this lives, what a card pays on its thread is for the receipt of that call, which may be
// handed in again when it fails.
class CardPaysFor {
  public:
    explicit CardPaysFor(const std::string& call);
    ~CardPaysFor();
    CardPaysFor(const CardPaysFor&) = delete;
    CardPaysFor& operator=(const CardPaysFor&) = delete;

    static const std::string& call();  // empty when none is made here
};

// The text of a failure, and what a card has paid for the call all the same. The call may be handed
// in again, and then costs nothing more.
std::string withPayment(const std::string& failure, const std::string& serialNumber,
                        const std::string& call);

}  // namespace talvex
