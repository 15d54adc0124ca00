// The totals of a shift, as its reports show them. They are read before the report, since closing
// the shift resets them.
#pragma once

#include <array>
#include <span>
#include <string>

#include "foundation/Currency.h"

namespace talvex {

class CopyText;
class Questions;
class TFiscalPrinter;

struct TXReportRec {
    struct TReceiptRec {
        int Number = 0, Count = 0;
        std::array<Currency, 16> Payments{};
        Currency Total;
    };
    struct TCashRec {
        int Number = 0, Count = 0;
        Currency Total;
    };
    struct TVoidReceiptRec {
        int Count = 0;
        Currency Total;
    };
    using Amounts = std::array<Currency, 4>;  // sales, purchases, returns of sales, of purchases

    Amounts Before{};  // of the storage's whole life, at the start of the shift
    std::array<TReceiptRec, 4> Receipts{};
    std::array<TVoidReceiptRec, 4> VoidedReceipts{};
    TCashRec CashIn, CashOut;
    int VoidCount = 0, DayVoidCount = 0;
    Currency CashInDrawer;

    void Read(TFiscalPrinter& driver, Questions& questions);
    void Print(CopyText& text, std::span<const std::string> paymentNames) const;
};

}  // namespace talvex
