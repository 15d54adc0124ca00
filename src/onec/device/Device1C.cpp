/*
 * Holds the list of devices and the parts that operations share: turning result codes into
 * exceptions, locking the port, cancelling a receipt and cutting the paper. A command goes through
 * Do to Check, which gets a text for a failed code and raises it. FIsOpenedCheck ties the rest
 * together: while it is set, an ending PortLock leaves the port locked, and the cancelling methods
 * clear it once they are through.
 */
#include "onec/device/Device1C.h"

#include <fmt/format.h>

#include <algorithm>

#include "commands/documents/RegisterMemory.h"
#include "foundation/DeviceValues.h"
#include "foundation/DriverError.h"
#include "foundation/Texts.h"
#include "onec/Texts1C.h"

namespace talvex {

namespace {

constexpr int notInSubmode = 0x72, notInMode = 0x73, notInThisMode = 0xC7;

}  // namespace

TDevice1C& TDevices1C::Add() {
    TDevice1C& device = *items_.emplace_back(std::make_unique<TDevice1C>(driver_, GetFreeID()));
    // Copied at this moment; a later change in the list does not reach devices that exist already.
    device.BPOVersion = BPOVersion;
    return device;
}

// Destroys the device, whose destructor disconnects, so the caller's reference must not be used
// afterwards.
void TDevices1C::Remove(TDevice1C& device) {
    std::erase_if(items_, [&](const auto& item) { return item.get() == &device; });
}

TDevice1C* TDevices1C::ItemByID(int id) const {
    const auto found =
        std::find_if(items_.begin(), items_.end(), [id](const auto& d) { return d->ID() == id; });
    return found == items_.end() ? nullptr : found->get();
}

// Numbers freed by Remove are given out again: with 1, 2 and 4 taken, the next is 3.
int TDevices1C::GetFreeID() const {
    int id = 1;
    while (ItemByID(id)) ++id;
    return id;
}

TDevice1C::~TDevice1C() {
    try {
        // An exception must not leave a destructor, so a failure is only logged.
        driver_.always(&ITalvex49::Disconnect);
    } catch (const std::exception& error) {
        logger_.Error("Disconnect: {}", error.what());
    }
}

// One in the web, too: a few of its operations ask the register that its settings name.
void TDevice1C::Disconnect() { driver_.always(&ITalvex49::Disconnect); }

void TDevice1C::Check(int code, std::string_view prefix) {
    if (code == result::Success) return;
    const std::string text = GetResultCodeDescription(code);
    RaiseError(code, prefix.empty() ? text : fmt::format("{}: {}", GetRes(prefix), text));
}

std::string TDevice1C::GetResultCodeDescription(int code) {
    // Read first, because GetStatus below runs another command, and the description belongs to the
    // last one.
    const std::string text = driver_.get(&ITalvex49::Get_ResultCodeDescription);
    const auto withMode = [&](auto description) {
        // If the mode cannot be asked for, the plain text has to do.
        if (GetStatus() != result::Success) return text;
        return fmt::format("{} ({})", text, driver_.get(description));
    };
    switch (code) {
        case notInMode:
        case notInThisMode:
            return withMode(&ITalvex49::Get_ECRModeDescription);
        case notInSubmode:
            return withMode(&ITalvex49::Get_ECRAdvancedModeDescription);
        case result::NoPaper:
            return GetRes(text::NoPaper);
        case refusal::WrongPassword:
            return GetRes(FUseAdminPassword ? text::WrongAdminPassword : text::WrongUserPassword);
        default:
            return text;
    }
}

void TDevice1C::SetAdminPassword() {
    SetUserPassword();
    FUseAdminPassword = true;
}

void TDevice1C::SetUserPassword() { driver_.set(&ITalvex49::Set_Password, Params.AdminPassword); }

TDevice1C::PortLock::PortLock(TDevice1C& device) : device_(device) {
    device.logger_.Debug("LockPort");
    device.logger_.Debug("LockTimeout={}", device.driver_.get(&ITalvex49::Get_LockTimeout));
    // When the lock is refused, this raises out of the constructor. The destructor does not run
    // then, so a lock that was not obtained is not released.
    device.Do(&ITalvex49::LockPortTimeout);
}

TDevice1C::PortLock::~PortLock() {
    // An open receipt keeps the port across calls. It is released by the next PortLock that ends
    // after the flag has been cleared.
    if (device_.FIsOpenedCheck) return;
    try {
        device_.driver_.always(&ITalvex49::UnlockPort);
    } catch (const std::exception& error) {
        device_.logger_.Error("UnlockPort: {}", error.what());
    }
}

void TDevice1C::CheckReceiptOpened() const {
    constexpr int receiptClosed = 2000;
    if (!FIsOpenedCheck) RaiseError(receiptClosed, GetRes(text::ReceiptClosed));
}

void TDevice1C::CancelAnyCheck() {
    constexpr int nonFiscalDocument = 4;
    SetAdminPassword();
    if (FIsOpenedCheck && !FIsFiscalCheck) {
        // Either the register has a document open, or the receipt is only text that was printed.
        Do(&ITalvex49::GetECRStatus);
        // Mode and status together tell a document that the register itself has open, which goes
        // on to CancelReceipt. Otherwise there is nothing to cancel there, and the paper is marked
        // and cut instead.
        if (driver_.get(&ITalvex49::Get_ECRMode) != mode::ReceiptOpen ||
            driver_.get(&ITalvex49::Get_ECRMode8Status) != nonFiscalDocument) {
            driver_.set(&ITalvex49::Set_UseReceiptRibbon, true);
            driver_.set(&ITalvex49::Set_UseJournalRibbon, true);
            PrintString(text::ReceiptCancelled);
            FeedAndCut();
            Do(&ITalvex49::GetShortECRStatus);
            // Cleared last, so that an exception on the way leaves the receipt marked as open and
            // it can be cancelled again.
            FIsOpenedCheck = false;
            return;
        }
    }
    CancelReceipt();
}

void TDevice1C::CancelReceipt() {
    Do(&ITalvex49::GetShortECRStatus);
    // The register decides, not the device's flag: a receipt that is no longer open there needs no
    // command, and the flag is just brought into line.
    if (driver_.get(&ITalvex49::Get_ECRMode) == mode::ReceiptOpen) {
        SetAdminPassword();
        Do(&ITalvex49::SysAdminCancelCheck);
        WaitForPrinting();
    }
    FIsOpenedCheck = false;
    // Reached when the cancelling has not failed; until then the register stays noted as having a
    // receipt open.
    remember(FSerialNumber, [](RegisterMemory& memory) { memory.hasReceiptOpen = false; });
}

void TDevice1C::FeedAndCut() {
    // The feed comes before the cut, so that the last printed lines are past the knife.
    constexpr int linesBelowTheKnife = 8;
    SetAdminPassword();
    driver_.set(&ITalvex49::Set_StringQuantity, linesBelowTheKnife);
    driver_.set(&ITalvex49::Set_UseSlipDocument, false);
    driver_.set(&ITalvex49::Set_UseJournalRibbon, true);
    driver_.set(&ITalvex49::Set_UseReceiptRibbon, true);
    driver_.set(&ITalvex49::Set_CarryStrings, true);
    driver_.set(&ITalvex49::Set_DelayedPrint, false);
    Do(&ITalvex49::FeedDocument);
    if (!HasModelParam(mpCapCutterPresent)) return;
    driver_.set(&ITalvex49::Set_CutType, true);
    // Do would raise on any failure. Here a register that does not know the command counts as
    // done, while other codes still go through Check.
    const int code = whenPrinted([&] { return driver_.run(&ITalvex49::CutCheck); });
    if (code != refusal::UnknownCommand) Check(code);
}

}  // namespace talvex
