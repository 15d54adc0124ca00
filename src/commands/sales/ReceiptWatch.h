// Whether a receipt has ended though nobody has seen it: the answer to its closing may have been
// lost, or the register has restarted, or another program has had its way.
//
// The road of every command tells of it ahead of the plug-ins, while somebody follows receipts.
// When an answer was lost, the register is asked as soon as it is back, or ahead of the next
// command that matters. A receipt that turns out to be closed ends like any other: plug-ins hear of
// its closing now, and endReceipt is called. What has been gathered of others is to be dropped, see
// hasLostOne. The register is also asked ahead of that command when it has refused a closing or a
// cancelling, or when a status has shown no open receipt.
#pragma once

#include <cstdint>
#include <optional>
#include <utility>

#include "commands/DriverState.h"
#include "commands/documents/Outcome.h"
#include "foundation/Log.h"

namespace talvex {

class TFiscalPrinter;

class ReceiptWatch {
  public:
    void ahead(TFiscalPrinter& printer, std::uint16_t command);
    void behind(TFiscalPrinter& printer, std::uint16_t command, int result);
    void hasEnded() { note(false); }

    // Nobody knows yet whether one is open.
    bool isUnknown() const { return isUnknown_; }
    // Whether one has ended unseen since the caller has asked last, by a count that it keeps.
    bool hasLostOne(int& seen) const { return std::exchange(seen, unseenEnds_) != unseenEnds_; }
    bool isOpen() const { return isOpen_ && !isUnknown_; }

  private:
    struct Closing {
        std::uint16_t command;
        ExpectedDocument receipt;
        NumberedDocument before;
        CopiedState host;  // the properties that it was given
    };

    void learn(TFiscalPrinter& printer);
    void tellOfClosing(TFiscalPrinter& printer, const StoredDocument& receipt);
    void note(bool isOpen);

    TLogger logger_{"ReceiptWatch"};
    int unseenEnds_ = 0;
    bool isOpen_ = true, isUnknown_ = true;  // an earlier program may have left one
    bool isInDoubt_ = false;                 // ending it was refused, or a status lacks it
    std::optional<Closing> closing_;         // the last one, where there is a fiscal storage
};

}  // namespace talvex
