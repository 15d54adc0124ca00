#include "onec/device/FiscalDocument.h"

#include <algorithm>

#include "commands/Patience.h"
#include "foundation/DriverError.h"
#include "foundation/Format.h"
#include "foundation/Texts.h"
#include "onec/device/FieldChanges.h"
#include "onec/device/RegisterMemory.h"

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

using Expected = FiscalDocument::Expected;

bool IsCash(const Expected& expected) { return expected.counter != 0; }

std::optional<UnsettledDocument>& EarlierIn(RegisterMemory& memory, const Expected& expected) {
    return IsCash(expected) ? memory.cashMovement : memory.document;
}

// Nothing when the register counts none. One that only does not answer must not be given a command
// whose document nobody could find afterwards.
std::optional<NumberedDocument> LastOne(TDevice1C& device, const Expected& expected) {
    const TMainObject& driver = device.Driver();
    if (IsCash(expected)) {
        driver.set(&ITalvex49::Set_RegisterNumber, expected.counter);
        const int code = driver.run(&ITalvex49::GetOperationReg);
        if (code > result::Success) return std::nullopt;  // the money is moved all the same
        device.Check(code);
        return NumberedDocument{
            static_cast<std::uint32_t>(driver.get(&ITalvex49::Get_ContentsOfOperationRegister)),
            {}};
    }
    if (device.FOldKKT) return std::nullopt;
    device.Do(&ITalvex49::FNGetStatus);
    return NumberedDocument{static_cast<std::uint32_t>(driver.get(&ITalvex49::Get_DocumentNumber)),
                            driver.get(&ITalvex49::Get_SerialNumber)};
}

// The main object then holds the document.
StoredDocument Read(TDevice1C& device, std::uint32_t number) {
    const TMainObject& driver = device.Driver();
    driver.set(&ITalvex49::Set_DocumentNumber, static_cast<LONG>(number));
    device.Do(&ITalvex49::FNFindDocument);
    return {number, static_cast<std::uint32_t>(driver.get(&ITalvex49::Get_FiscalSign)),
            driver.get(&ITalvex49::Get_DocumentType), driver.get(&ITalvex49::Get_OperationType),
            driver.get(&ITalvex49::Get_Summ1)};
}

// The document, if the register has made it since.
std::optional<NumberedDocument> FindAfter(TDevice1C& device, const Expected& expected,
                                          const NumberedDocument& before) {
    const auto last = LastOne(device, expected);
    if (!last)
        RaiseError(device.Driver().get(&ITalvex49::Get_ResultCode),
                   device.Driver().get(&ITalvex49::Get_ResultCodeDescription));
    if (IsCash(expected)) return last->number == before.number + 1 ? last : std::nullopt;
    const auto found = documents::FindAfter(
        expected, before, *last, [&](std::uint32_t number) { return Read(device, number); });
    if (!found) return std::nullopt;
    return NumberedDocument{found->number, last->storage};
}

// Whether the same call handed in again means this document. When the shift of a sale is closed, or
// a report has others behind it, another program has gone on with the register, and the call is
// new. The main object then holds the document.
bool IsStillMeant(TDevice1C& device, const Expected& expected, const NumberedDocument& document) {
    if (IsCash(expected)) return true;
    const auto last = LastOne(device, expected);
    if (!last || last->storage != document.storage || last->number < document.number) return false;
    if (!documents::IsSale(expected) && document.number < last->number) return false;
    for (std::uint32_t later = document.number + 1; later <= last->number; ++later)
        if (Read(device, later).type == fiscal::ShiftClosing) return false;
    return documents::IsExpected(expected, Read(device, document.number));
}

}  // namespace

FiscalDocument::FiscalDocument(TDevice1C& device, Expected expected, std::string_view operation,
                               std::string_view package)
    : device_(device), expected_(std::move(expected)), call_(CallOf(operation, package)) {
    device.FCalls.emplace_back(device.FSerialNumber, call_);
    RegisterMemory memory = recall(device.FSerialNumber);
    if (const auto& earlier = EarlierIn(memory, expected_)) settleEarlier(*earlier);
    if (!exists_) exists_ = claim();
    if (!exists_) return;
    device.Logger().Debug("The document was made by an earlier call");
    endShift();
}

// The same sale or the same sum on another day is another one.
void FiscalDocument::endShift() {
    if (!std::ranges::count(expected_.types, fiscal::ShiftClosing)) return;
    remember(device_.FSerialNumber, [](RegisterMemory& memory) {
        memory.cashMovement.reset();
        memory.sales.clear();
    });
}

// The register can be asked again. A sale that is there waits for its call, since other documents
// like it may come first.
void FiscalDocument::settleEarlier(const UnsettledDocument& earlier) {
    const bool isSame = earlier.call == call_, wasSale = documents::IsSale(earlier.expected);
    device_.SetAdminPassword();
    std::optional<NumberedDocument> made;
    try {
        if (isSame || wasSale) made = FindAfter(device_, earlier.expected, earlier.before);
        if (made && !IsStillMeant(device_, earlier.expected, *made)) made.reset();
    } catch (const EDriverError& error) {
        const int code = error.ErrorCode();
        if (isSame || code < result::Success || code == refusal::StorageSilent) throw;
        device_.Logger().Error("Nobody can tell of an earlier document: {}", error.what());
    }
    exists_ = isSame && made;
    if (!made && !IsCash(expected_)) cancelBegun();
    remember(device_.FSerialNumber, [&](RegisterMemory& memory) {
        if (made) memory.sales.push_back({earlier.call, *made});
        EarlierIn(memory, expected_).reset();
    });
}

bool FiscalDocument::claim() {
    const auto sales = recall(device_.FSerialNumber).sales;
    const auto sale = std::ranges::find(sales, call_, &UnclaimedSale::call);
    if (sale == sales.end()) return false;
    device_.SetAdminPassword();
    if (IsStillMeant(device_, expected_, sale->document)) return true;
    remember(device_.FSerialNumber, [&](RegisterMemory& memory) {
        std::erase_if(memory.sales, [&](const auto& noted) { return noted.call == call_; });
    });
    return false;
}

void FiscalDocument::ForgetTold(TDevice1C& device) {
    for (const auto& [place, call] : std::exchange(device.FCalls, {}))
        remember(place, [&](RegisterMemory& memory) {
            for (auto* noted : {&memory.document, &memory.cashMovement})
                if (*noted && (*noted)->call == call) noted->reset();
            const auto sale = std::ranges::find(memory.sales, call, &UnclaimedSale::call);
            if (sale != memory.sales.end()) memory.sales.erase(sale);
            memory.cloudDocuments.erase(call);
        });
}

void FiscalDocument::note(std::optional<UnsettledDocument> document) {
    remember(device_.FSerialNumber,
             [&](RegisterMemory& memory) { EarlierIn(memory, expected_) = std::move(document); });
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
    device_.Check(settle([&] { return device_.whenPrinted(command); }, prefix), prefix);
}

// Gives the result code, which is a success when only the answer was lost.
int FiscalDocument::settle(FunctionRef<int()> command, std::string_view prefix) {
    const auto before = LastOne(device_, expected_);
    // Ahead of the command, since the program may not live to see its answer.
    if (before) note(UnsettledDocument{call_, *before, expected_});
    const int code = command();
    if (code == result::Success) endShift();
    unsettled_ = before && code == refusal::StorageSilent;
    if (code > result::Success && before && !unsettled_) note(std::nullopt);
    if (code >= result::Success || !before) return code;
    std::string text = device_.Driver().get(&ITalvex49::Get_ResultCodeDescription);
    device_.Logger().Debug("No answer ({}), looking for the document", code);
    try {
        device_.WaitForConnect();
        device_.SetAdminPassword();
        device_.WaitForPrinting();  // or some registers refuse the question
        exists_ = FindAfter(device_, expected_, *before).has_value();
        if (!exists_) note(std::nullopt);
    } catch (const std::exception& error) {
        device_.Logger().Error("The document is unsettled: {}", error.what());
        unsettled_ = true;
        text = Format(GetRes(text::DocumentUnsettled), text);
    }
    if (!exists_) RaiseError(code, prefix.empty() ? text : std::string(prefix) + ": " + text);
    endShift();
    return result::Success;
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
