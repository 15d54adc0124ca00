#include "commands/sales/ReceiptWatch.h"

#include "commands/FiscalPrinter.h"
#include "commands/sales/Acts.h"
#include "foundation/DeviceValues.h"

namespace talvex {

namespace {

bool isWithinReceipt(Act act) {
    return act == Act::Item || act == Act::FiscalItem || act == Act::DiscountedItem ||
           act == Act::Storno || act == Act::Discount || act == Act::Surcharge;
}

}  // namespace

void ReceiptWatch::ahead(TFiscalPrinter& printer, std::uint16_t command) try {
    constexpr std::chrono::milliseconds patience{100};
    const Act act = actOf(command);
    const bool matters = isWithinReceipt(act) || act == Act::PrintLine || needsNoReceipt(act) ||
                         closesReceipt(command) || cancelsReceipt(command);
    if (!isUnknown_ || !matters) return;
    const Bytes status = printer.Ask(printer.Cmd(0x10).Password(), patience);
    CheckMinLength(status, 4);
    note((status[3] & 0x0F) == mode::ReceiptOpen);
} catch (const std::exception& error) {
    logger_.Error("{}", error.what());
}

void ReceiptWatch::behind(std::uint16_t command, int result) {
    const Act act = actOf(command);
    const bool ends = closesReceipt(command) || cancelsReceipt(command);
    if (!ends && !isWithinReceipt(act) && !needsNoReceipt(act)) return;
    if (result < result::Success) isUnknown_ = true;
    if (result != result::Success) return;
    // Nobody could ask, or the register has begun anew by itself.
    if (isUnknown_ || needsNoReceipt(act)) note(false);
    isOpen_ = isWithinReceipt(act) || act == Act::OpenReceipt;
}

void ReceiptWatch::note(bool isOpen) {
    if (isOpen_ && !isOpen) ++unseenEnds_;
    isOpen_ = isOpen;
    isUnknown_ = false;
}

}  // namespace talvex
