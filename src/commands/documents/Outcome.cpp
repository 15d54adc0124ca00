#include "commands/documents/Outcome.h"

#include <algorithm>
#include <cstdlib>

#include "commands/Answer.h"
#include "commands/FiscalPrinter.h"

namespace talvex::documents {

NumberedDocument Last(TFiscalPrinter& p, std::chrono::milliseconds patience) {
    const Bytes state = p.Ask(p.Cmd(0xFF01).Password(), patience);
    CheckMinLength(state, 30);
    const ByteView bytes = state;
    return {static_cast<std::uint32_t>(numberOf(bytes.subspan(26, 4))),
            p.DeviceToStr(bytes.subspan(10, 16))};
}

StoredDocument Read(TFiscalPrinter& p, std::uint32_t number, std::chrono::milliseconds patience) {
    const Bytes answer = p.Ask(p.Cmd(0xFF0A).Password().Number(number, 4), patience);
    CheckMinLength(answer, 15);
    const ByteView bytes = answer;
    StoredDocument document = {number, static_cast<std::uint32_t>(numberOf(bytes.subspan(11, 4))),
                               answer[0]};
    if (bytes.size() >= 21) {
        document.operation = answer[15];
        document.total = p.FromMoneyUnits(bytes.subspan(16, 5));
    }
    return document;
}

// It is the very next one, or nearly: a report that the register makes by itself may come first.
// Ahead of a sale that is the shift's opening; another document there is another program's, and so
// is whatever follows.
std::optional<StoredDocument> FindAfter(const ExpectedDocument& expected,
                                        const NumberedDocument& before,
                                        const NumberedDocument& last, Reader read) {
    constexpr std::uint32_t near = 3;
    if (last.storage != before.storage) return std::nullopt;
    const std::uint32_t end = std::min(last.number, before.number + near);
    for (std::uint32_t number = before.number + 1; number <= end; ++number) {
        const StoredDocument document = read(number);
        if (IsExpected(expected, document)) return document;
        if (IsSale(expected) && document.type != fiscal::ShiftOpening) break;
    }
    return std::nullopt;
}

bool IsSale(const ExpectedDocument& expected) {
    return std::ranges::any_of(expected.types, [](int type) {
        return type == fiscal::Receipt || type == fiscal::Correction;
    });
}

// Registers round a discount on the total in their own way.
bool IsExpected(const ExpectedDocument& expected, const StoredDocument& document) {
    constexpr std::int64_t kopeck = 100;
    const int type = document.type == fiscal::StrictCorrection ? fiscal::Correction : document.type;
    return std::ranges::count(expected.types, type) &&
           (!expected.operation || document.operation == *expected.operation) &&
           (!expected.total || std::abs(document.total.units - expected.total->units) <= kopeck);
}

}  // namespace talvex::documents
