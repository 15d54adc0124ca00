#include "onec/FiscalDocument.h"

#include <algorithm>

#include "commands/Patience.h"
#include "foundation/DriverError.h"
#include "onec/FieldChanges.h"
#include "onec/RegisterMemory.h"

namespace talvex {

namespace {

// After a restart, and once more when the register goes away only now: it may answer for a moment
// before it does. What it has open then is no receipt that anybody will go on with.
void RepeatAfterRestart(TDevice1C& device, FunctionRef<void()> steps) {
    const TLogger& logger = device.Logger();
    device.FIsOpenedCheck = false;
    logger.Debug("2F error handling");
    device.RebootECR();
    const Patience patience(deviceWaits.connecting, deviceWaits.printingPause);
    patience.again();  // mostly long enough for it to go
    for (;;) try {
            logger.Debug("2F error handling - Waiting for connect");
            device.WaitForConnect();
            logger.Debug("2F error handling - Checking state");
            device.CheckStatus();
            device.CancelReceipt();
            PutBackFields(device);  // or the next attempt would take them for the register's own
            logger.Debug("2F error handling - repeat receipt");
            return steps();
        } catch (const EDriverError& error) {
            const int code = error.ErrorCode();
            const bool isGone = code == result::NoConnection || code == result::PortUnavailable;
            if (!isGone || !patience.again()) throw;
        }
}

}  // namespace

FiscalDocument::FiscalDocument(TDevice1C& device, Expected expected, std::string_view operation,
                               std::string_view package)
    : device_(device),
      expected_(std::move(expected)),
      call_(std::string(operation).append("\n").append(package)) {
    const auto earlier = recall(device.FSerialNumber).document;
    if (!earlier) return;
    // A cashier may put money into the drawer before he does the sale again.
    const bool isCash = expected_.types.empty();
    if (isCash && !earlier->isCash) return;
    device.SetAdminPassword();
    if (earlier->call == call_) {
        before_ = earlier->before;
        exists_ = Find();
        if (exists_) device.Logger().Debug("The document was made by an earlier call");
    }
    if (!exists_) cancelBegun();
    remember(device.FSerialNumber, [](RegisterMemory& memory) { memory.document.reset(); });
}

// What a call could not cancel when it lost the register. Receipts are cancelled otherwise.
void FiscalDocument::cancelBegun() {
    constexpr int none = 0, receipt = 4;
    if (device_.FOldKKT) return;
    const int code = device_.Driver().run(&ITalvex49::FNGetStatus);
    if (code < result::Success) device_.Check(code);
    const int begun = device_.Driver().get(&ITalvex49::Get_FNCurrentDocument);
    if (code == result::Success && begun != none && begun != receipt) cancel();
}

void FiscalDocument::cancel() try {
    device_.Do(&ITalvex49::FNCancelDocument);
} catch (const std::exception& error) {
    device_.Logger().Error("Cancel document error: {}", error.what());
}

void FiscalDocument::Make(FunctionRef<int()> command, std::string_view prefix) {
    device_.Check(settle(command, prefix), prefix);
}

// Gives the result code, which is a success when only the answer was lost.
int FiscalDocument::settle(FunctionRef<int()> command, std::string_view prefix) {
    before_ = lastNumber();
    const int code = command();
    if (code == refusal::StorageSilent && before_) leaveUnsettled();
    if (code >= result::Success || !before_) return code;
    const std::string text = device_.Driver().get(&ITalvex49::Get_ResultCodeDescription);
    device_.Logger().Debug("No answer ({}), looking for the document", code);
    try {
        device_.WaitForConnect();
        device_.SetAdminPassword();
        exists_ = Find();
    } catch (const std::exception& error) {
        device_.Logger().Error("The document is unsettled: {}", error.what());
        isGone_ = true;
        leaveUnsettled();
    }
    if (!exists_) RaiseError(code, prefix.empty() ? text : std::string(prefix) + ": " + text);
    return result::Success;
}

// The same call handed in again asks first.
void FiscalDocument::leaveUnsettled() {
    unsettled_ = true;
    remember(device_.FSerialNumber, [&](RegisterMemory& memory) {
        memory.document = UnsettledDocument{call_, *before_, expected_.types.empty()};
    });
}

void FiscalDocument::MakeOrCancel(FunctionRef<void()> steps) try { steps(); } catch (...) {
    if (!isGone_) cancel();  // or the next call does it
    throw;
}

void FiscalDocument::MakeOrCancel(FunctionRef<int()> begin, FunctionRef<void()> steps) {
    int code = begin();
    if (code == refusal::OtherStorageState) {
        cancelBegun();
        code = begin();
    }
    if (code > result::Success) device_.Check(code);
    MakeOrCancel([&] {
        device_.Check(code);
        steps();
    });
}

bool FiscalDocument::Find() {
    if (!before_) return false;
    const auto last = lastNumber();
    const TMainObject& driver = device_.Driver();
    if (!last)
        RaiseError(driver.get(&ITalvex49::Get_ResultCode),
                   driver.get(&ITalvex49::Get_ResultCodeDescription));
    if (expected_.types.empty()) return *last != *before_;
    for (std::uint32_t number = *last; number > *before_; --number)
        if (isExpected(number)) return true;
    return false;
}

// Nothing when the register counts none. One that only does not answer must not be given a command
// whose document nobody could find afterwards.
std::optional<std::uint32_t> FiscalDocument::lastNumber() {
    const TMainObject& driver = device_.Driver();
    const bool isCash = expected_.types.empty();
    if (!isCash && device_.FOldKKT) return std::nullopt;
    device_.Do(isCash ? &ITalvex49::GetECRStatus : &ITalvex49::FNGetStatus);
    return static_cast<std::uint32_t>(
        driver.get(isCash ? &ITalvex49::Get_OpenDocumentNumber : &ITalvex49::Get_DocumentNumber));
}

bool FiscalDocument::isExpected(std::uint32_t number) {
    const TMainObject& driver = device_.Driver();
    driver.set(&ITalvex49::Set_DocumentNumber, static_cast<LONG>(number));
    device_.Do(&ITalvex49::FNFindDocument);
    const auto& types = expected_.types;
    if (std::find(types.begin(), types.end(), driver.get(&ITalvex49::Get_DocumentType)) ==
        types.end())
        return false;
    if (expected_.operation && driver.get(&ITalvex49::Get_OperationType) != *expected_.operation)
        return false;
    return !expected_.total || driver.get(&ITalvex49::Get_Summ1) == *expected_.total;
}

void MakeWithRestart(TDevice1C& device, FunctionRef<void()> steps) {
    try {
        return steps();
    } catch (const EDriverError& error) {
        if (error.ErrorCode() != refusal::StorageSilent) throw;
    }
    RepeatAfterRestart(device, steps);
}

bool LearnAfterwards(TDevice1C& device, FunctionRef<int()> question) {
    constexpr int attempts = 2;
    for (int i = 0; i < attempts; ++i) try {
            device.SetAdminPassword();
            device.Check(question());
            return true;
        } catch (const std::exception& error) {
            device.Logger().Error("The document is made, but: {}", error.what());
        }
    return false;
}

}  // namespace talvex
