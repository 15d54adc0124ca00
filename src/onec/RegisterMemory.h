// What the driver owes a register that it could not reach any more: it is kept by the register's
// serial number, so that it outlives the device and the object of 1C. A cloud service that stands
// in for a register has its address there.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace talvex {

// A document of which nobody knows yet whether it was made.
struct UnsettledDocument {
    std::string call;
    std::uint32_t before = 0;  // the number of the last document ahead of it
    bool isCash = false;       // a cash movement, which has numbers of its own
};

struct CloudDocument {
    std::string call;
    std::string id;  // under which the service may have it
};

struct TableField {
    int table = 0, row = 0, field = 0;
    std::variant<int, std::string> value;
};

struct RegisterMemory {
    std::optional<UnsettledDocument> document;
    std::optional<CloudDocument> cloudDocument;
    bool hasReceiptOpen = false;     // that nobody will go on with
    std::vector<TableField> fields;  // with the values that they are to get back
};

// Any thread may ask.
RegisterMemory recall(const std::string& serialNumber);
void remember(const std::string& serialNumber, const std::function<void(RegisterMemory&)>& change);

}  // namespace talvex
