// For plug-ins that follow the shop's receipts: whether one has ended without their seeing it. The
// answer to its closing may have been lost, or the register has restarted, or another program has
// had its way.
//
// The road of every command tells of it ahead of the plug-ins. When an answer was lost, the
// register is asked once, ahead of the next command that matters.
#pragma once

#include <cstdint>
#include <utility>

#include "foundation/Log.h"

namespace talvex {

class TFiscalPrinter;

class ReceiptWatch {
  public:
    void ahead(TFiscalPrinter& printer, std::uint16_t command);
    void behind(std::uint16_t command, int result);

    // Whether that has happened since the plug-in has asked last, by a count that it keeps.
    bool hasLostOne(int& seen) const { return std::exchange(seen, unseenEnds_) != unseenEnds_; }
    bool isOpen() const { return isOpen_ && !isUnknown_; }

  private:
    void note(bool isOpen);

    TLogger logger_{"ReceiptWatch"};
    int unseenEnds_ = 0;
    bool isOpen_ = true, isUnknown_ = true;  // an earlier program may have left one
};

}  // namespace talvex
