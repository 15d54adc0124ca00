// Waiting until the register has printed, closed its receipt, or is back in a normal state.

#include <algorithm>

#include "commands/FiscalPrinter.h"
#include "commands/Kept.h"
#include "commands/Patience.h"
#include "commands/sales/Sales.h"
#include "commands/service/Service.h"
#include "commands/shifts/Shifts.h"
#include "commands/status/Status.h"
#include "commands/storage/Storage.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/PrinterError.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

// The date is the host's, or else the register's own, when an earlier program has set it.
int confirmAwaitedDate(TFiscalPrinter& p) {
    const int code = shifts::ConfirmDate(p);
    if (code <= result::Success && code != result::InvalidProperty) return code;
    DATE today = p.FECRDate;
    p.keepHostValues([&] {
        if (p.GetECRStatus() == result::Success) today = p.FECRDate;
    });
    if (today == p.FECRDate) return code;
    const Kept date(p.FECRDate);
    p.FECRDate = today;
    return shifts::ConfirmDate(p);
}

}  // namespace

int TFiscalPrinter::ContinuePrint() { return WithPassword<0xB0>(); }

// Asks for the status while the printer is busy, and lets it go on after new paper was put in. A
// lost link is given the time that the host allows for connecting.
int TFiscalPrinter::waitWhilePrinting(int wishedPause, Clock::time_point deadline,
                                      bool alsoWhileReceiptIsOpen) {
    // Between two questions the register must have time to print.
    constexpr int shortestPause = 100;  // ms
    const std::chrono::milliseconds pause(std::max(wishedPause, shortestPause));
    const Patience patience(deadline, pause);
    const Patience whileLost(
        std::min(deadline, Clock::now() + std::chrono::milliseconds(ConnectionTimeout)), pause);
    for (;;) {
        if (heardInRound_) heardInRound_->clear();  // the printer goes on by itself
        int code = status::GetStatus(*this);
        const bool hasNewPaper = code == result::Success && ECRAdvancedMode == submode::PaperIsBack;
        if (hasNewPaper) code = ContinuePrint();
        if (isLinkLost(code) && whileLost.again()) continue;
        if (code != result::Success) return code;
        if (submode::lacksPaper(ECRAdvancedMode))
            return setResult(result::NoPaper, status::ECRAdvancedModeDescription(*this));
        const bool isBusy = hasNewPaper || ECRAdvancedMode == submode::PrintsReport ||
                            ECRAdvancedMode == submode::Prints || FECRMode == mode::FullReport ||
                            FECRMode == mode::JournalReport || FECRMode == mode::SlipLoading ||
                            (alsoWhileReceiptIsOpen && FECRMode == mode::ReceiptOpen);
        if (!isBusy) return result::Success;
        if (!patience.again())
            return setResult(refusal::StillPrinting,
                             GetErrorDescription(refusal::StillPrinting, true));
    }
}

int TFiscalPrinter::WaitForPrinting() { return waitWhilePrinting(WaitForPrintingDelay); }

int TFiscalPrinter::WaitForCheckClose() {
    return waitWhilePrinting(WaitForPrintingDelay, Clock::time_point::max(), true);
}

// What waits here was not carried out. So missing paper is told as the register's own refusal,
// after which the host repeats its call.
int TFiscalPrinter::letPrinterFinish() {
    const int code = waitWhilePrinting(0, Clock::now() + longestWait);
    if (code != result::NoPaper) return code;
    return setResult(refusal::NoPaper, GetErrorDescription(refusal::NoPaper, true));
}

int TFiscalPrinter::ResetECR() {
    constexpr int passes = 10;
    for (int pass = 0; pass < passes; ++pass) {
        if (const int code = letPrinterFinish()) return code;
        int code = result::Success;
        switch (FECRMode) {
            case mode::DataOutput:
                code = storage::FNInterruptFiscalDocumentReading(*this);
                break;
            case mode::DateAwaited:
                code = confirmAwaitedDate(*this);
                break;
            case mode::ReceiptOpen:
                code = sales::CancelCheck(*this);
                break;
            case mode::TestRun:
                code = service::InterruptTest(*this);
                break;
            case mode::FullReport:
            case mode::JournalReport:
            case mode::SlipLoading:
                break;
            default:
                return code;
        }
        if (code != result::Success) return code;
    }
    if (storage::FNGetStatus(*this) == result::Success && FNCurrentDocument != 0)
        storage::FNCancelDocument(*this);
    return setResult(result::ResetFailed, GetRes(text::ResetFailed));
}

}  // namespace talvex
