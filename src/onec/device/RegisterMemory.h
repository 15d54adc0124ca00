// What the driver owes a register that it could not reach any more: it is kept by the register's
// serial number, so that it outlives the device and the object of 1C. A cloud service that stands
// in for a register has its address there.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "foundation/Currency.h"

namespace talvex {

// By what a document is known among the fiscal storage's. Cash movements are none of those: the
// register counts them.
struct ExpectedDocument {
    std::vector<int> types;
    std::optional<int> operation = std::nullopt;  // of a receipt
    std::optional<Currency> total = std::nullopt;
    int counter = 0;  // of cash movements, among the operation registers
};

// A document of which nobody knows yet whether it was made.
struct UnsettledDocument {
    std::string call;
    std::uint32_t before = 0;  // the number of the last one ahead of it
    ExpectedDocument expected;
};

// A sale that is there, though 1C was told of a failure.
struct UnclaimedSale {
    std::string call;
    std::uint32_t number = 0;
};

struct TableField {
    int table = 0, row = 0, field = 0;
    std::variant<int, std::string> value;
};

struct RegisterMemory {
    std::optional<UnsettledDocument> document, cashMovement;
    std::vector<UnclaimedSale> sales;
    // By their calls, the ids under which the cloud service may have them.
    std::map<std::string, std::string> cloudDocuments;
    bool hasReceiptOpen = false;     // that nobody will go on with
    std::vector<TableField> fields;  // with the values that they are to get back
};

// Any thread may ask.
RegisterMemory recall(const std::string& serialNumber);
void remember(const std::string& serialNumber, const std::function<void(RegisterMemory&)>& change);

}  // namespace talvex
