// A register's registration with the tax service, as the operations of all standards since 1.7 read
// and make it. Each standard has documents of its own for it.
//
//     registration::MakeReport(device, OperationType, ParametersFiscal, {.fields = ...},
//                              [&](FieldChanges&) {
//         ...  // begins the report and sends its tags, where a standard does
//     });
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include <talvex/automation.h>

#include "onec/device/Device1C.h"
#include "onec/device/FieldChanges.h"

namespace talvex::registration {

// Bits of the storage table's field 6 and of what a registration is made with.
namespace work {
inline constexpr int Encryption = 1 << 0;
inline constexpr int Offline = 1 << 1;
inline constexpr int Automatic = 1 << 2;
inline constexpr int Services = 1 << 3;
inline constexpr int StrictForms = 1 << 4;
inline constexpr int OnlineOnly = 1 << 5;
}  // namespace work

// What is no plain text of the storage's table.
struct State {
    bool isFiscal = false;  // the storage takes documents
    int workMode = 0;
    std::string automaticNumber;  // of an automatic device

    // Of the last registration; nothing without one.
    std::uint32_t documentNumber = 0;
    std::optional<DATE> time;
    int taxSystems = 0;

    std::string timeText() const;  // "05.03.2024 14:07:00"
};
State ReadState(TDevice1C& device);

// 1C's types of operations. Others are none, and succeed.
enum Operation { Register = 1, Change = 2, CloseStorage = 3 };

struct Field {
    int number;  // in the storage's table
    std::variant<int, std::string> value;
};

// What a registration is made with.
struct Data {
    std::vector<Field> fields;
    std::string INN, KKTNumber;
    int tax = 0, workMode = 0;
    std::string automaticNumber;  // counts for automatic devices
    int reasonCode = 0;           // of a change
};

// Makes the report of `Register` or `Change`. The fields keep their new values only when there is
// one, also those that `begin` writes.
void MakeReport(TDevice1C& device, int operation, std::string_view package, const Data& data,
                FunctionRef<void(FieldChanges& fields)> begin);

// Which kinds of agents the owner is, bits: this field, but one model gets them as a tag.
inline constexpr int agentField = 16;
bool HasAgentField(TDevice1C& device);
std::string ReadAgents(TDevice1C& device);  // "0,6"

// Begins the report, for the standards that send tags with it.
void BeginReport(TDevice1C& device, int operation, int agents);

// Makes the storage's last document. `begin` is done ahead of it.
void MakeLastReport(TDevice1C& device, std::string_view package, FunctionRef<void()> begin);

}  // namespace talvex::registration
