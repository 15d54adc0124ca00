#include "commands/sales/ReceiptWatch.h"

#include "commands/Answer.h"
#include "commands/FiscalPrinter.h"
#include "commands/sales/Acts.h"
#include "commands/sales/Closing.h"
#include "foundation/DeviceValues.h"

namespace talvex {

namespace {

constexpr std::chrono::milliseconds patience{100};

bool isWithinReceipt(Act act) {
    return act == Act::Item || act == Act::FiscalItem || act == Act::DiscountedItem ||
           act == Act::Storno || act == Act::Discount || act == Act::Surcharge;
}

// Older registers know only the full status.
bool hasReceiptOpen(TFiscalPrinter& printer) {
    const bool isShort = printer.GetCapGetShortECRStatus();
    const std::size_t modeAt = isShort ? 3 : 13;
    const Bytes status = printer.Ask(printer.Cmd(isShort ? 0x10 : 0x11).Password(), patience);
    CheckMinLength(status, modeAt + 1);
    return (status[modeAt] & 0x0F) == mode::ReceiptOpen;
}

}  // namespace

void ReceiptWatch::ahead(TFiscalPrinter& printer, std::uint16_t command) try {
    const Act act = actOf(command);
    const bool matters = isWithinReceipt(act) || act == Act::PrintLine || needsNoReceipt(act) ||
                         closesReceipt(command) || cancelsReceipt(command);
    if (!matters) return;
    if (isUnknown_) learn(printer);
    closing_.reset();
    if (isInDoubt_ && isOpen()) note(hasReceiptOpen(printer));
    if (!closesReceipt(command) || !printer.KnownModel().GetCapFN()) return;
    // What it will come to, since another program may make the next document instead.
    const Bytes answer = printer.Ask(printer.Cmd(0x89).Password(), patience);
    CheckMinLength(answer, 6);
    const Currency subtotal = printer.FromMoneyUnits(ByteView(answer).subspan(1, 5));
    const Currency total = totalOf(printer, command, subtotal);
    const NumberedDocument before = documents::Last(printer, patience);
    closing_ = {command,
                {{fiscal::Receipt, fiscal::StrictForm, fiscal::Correction}, {}, total},
                before,
                printer};
} catch (const std::exception& error) {
    logger_.Error("{}", error.what());
}

void ReceiptWatch::behind(TFiscalPrinter& printer, std::uint16_t command, int result) try {
    const Act act = actOf(command);
    const bool ends = closesReceipt(command) || cancelsReceipt(command);
    if (!ends && !isWithinReceipt(act) && !needsNoReceipt(act)) {
        const bool isStatus = result == result::Success && (command == 0x10 || command == 0x11);
        // It may be that of another register, or of one that puts out a stored document.
        if (isStatus) isInDoubt_ = isOpen() && printer.FECRMode != mode::ReceiptOpen;
        const bool isBack = result == result::Success && printer.Known().FGetECRStatus;
        if (isBack && isUnknown_ && closing_) learn(printer);
        return;
    }
    if (result < result::Success || result == refusal::StorageSilent) isUnknown_ = true;
    if (ends) isInDoubt_ = result > result::Success;
    if (result != result::Success) return;
    // Nobody could ask, or the register has begun anew by itself.
    if (isUnknown_ || needsNoReceipt(act)) note(false);
    isOpen_ = isWithinReceipt(act) || act == Act::OpenReceipt;
} catch (const std::exception& error) {
    logger_.Error("{}", error.what());
}

// Whoever hears of a receipt wants to know whose it is, which the full status tells. Behind that
// one this is called again.
void ReceiptWatch::learn(TFiscalPrinter& printer) {
    if (closing_ && !printer.Known().FGetECRStatus)
        return printer.keepHostValues([&] { printer.Check(printer.GetECRStatus()); });
    const bool isOpen = hasReceiptOpen(printer);
    if (!isOpen && closing_) {
        const auto read = [&](std::uint32_t number) {
            return documents::Read(printer, number, patience);
        };
        const auto made = documents::FindAfter(closing_->receipt, closing_->before,
                                               documents::Last(printer, patience), read);
        if (made) return tellOfClosing(printer, *made);
    }
    note(isOpen);
}

void ReceiptWatch::tellOfClosing(TFiscalPrinter& printer, const StoredDocument& receipt) {
    const Closing closing = *std::exchange(closing_, std::nullopt);
    isOpen_ = isUnknown_ = false;
    if (printer.PluginsEnabled)
        printer.keepHostValues([&] {
            static_cast<CopiedState&>(printer) = closing.host;
            printer.ClearResult();
            printer.DocumentNumber = static_cast<std::int32_t>(receipt.number);
            printer.FiscalSign = static_cast<std::int32_t>(receipt.fiscalSign);
            printer.Change = {-receipt.total.units};
            for (const Currency paid : paymentsOf(printer, closing.command))
                printer.Change.units += paid.units;
            printer.Plugins().AfterCommand(closing.command);
        });
    printer.endReceipt(ReceiptEnd::Closed, result::Success, receipt.number);
}

void ReceiptWatch::note(bool isOpen) {
    if (isOpen_ && !isOpen) ++unseenEnds_;
    isOpen_ = isOpen;
    isUnknown_ = isInDoubt_ = false;
    closing_.reset();
}

}  // namespace talvex
