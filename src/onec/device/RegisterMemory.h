// What the driver owes a register: documents of which it may never learn whether they were made,
// and fields that have to get their values back. It is kept in the user's settings by the
// register's serial number, so that it outlives the device, the object of 1C and a till that loses
// its power. A cloud service that stands in for a register has its address there.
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

namespace talvex {

// The operation and what 1C hands over with it tell whether a call is the same one again. That may
// be long and name the customer, so only its digest is kept.
std::string CallOf(std::string_view operation, std::string_view package);

// A document of which 1C has not been told yet.
struct UnsettledDocument {
    std::string call;
    NumberedDocument before;  // the last one ahead of it
    ExpectedDocument expected;
};

// A sale that is there, though 1C was told of a failure.
struct UnclaimedSale {
    std::string call;
    NumberedDocument document;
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
};

struct RegisterMemory {
    std::optional<UnsettledDocument> document, cashMovement;
    std::vector<UnclaimedSale> sales;
    std::map<std::string, CloudDocument> cloudDocuments;  // by their calls
    bool hasReceiptOpen = false;                          // that nobody will go on with
    std::vector<TableField> fields;  // with the values that they are to get back
};

// Any thread may ask. Neither raises: where the settings cannot be written, the program remembers.
RegisterMemory recall(const std::string& serialNumber);
void remember(const std::string& serialNumber, const std::function<void(RegisterMemory&)>& change);

}  // namespace talvex
