// Waiting until the register has printed, closed its receipt, or is back in a normal state.

#include <algorithm>
#include <chrono>
#include <thread>

#include "commands/FiscalPrinter.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/PrinterError.h"
#include "foundation/Texts.h"

namespace talvex {

namespace {

using Clock = std::chrono::steady_clock;

}  // namespace

int TFiscalPrinter::failStillPrinting() {
    return setResult(refusal::StillPrinting, GetErrorDescription(refusal::StillPrinting, true));
}

// Polls while the printer is busy, and lets it go on after new paper was put in.
int TFiscalPrinter::WaitForAdvancedMode(Clock::time_point deadline) {
    for (;;) {
        if (const int code = GetShortECRStatus()) return code;
        switch (ECRAdvancedMode) {
            case submode::PaperMissing:
            case submode::PaperRanOut:
                return setResult(result::NoPaper, ECRAdvancedModeDescription());
            case submode::PaperIsBack:
                if (const int code = ContinuePrint()) return code;
                break;
            case submode::PrintsReport:
            case submode::Prints:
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
    return waitWhile({mode::FullReport, mode::JournalReport, mode::SlipLoading});
}

int TFiscalPrinter::WaitForPrintingUpTo(std::chrono::milliseconds most) {
    return waitWhile({mode::FullReport, mode::JournalReport, mode::SlipLoading},
                     Clock::now() + most);
}

int TFiscalPrinter::WaitForCheckClose() {
    return waitWhile({mode::ReceiptOpen, mode::FullReport, mode::JournalReport, mode::SlipLoading});
}

int TFiscalPrinter::ResetECR() {
    constexpr int passes = 10;
    for (int pass = 0; pass < passes; ++pass) {
        if (const int code = WaitForPrinting()) return code;
        int code = result::Success;
        switch (FECRMode) {
            case mode::DataOutput:
                code = FNInterruptFiscalDocumentReading();
                break;
            case mode::DateAwaited:
                code = ConfirmDate();
                break;
            case mode::ReceiptOpen:
                code = CancelCheck();
                break;
            case mode::TestRun:
                code = InterruptTest();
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
    if (FNGetStatus() == result::Success && FNCurrentDocument != 0) FNCancelDocument();
    return setResult(result::ResetFailed, GetRes(text::ResetFailed));
}

}  // namespace talvex
