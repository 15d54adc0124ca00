// Waiting until the register has printed, closed its receipt, or is back in a normal state.

#include <algorithm>
#include <chrono>
#include <thread>

#include "commands/FiscalPrinter.h"
#include "foundation/DriverError.h"
#include "foundation/PrinterError.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

using Clock = std::chrono::steady_clock;

constexpr int stillPrinting = 0x50;  // the register's own error

enum AdvancedMode {
    Idle = 0,
    PaperMissing = 1,
    PaperRanOut = 2,
    PaperIsBack = 3,
    PrintsReport = 4,
    Prints = 5
};

// The register's modes in which it works on something by itself.
enum Mode {
    DataOutput = 1,
    DateAwaited = 6,
    ReceiptOpen = 8,
    TestRun = 10,
    FullReport = 11,
    JournalReport = 12,
    SlipLoading = 14,
};

}  // namespace

int TFiscalPrinter::failStillPrinting() {
    return setResult(stillPrinting, GetErrorDescription(stillPrinting, true));
}

// Polls while the printer is busy, and lets it go on after new paper was put in.
int TFiscalPrinter::WaitForAdvancedMode(Clock::time_point deadline) {
    for (;;) {
        if (const int code = GetShortECRStatus()) return code;
        switch (ECRAdvancedMode) {
            case PaperMissing:
            case PaperRanOut:
                return setResult(result::NoPaper, ECRAdvancedModeDescription());
            case PaperIsBack:
                if (const int code = ContinuePrint()) return code;
                break;
            case PrintsReport:
            case Prints:
                if (Clock::now() >= deadline) return failStillPrinting();
                std::this_thread::sleep_for(std::chrono::milliseconds(WaitForPrintingDelay));
                break;
            default:
                return result::Success;
        }
    }
}

int TFiscalPrinter::waitWhile(std::initializer_list<int> busyModes, Clock::time_point deadline) {
    const auto lostAt = Clock::now() + std::chrono::milliseconds(ConnectionTimeout);
    for (;;) {
        const int code = WaitForAdvancedMode(deadline);
        if (code == result::NoConnection && Clock::now() < lostAt) continue;
        if (code != result::Success) return code;
        if (std::find(busyModes.begin(), busyModes.end(), FECRMode) == busyModes.end()) return code;
        if (Clock::now() >= deadline) return failStillPrinting();
        std::this_thread::sleep_for(std::chrono::milliseconds(WaitForPrintingDelay));
    }
}

int TFiscalPrinter::WaitForPrinting() {
    return waitWhile({FullReport, JournalReport, SlipLoading});
}

int TFiscalPrinter::WaitForPrintingUpTo(std::chrono::milliseconds most) {
    return waitWhile({FullReport, JournalReport, SlipLoading}, Clock::now() + most);
}

int TFiscalPrinter::WaitForCheckClose() {
    return waitWhile({ReceiptOpen, FullReport, JournalReport, SlipLoading});
}

int TFiscalPrinter::ResetECR() {
    constexpr int passes = 10;
    for (int pass = 0; pass < passes; ++pass) {
        if (const int code = WaitForPrinting()) return code;
        int code = result::Success;
        switch (FECRMode) {
            case DataOutput:
                code = FNInterruptFiscalDocumentReading();
                break;
            case DateAwaited:
                code = ConfirmDate();
                break;
            case ReceiptOpen:
                code = CancelCheck();
                break;
            case TestRun:
                code = InterruptTest();
                break;
            case FullReport:
            case JournalReport:
            case SlipLoading:
                break;
            default:
                return code;
        }
        if (code != result::Success) return code;
    }
    if (FNGetStatus() == result::Success && FNCurrentDocument != 0) FNCancelDocument();
    return setResult(result::ResetFailed, GetRes(text::ResetFailed));
}

}  // namespace talvex
