#include "onec/device/FiscalDocument.h"

#include <ctime>

#include "commands/Patience.h"
#include "foundation/DriverError.h"
#include "onec/device/FieldChanges.h"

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
    for (bool isBack = false;;) try {
            isBack = false;
            logger.Debug("2F error handling - Waiting for connect");
            device.WaitForConnect();
            logger.Debug("2F error handling - Checking state");
            device.CheckStatus();
            device.CancelReceipt();
            PutBackFields(device);  // or the next attempt would take them for the register's own
            isBack = true;
            logger.Debug("2F error handling - repeat receipt");
            return steps();
        } catch (const EDriverError& error) {
            const int code = error.ErrorCode();
            // One in the network refuses connections, which is a failure like many others.
            const bool isGone = code == result::NoConnection || code == result::PortUnavailable ||
                                (code == result::OtherFailure && !isBack);
            if (!isGone || !patience.again()) throw;
        }
}

}  // namespace

FiscalDocument::FiscalDocument(TDevice1C& device, Expected expected, std::string_view operation,
                               std::string_view package)
    : device_(device),
      once_(*this, device.FSerialNumber, begin(device, operation, package), std::move(expected)) {}

std::string FiscalDocument::begin(TDevice1C& device, std::string_view operation,
                                  std::string_view package) {
    device.SetAdminPassword();
    return device.FCalls.emplace_back(device.FSerialNumber, CallOf(operation, package)).second;
}

void FiscalDocument::ForgetTold(TDevice1C& device) {
    for (const auto& [place, call] : std::exchange(device.FCalls, {})) forget(place, call);
}

// One that only does not answer must not be given a command whose document nobody could find
// afterwards.
std::optional<NumberedDocument> FiscalDocument::last(const Expected& expected) {
    using I = ITalvex49;
    constexpr int deposits = 155, deposited = 242, withdrawn = 243;
    const TMainObject& driver = device_.Driver();
    if (expected.counter == 0) {
        if (device_.FOldKKT) return std::nullopt;
        device_.Do(&I::FNGetStatus);
        return NumberedDocument{static_cast<std::uint32_t>(driver.get(&I::Get_DocumentNumber)),
                                driver.get(&I::Get_SerialNumber)};
    }
    device_.Do(&I::GetECRStatus);
    const std::string shift = std::to_string(driver.get(&I::Get_SessionNumber));
    driver.set(&I::Set_RegisterNumber, expected.counter);
    const int code = driver.run(&I::GetOperationReg);
    if (code > result::Success) return std::nullopt;  // the money is moved all the same
    device_.Check(code);
    driver.set(&I::Set_RegisterNumber, expected.counter == deposits ? deposited : withdrawn);
    device_.Do(&I::GetCashReg);
    return NumberedDocument{
        static_cast<std::uint32_t>(driver.get(&I::Get_ContentsOfOperationRegister)), shift,
        driver.get(&I::Get_ContentsOfCashRegister)};
}

StoredDocument FiscalDocument::read(std::uint32_t number) {
    const TMainObject& driver = device_.Driver();
    driver.set(&ITalvex49::Set_DocumentNumber, static_cast<LONG>(number));
    device_.Do(&ITalvex49::FNFindDocument);
    return {number, static_cast<std::uint32_t>(driver.get(&ITalvex49::Get_FiscalSign)),
            driver.get(&ITalvex49::Get_DocumentType), driver.get(&ITalvex49::Get_OperationType),
            driver.get(&ITalvex49::Get_Summ1)};
}

std::string FiscalDocument::lastFailure() {
    return device_.Driver().get(&ITalvex49::Get_ResultCodeDescription);
}

void FiscalDocument::comeBack() {
    const int code = device_.Driver().get(&ITalvex49::Get_ResultCode);
    if (code == refusal::StorageSilent) device_.Check(code);  // until the register is restarted
    device_.WaitForConnect();
    device_.SetAdminPassword();
    waitForPrinting();  // or some registers refuse the question
}

bool FiscalDocument::hasReceiptOpen() try {
    const TMainObject& driver = device_.Driver();
    return device_.FSum && driver.run(&ITalvex49::CheckSubTotal) == result::Success &&
           device_.FSum->fits(driver.get(&ITalvex49::Get_Summ1));
} catch (const std::exception& error) {
    device_.Logger().Error("{}", error.what());
    return false;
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

// 1C cancels a receipt that is not closed, and a card may have paid for it.
void FiscalDocument::withPaper(FunctionRef<void()> closing) try {
    closing();
} catch (const EDriverError& error) {
    if (error.ErrorCode() != refusal::NoPaper || !isReceiptAwaitingPaper()) throw;
    waitForPrinting();
    closing();
}

// The customer waits as well: what his card has paid for this document grows no older. So that is
// measured by the clock that dates payments.
void FiscalDocument::waitForPrinting() {
    const std::time_t before = std::time(nullptr);
    device_.WaitForPrinting();
    const std::time_t waited = std::time(nullptr) - before;
    remember(device_.FSerialNumber, [&](RegisterMemory& memory) {
        for (CardPayment& payment : memory.payments)
            if (payment.call == Call()) payment.startedAt += waited;
    });
}

bool FiscalDocument::isReceiptAwaitingPaper() {
    const TMainObject& driver = device_.Driver();
    if (device_.GetStatus() != result::Success) return false;
    return driver.get(&ITalvex49::Get_ECRMode) == mode::ReceiptOpen &&
           submode::lacksPaper(driver.get(&ITalvex49::Get_ECRAdvancedMode));
}

void FiscalDocument::Make(FunctionRef<int()> command, std::string_view prefix) {
    withPaper(
        [&] { device_.Check(once_.make([&] { return device_.whenPrinted(command); }), prefix); });
}

void FiscalDocument::PrintAndWait(FunctionRef<int()> command) {
    withPaper([&] { device_.printAndWait([&] { return once_.make(command); }, false); });
}

void FiscalDocument::MakeOrCancel(FunctionRef<void()> steps) try { steps(); } catch (...) {
    cancel();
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

void MakeWithRestart(TDevice1C& device, FunctionRef<void()> steps) try {
    try {
        return steps();
    } catch (const EDriverError& error) {
        if (error.ErrorCode() != refusal::StorageSilent) throw;
    }
    RepeatAfterRestart(device, steps);
} catch (const std::exception& error) {
    std::string text = error.what();
    for (const auto& [place, call] : device.FCalls) text = withPayment(text, place, call);
    const auto* known = dynamic_cast<const EDriverError*>(&error);
    if (!known) throw std::runtime_error(text);
    RaiseError(known->ErrorCode(), text);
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
