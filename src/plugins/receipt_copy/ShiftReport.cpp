/*
 * Collects the totals of one shift from the register's counters and later lays them out as lines
 * of a report copy. Read fills the structure through Questions and must run while the counters
 * still hold the shift; Print asks nothing and works from the stored values alone. Arrays of four
 * share one order of receipt kinds, which ties the register numbers, the sums and the printed
 * names together.
 */
#include "plugins/receipt_copy/ShiftReport.h"

#include "commands/storage/Storage.h"
#include "foundation/Format.h"
#include "plugins/Questions.h"
#include "plugins/receipt_copy/CopyText.h"

namespace talvex {

namespace {

// At least four digits: 7 becomes "0007", and 12345 stays whole.
std::string count(int number) { return Format("%.4d", number); }

void printAmounts(CopyText& text, const TXReportRec::Amounts& amounts) {
    constexpr std::string_view names[] = {" ПРИХОДА", " РАСХОДА", " ВОЗВРАТ ПРИХОДА",
                                          " ВОЗВРАТ РАСХОДА"};
    for (std::size_t kind = 0; kind < amounts.size(); ++kind) text.add(names[kind], amounts[kind]);
}

}  // namespace

void TXReportRec::Read(TFiscalPrinter& driver, Questions& questions) {
    *this = {};
    const auto operations = [&](int number) {
        return questions.operationRegister(number).value_or(0);
    };
    // Summ2 and Summ3 change places, since Amounts has purchases before returns of sales. Without
    // an answer the zeros from the reset above stay.
    if (questions.ask(&storage::FNGetNonClearableSumm))
        Before = {driver.Summ1, driver.Summ3, driver.Summ2, driver.Summ4};
    constexpr int correctionsInShift = 4345;
    // Corrections can bring payments to a kind that has no receipts, so a kind is passed over only
    // when both are zero. That saves sixteen questions.
    const auto corrections = questions.toldMoneyRegister(correctionsInShift);
    for (int kind = 0; kind < 4; ++kind) {
        constexpr int commonPayments = 4;
        TReceiptRec& receipts = Receipts[kind];
        receipts.Number = operations(148 + kind);
        receipts.Count = operations(144 + kind);
        // Nothing was paid in this way.
        if (receipts.Count == 0 && corrections == Currency{}) continue;
        for (int type = 0; type < std::ssize(receipts.Payments); ++type) {
            // The four kinds lie side by side for each type. Types 0 to 3 fill 193 to 208, and the
            // others go on from 4144: purchases (1) by type 5 are at 4128 + 1 + 20 = 4149.
            const int first = type < commonPayments ? 193 : 4144 - 4 * commonPayments;
            receipts.Payments[type] = questions.moneyRegister(first + kind + 4 * type);
            receipts.Total.units += receipts.Payments[type].units;
        }
    }
    CashIn = {operations(155), operations(153), questions.moneyRegister(242)};
    CashOut = {operations(156), operations(154), questions.moneyRegister(243)};
    VoidCount = operations(166);
    DayVoidCount = operations(157);
    CashInDrawer = questions.moneyRegister(241);
    for (int kind = 0; kind < 4; ++kind)
        VoidedReceipts[kind] = {operations(179 + kind), questions.moneyRegister(249 + kind)};
}

// paymentNames must hold at least sixteen names, one for each type of payment.
void TXReportRec::Print(CopyText& text, std::span<const std::string> paymentNames) const {
    constexpr std::string_view names[] = {"ЧЕКОВ ПРИХОДА", "ЧЕКОВ РАСХОДА",
                                          "ЧЕКОВ ВОЗВРАТОВ ПРИХОДА", "ЧЕКОВ ВОЗВРАТОВ РАСХОДА"};
    constexpr std::string_view shortNames[] = {"ПРИХОДА", "РАСХОДА", "ВОЗВР.ПРИХОДА",
                                               "ВОЗВР.РАСХОДА"};
    // A copy, because Before is still printed below as it stood at the start of the shift.
    Amounts after = Before;
    for (std::size_t kind = 0; kind < Receipts.size(); ++kind) {
        const TReceiptRec& receipts = Receipts[kind];
        after[kind].units += receipts.Total.units;
        text.add(names[kind], count(receipts.Number));
        text.add(count(receipts.Count), receipts.Total);
        for (std::size_t type = 0; type < receipts.Payments.size(); ++type)
            text.add(" " + paymentNames[type], receipts.Payments[type]);
    }
    text.add("ВНЕСЕНИЙ", count(CashIn.Number));
    text.add(count(CashIn.Count), CashIn.Total);
    text.add("ВЫПЛАТ", count(CashOut.Number));
    text.add(count(CashOut.Count), CashOut.Total);
    text.add("АННУЛИРОВАННЫХ ЧЕКОВ", count(VoidCount));
    text.add(count(DayVoidCount));
    for (std::size_t kind = 0; kind < VoidedReceipts.size(); ++kind)
        text.add(count(VoidedReceipts[kind].Count) + " " + std::string(shortNames[kind]),
                 VoidedReceipts[kind].Total);
    text.add("НАЛ. В КАССЕ", CashInDrawer);
    // Sales of 1000, purchases of 100, and returns of 50 and 20 give 1000 - 100 - 50 + 20 = 870.
    text.add("ВЫРУЧКА", Currency{Receipts[0].Total.units - Receipts[1].Total.units -
                                 Receipts[2].Total.units + Receipts[3].Total.units});
    text.add("НЕОБНУЛ. СУММЫ НА НАЧ СМЕНЫ");
    printAmounts(text, Before);
    text.add("НЕОБНУЛ. СУММЫ");
    printAmounts(text, after);
}

}  // namespace talvex
