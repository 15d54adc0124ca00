// Waiting for the register, and the commands that make it print.

#include "commands/Patience.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "onec/Texts1C.h"
#include "onec/device/Device1C.h"

namespace talvex {

using namespace std::chrono_literals;

// Where the mode allows no document, the register is asked to leave it.
void TDevice1C::CheckStatus() {
    constexpr int taxInspectorLock = 5, technicalReset = 9;
    const Patience patience(deviceWaits.ready, deviceWaits.readyPause);
    // Each pass asks for the status anew, because an interrupted mode may take a while to end. The
    // "continue" jumps to the condition below, so printing uses up the same patience.
    do {
        Do(&ITalvex49::GetShortECRStatus);
        if (isPrinting()) continue;
        // A lack of paper also leaves here, since isPrinting answers false for it.
        if (driver_.get(&ITalvex49::Get_ECRAdvancedMode) != submode::Idle) return;
        switch (driver_.get(&ITalvex49::Get_ECRMode)) {
            case mode::DataOutput:
                Do(&ITalvex49::InterruptDataStream);
                break;
            case mode::TestRun:
                Do(&ITalvex49::InterruptTest);
                break;
            case taxInspectorLock:
                // RaiseError does not return, so control cannot run on into the next case.
                RaiseError(taxInspectorLock, GetRes(text::TaxInspectorLock));
            case technicalReset:
                RaiseError(technicalReset, GetRes(text::TechnicalReset));
            default:
                return;
        }
    } while (patience.again());
    throw std::runtime_error(std::string(text::NotReady));
}

bool TDevice1C::isPrinting() {
    // Both values come from the last status request, so the caller has to make one first. The
    // variable does not hide the namespace of the same name, as a name before :: is looked up only
    // among namespaces and types.
    const int submode = driver_.get(&ITalvex49::Get_ECRAdvancedMode);
    // Once paper is back, printing goes on only after this command. The old submode is still held
    // here, so the answer is true and the caller asks again.
    if (submode == submode::PaperIsBack) Check(driver_.run(&ITalvex49::ContinuePrint));
    if (submode::lacksPaper(submode)) return false;
    const int mode = driver_.get(&ITalvex49::Get_ECRMode);
    return submode == submode::PaperIsBack || submode == submode::PrintsReport ||
           submode == submode::Prints || mode == mode::FullReport || mode == mode::JournalReport;
}

// Only the wait for paper has no end: a person has to bring it.
void TDevice1C::WaitForPrinting() try {
    const auto most = deviceWaits.printing;
    logger_.Debug("WaitForPrinting");
    for (auto deadline = Patience::Clock::now() + most;;) {
        const int code = GetStatus();
        const int submode = driver_.get(&ITalvex49::Get_ECRAdvancedMode);
        // The lack of paper can show in the code itself or in the submode, which counts only when
        // the request succeeded.
        const bool lacksPaper = code == refusal::NoPaper || code == result::NoPaper ||
                                (code == result::Success && submode::lacksPaper(submode));
        if (lacksPaper) {
            // The full time starts again at each pass without paper, so printing has all of it
            // once paper is back.
            deadline = Patience::Clock::now() + most;
        } else {
            Check(code);
            if (!isPrinting()) return;
        }
        // The deadline moves, so a new Patience is made from it at each pass.
        if (!Patience(deadline, deviceWaits.printingPause).again()) break;
    }
    // Running out of time is only logged, as are exceptions below, so callers carry on as after a
    // finished print.
    logger_.Error("The register is still printing after {} ms", most.count());
} catch (const std::exception& error) {
    logger_.Error("Wait for printing error, ignore: {}", error.what());
}

int TDevice1C::whenPrinted(FunctionRef<int()> command) {
    // The command runs at least once and is repeated only while the register is busy. Any other
    // code, or the last busy one when time is over, is returned for the caller to check.
    const Patience patience(deviceWaits.printing, 100ms);
    for (;;) {
        const int code = command();
        if (!refusal::isBusy(code) || !patience.again()) return code;
        // Repeating alone would not help here: WaitForPrinting goes through isPrinting, which
        // sends ContinuePrint.
        if (code == refusal::AwaitsContinuing) WaitForPrinting();
    }
}

// Some registers take commands while they print.
void TDevice1C::printAndWait(FunctionRef<int()> operation, bool force) {
    Check(whenPrinted(operation));
    // The line above waits for earlier printing; this one waits for what the operation itself
    // prints.
    if (!force && !HasModelParam(mpCapVarnok)) WaitForPrinting();
}

void TDevice1C::SafeOpenCheck() {
    if (!FCapOpenCheck) return;
    const int code = whenPrinted([&] { return driver_.run(&ITalvex49::OpenCheck); });
    // A register that does not know the command is not an error: the flag goes off and later calls
    // return at once. Other codes go to Check.
    FCapOpenCheck = code != refusal::UnknownCommand;
    if (FCapOpenCheck) Check(code);
}

// On a connection of its own.
void TDevice1C::PrintReport(HRESULT (ITalvex::*report)(LONG*)) try {
    Do(&ITalvex49::Disconnect);
    ApplyDeviceParams();
    SetAdminPassword();
    {
        // The inner block ends the lock before the disconnection below. After an exception it has
        // also ended by the time the handler runs.
        const PortLock lock(*this);
        Do(report);
    }
    driver_.always(&ITalvex49::Disconnect);
} catch (...) {
    driver_.always(&ITalvex49::Disconnect);
    throw;
}

void TDevice1C::PrintString(std::string_view line) {
    driver_.set(&ITalvex49::Set_StringForPrinting, line);
    // A font already chosen is kept; only 0 is replaced by 1.
    if (driver_.get(&ITalvex49::Get_FontType) == 0) driver_.set(&ITalvex49::Set_FontType, 1);
    PrintAndWait(&ITalvex49::PrintStringWithFont, true);
}

}  // namespace talvex
