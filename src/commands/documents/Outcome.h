// Was the document made? When the answer to the command that makes one is lost, the fiscal storage
// is asked for it: what it has numbered since the last document ahead of the command. A document
// means yes, nothing means no, and an exception means that nobody knows. Who makes one asks through
// DocumentOnce.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "foundation/Currency.h"
#include "platform/FunctionRef.h"

namespace talvex {

class TFiscalPrinter;

// Types of the fiscal storage's documents.
namespace fiscal {
inline constexpr int Registration = 1;
inline constexpr int ShiftOpening = 2;
inline constexpr int Receipt = 3;
inline constexpr int StrictForm = 4;  // stands in for a receipt
inline constexpr int ShiftClosing = 5;
inline constexpr int StorageClosing = 6;
inline constexpr int Reregistration = 11;
inline constexpr int Settlements = 21;
inline constexpr int Correction = 31;
inline constexpr int StrictCorrection = 41;  // and this for a correction
}  // namespace fiscal

// By what a document is known among the fiscal storage's. Cash movements are none of those: the
// register counts them and their money.
struct ExpectedDocument {
    std::vector<int> types;
    std::optional<int> operation = std::nullopt;  // of a receipt
    std::optional<Currency> total = std::nullopt;
    int counter = 0;  // of cash movements, among the operation registers
};

// Each fiscal storage counts its documents from one on, and a register its shift's cash movements.
struct NumberedDocument {
    std::uint32_t number = 0;
    std::string storage;  // the number of the storage, or of the shift
    Currency money;       // that the shift has moved by then
};

// What the storage tells of a document. Operation and total are those of receipts.
struct StoredDocument {
    std::uint32_t number = 0, fiscalSign = 0;
    int type = 0, operation = 0;
    Currency total;
};

namespace documents {

// As long as a register takes to be back after a restart. Tests are less patient.
inline std::chrono::milliseconds settlingTime = std::chrono::seconds(25);

// By the driver's own questions, which wait for a register that is away.
NumberedDocument Last(TFiscalPrinter& p, std::chrono::milliseconds patience = settlingTime);
StoredDocument Read(TFiscalPrinter& p, std::uint32_t number,
                    std::chrono::milliseconds patience = settlingTime);

using Reader = FunctionRef<StoredDocument(std::uint32_t number)>;
std::optional<StoredDocument> FindAfter(const ExpectedDocument& expected,
                                        const NumberedDocument& before,
                                        const NumberedDocument& last, Reader read);

bool IsSale(const ExpectedDocument& expected);
bool IsExpected(const ExpectedDocument& expected, const StoredDocument& document);

}  // namespace documents
}  // namespace talvex
