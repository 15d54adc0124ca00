// What opening and closing a receipt means besides the command itself.

#include <mutex>

#include "commands/FiscalPrinter.h"
#include "commands/marking/MarkingState.h"
#include "commands/storage/BegunTag.h"
#include "foundation/DriverError.h"
#include "foundation/Text.h"

namespace talvex {

void TFiscalPrinter::UpdateStringForPrinting() {
    if (ItemNameLength > 0)
        StringForPrinting = std::string(left(StringForPrinting, ItemNameLength));
}

int TFiscalPrinter::endReceipt(ReceiptEnd how, int code, std::uint32_t document) {
    if (how == ReceiptEnd::Closed) {
        logger_.Debug("DrvCloseCheck");
        noteReceipt(code, [this](IPrinterDriver& driver) {
            driver.CloseCheck(connectionParams_.ComNumber);
        });
    }
    if (code != result::Success) return code;
    hostTag_->drop();
    if (how == ReceiptEnd::Closed) marking::reportReceipt(*this, document);
    if (how == ReceiptEnd::Cancelled) marking_->sold.clear();
    receipts_.hasEnded();
    return code;
}

int TFiscalPrinter::beginReceipt(int code) {
    logger_.Debug("DrvOpenCheck");
    noteReceipt(code, [this](IPrinterDriver& driver) {
        driver.OpenCheck(connectionParams_.ComNumber, FPassw);
    });
    return code;
}

// The register has done its work, and the result says so whatever becomes of the note.
void TFiscalPrinter::noteReceipt(int code, FunctionRef<void(IPrinterDriver&)> note) {
    if (code != result::Success) return;
    const std::lock_guard guard(sendLock_);
    try {
        note(GetDriver());
    } catch (const std::exception& error) {
        logger_.Error("{}", error.what());
        const auto* known = dynamic_cast<const EDriverError*>(&error);
        if (known && known->ErrorCode() == result::RemoteFailure) dropConnection();
    }
}

}  // namespace talvex
