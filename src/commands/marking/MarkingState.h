// What the driver remembers of marking codes between two commands, and how the marking-code bridge
// hears of them. The bridge can't make a command of the host fail.
#pragma once

#include <vector>

#include "commands/marking/ImcData.h"
#include "platform/Bytes.h"

namespace talvex {

class TFiscalPrinter;

// The device that shows the cashier what became of a code. It raises what fails.
class IMarkingScanner {
  public:
    virtual ~IMarkingScanner() = default;
    virtual void SendMCStatus(int comNumber, ByteView status) = 0;
};

namespace marking {

struct ReportedCode {
    TimcDataOnline data;
    int status = -1;  // from the marking server
};

enum class CodeUse { Checked, Sold };

struct State {
    bool checkAwaitsDecision = false;  // the host has neither accepted nor declined the code
    // While somebody watches: what was found since the last receipt, and what the open one sells.
    std::vector<ReportedCode> checked;
    std::vector<TexKi> sold;
    int unseenEnds = 0;  // of receipts: see ReceiptWatch
    IMarkingScanner* scanner = nullptr;
};

// After the register has accepted a code. `tags` went with it.
void reportCode(TFiscalPrinter& p, CodeUse use, ByteView tags);
// After it has closed the receipt. Not every closing tells the document: 0 is the last one.
void reportReceipt(TFiscalPrinter& p, std::uint32_t document);

}  // namespace marking
}  // namespace talvex
